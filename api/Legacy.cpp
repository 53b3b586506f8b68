// LegacyProperties.cpp has the older forms for properties, ClippingIterator.cpp those for
// clippings.
#include "tamsket/Legacy.h"

#include "api/Entry.h"
#include "foundation/LegacyReferences.h"
#include "foundation/UniChars.h"
#include "nodes/children/NodeIterator.h"
#include "tamsket/AfterCopying.h"

namespace {

// Null without units, which the current functions refuse.
TRef<QkStringRef> StringOf(size_t length, const uint16_t* units) {
  // Only the pointer counts: a length of 0 with a valid pointer goes on and is not turned into
  // null.
  if (!units) return nullptr;
  TString text;
  text.SetFromUniChars(reinterpret_cast<const char16_t*>(units), length);
  // The returned reference keeps the string alive after `text` is gone.
  return text.Held();
}

// Drops the status, so a failure shows only as the null that `node` starts with. The caller
// receives the reference and has to dispose of it, although the functions built on this are called
// Get.
NodeRef SpecialNode(uint32_t selector) {
  NodeRef node = nullptr;
  NodeCopySpecialFolder(selector, &node, /*reserved=*/nullptr);
  return node;
}

// Calls a function with a request that is disposed of at once. The task that it may get goes on.
template <class Function>
VKStatus InBackground(const Function& function) {
  const NodeRequestRef request = NodeCreateNewRequest(/*notifier=*/nullptr);
  // Without a request the function is not called at all, since passing null would make it wait
  // instead of working in the background.
  if (!request) return kStatusNoMemory;
  const VKStatus status = function(request);
  // The request has to last for the whole call, so it is disposed of only after the status is in
  // hand.
  NodeDisposeRequest(request);
  return status;
}

}  // namespace

// -- Opening and closing the library

VKStatus InitializeCatalog() {
  return NodeContextOpen();
}
VKStatus CloseCatalog() {
  return NodeContextClose();
}
void FlushCatalogs() {
  NodeContextFlush();
}

// -- Nodes

NodeRef CopyNodeRef(NodeRef node) {
  return NodeCopyNodeRef(node);
}
void DisposeNode(NodeRef node) {
  NodeDisposeNodeRef(node);
}

NodeRef GetRootNode() {
  return SpecialNode(kSpecialNodeRoot);
}
NodeRef GetBootNode() {
  return SpecialNode(kSpecialNodeBoot);
}
NodeRef GetHomeNode() {
  return SpecialNode(kSpecialNodeHome);
}

// Passes no request, so the caller waits for the node. `GetFSRefAsNode` and `GetZqDescAsNode` make
// a URL and then come through here.
NodeRef GetURLAsNode(QkURLRef url) {
  return NodeCopyFromURL(url, /*request=*/nullptr, kNoOptions);
}

NodeRef GetPathNameAsNode(size_t length, const uint16_t* units) {
  return Entry([&] {
    // The temporary string lives until the end of this statement and so outlasts the call that
    // borrows it.
    return NodeCopyFromPathName(StringOf(length, units).get(), /*request=*/nullptr, kNoOptions);
  });
}

NodeRef GetFSRefAsNode(const FSRef* reference) {
  // A null reference gives a null node. The new URL is a temporary that is released after
  // `GetURLAsNode` has returned.
  return Entry(
      [&] { return reference ? GetURLAsNode(CreateQkURLFromFSRef(reference).get()) : nullptr; });
}

// Works as `GetFSRefAsNode` does, but the descriptor is checked for null before it is
// dereferenced.
NodeRef GetZqDescAsNode(const ZqDesc* descriptor) {
  return Entry([&] {
    return descriptor ? GetURLAsNode(CreateQkURLFromZqDesc(*descriptor).get()) : nullptr;
  });
}

// Makes a virtual node that has neither parent nor target. The status is dropped, and a failure
// leaves the null set above the call.
NodeRef CreateClientNodeRef() {
  NodeRef node = nullptr;
  NodeCreateNewVirtualNode(/*parent=*/nullptr, "client node"_qk, /*target=*/nullptr, kNoOptions,
                           &node);
  return node;
}

// True for virtual nodes in general, not only for those from `CreateClientNodeRef`, as nothing
// records who made a node.
bool NodeIsClientNodeRef(NodeRef node) {
  return NodeIsVirtual(node);
}

VKStatus NodeMapNameToUserOrGroupIDNew(NodeRef node, size_t length, const uint16_t* name,
                                       uint16_t objectType, uint32_t* id) {
  return Entry([&] {
    // A type other than `kObjectTypeGroup` is looked up as a user; unknown types are not refused.
    return NodeMapNameToUserOrGroupID(node, objectType == kObjectTypeGroup,
                                      StringOf(length, name).get(), id);
  });
}

// -- Children

VKStatus NewNodeIterator(NodeRef folder, NodeIteratorRef* iterator, NodeRequestRef* request,
                         uint32_t waits) {
  // Callers never get a request to poll or cancel: the one used for background listing is gone
  // when this returns. The null tells them so on both paths.
  if (request) *request = nullptr;
  if (waits) return NodeNewIterator(folder, iterator, /*request=*/nullptr, kNoOptions);
  // Without `waits`, the iterator may be handed out while the folder is still being listed.
  return InBackground([&](NodeRequestRef listing) {
    return NodeNewIterator(folder, iterator, listing, kNoOptions);
  });
}

// The sorted iterators, by string and by number, share the plain functions for iterating. No order
// is established here; it is whatever the iterator has.
NodeRef NodeSortedStringIteratorFirst(NodeIteratorRef iterator) {
  return NodeIteratorFirst(iterator);
}
NodeRef NodeSortedStringIteratorNext(NodeIteratorRef iterator) {
  return NodeIteratorNext(iterator);
}
void DisposeNodeSortedStringIterator(NodeIteratorRef iterator) {
  NodeDisposeIterator(iterator);
}
NodeRef NodeSortedNumberIteratorFirst(NodeIteratorRef iterator) {
  return NodeIteratorFirst(iterator);
}
NodeRef NodeSortedNumberIteratorNext(NodeIteratorRef iterator) {
  return NodeIteratorNext(iterator);
}
void DisposeNodeSortedNumberIterator(NodeIteratorRef iterator) {
  NodeDisposeIterator(iterator);
}
void DisposeNodeIterator(NodeIteratorRef iterator) {
  NodeDisposeIterator(iterator);
}

NodeIteratorRef NewVolumeIterator() {
  // `release` gives the reference up to the caller, who ends it with `DisposeVolumeIterator`.
  // While the library is closed there is no iterator, and the result is null.
  return Entry(
      [] { return TNode::IsContextOpen() ? TNode::NewVolumeIterator().release() : nullptr; });
}
NodeRef VolumeIteratorFirst(NodeIteratorRef iterator) {
  return NodeIteratorFirst(iterator);
}
NodeRef VolumeIteratorNext(NodeIteratorRef iterator) {
  return NodeIteratorNext(iterator);
}
void DisposeVolumeIterator(NodeIteratorRef iterator) {
  NodeDisposeIterator(iterator);
}

// A null `name` becomes a null string and is left to `NodeCopyChildFromName` to refuse. The child
// that is found belongs to the caller.
VKStatus NodeFindChildNew(NodeRef folder, size_t length, const uint16_t* name, NodeRef* child) {
  return Entry([&] {
    return NodeCopyChildFromName(folder, StringOf(length, name).get(), child, /*request=*/nullptr);
  });
}

VKStatus NodeHasChildNew(NodeRef folder, size_t length, const uint16_t* name, bool* hasChild) {
  if (!hasChild) return kStatusNoValue;
  // Has to start as null: a lookup that fails without touching it must read as "no child".
  NodeRef child = nullptr;
  const VKStatus status = NodeFindChildNew(folder, length, name, &child);
  *hasChild = child != nullptr;
  // The lookup gave a reference of its own, and only the answer is wanted. The status is that of
  // the lookup, so it can be an error while `hasChild` is simply false.
  NodeDisposeNodeRef(child);
  return status;
}

VKStatus NodeCreateNewContainerInNew(NodeRef folder, size_t length, const uint16_t* name,
                                     PropertyListRef properties, NodeRef* child) {
  return Entry([&] {
    return NodeCreateNewFolder(folder, StringOf(length, name).get(), /*uniqueName=*/nullptr,
                               properties, child, /*request=*/nullptr, kNoOptions);
  });
}

// -- Paths, URLs and aliases

NodeRef GetNodeParent(NodeRef node) {
  return NodeCopyParentNode(node);
}

VKStatus GetNodeAsPathName(NodeRef node, bool isPOSIX, size_t capacity, size_t* length,
                           uint16_t* buffer) {
  // Both outputs are needed and are checked before the path is made. On this and the other early
  // returns neither is written.
  if (!length || !buffer) return kStatusNoValue;
  return Entry([&] {
    QkStringRef copied = nullptr;
    bool isVirtual = false;
    const VKStatus status = NodeCopyAsPathName(node, isPOSIX, &copied, &isVirtual);
    // Takes over the copied string before the status is looked at, so that it is released on each
    // of the returns below.
    const TAutoRef path(copied);
    if (status != kStatusOK) return status;
    // A virtual node has no path that could be used in the file system, so its answer is refused
    // here, whereas `GetNodeAsURL` ignores the same flag.
    if (isVirtual) return kStatusNoValue;
    UniString units;
    // Holds back one unit: a capacity of 256 offers 255 to the copy. The test for 0 matters
    // because `capacity` is unsigned, and 0 - 1 would wrap to the largest `size_t`. The cast is
    // only between two 16-bit unit types.
    if (capacity > 0) units = {capacity - 1, 0, reinterpret_cast<char16_t*>(buffer)};
    const VKStatus fits = TString(path).CopyToUniString(units);
    *length = static_cast<size_t>(units.length);
    // Returned after `length` has been set, so a caller whose buffer was too small gets a length
    // along with the error.
    return fits;
  });
}

// The flag for virtual nodes is required by the call but not passed on, so callers can't tell such
// a URL from that of a file.
VKStatus GetNodeAsURL(NodeRef node, QkURLRef* url) {
  bool isVirtual = false;
  return NodeCopyAsURL(node, url, &isVirtual);
}

VKStatus GetNodeAsFSRef(NodeRef node, FSRef* reference) {
  return NodeAsFSRef(node, reference, /*isVirtual=*/nullptr);
}

// The descriptor is set to the null type before the node is checked, so a failure leaves it
// defined rather than holding old contents.
VKStatus GetNodeAsZqDesc(NodeRef node, ZqDesc* descriptor) {
  if (!descriptor) return kStatusNoValue;
  *descriptor = {kZqTypeNull, nullptr};
  return Entry([&] {
    const TNode* const item = Valid(node);
    return item ? item->GetZqDesc(*descriptor) : kStatusNoItem;
  });
}

VKStatus GetNodeDataAsURL(NodeRef node, QkURLRef* url) {
  if (!url) return kStatusNoValue;
  *url = nullptr;
  return Entry([&] {
    const TNode* const item = Valid(node);
    if (!item) return kStatusNoItem;
    TRef<QkURLRef> location;
    // `url` was cleared before the node was checked. Whatever location is found is handed over
    // with its reference, whatever the status, so the caller owns a URL that is not null.
    const VKStatus status = item->GetFSInfo()->CopyLocationDataFromFile(location);
    *url = HandOver(std::move(location));
    return status;
  });
}

VKStatus NodeGetOriginal(NodeRef alias, uint8_t mayInteract, NodeRef* target) {
  return NodeCopyFromAlias(alias, mayInteract, /*deeply=*/false, target, /*request=*/nullptr,
                           kNoOptions);
}

VKStatus NodeSetAliasTarget(NodeRef alias, NodeRef target) {
  return NodeAliasSetTarget(alias, target, /*request=*/nullptr);
}

// -- Volumes

NodeRef GetVolumeNode(NodeRef node) {
  return NodeCopyVolume(node);
}

// The status is the one at the return of the call; ejecting may go on after the request is gone.
VKStatus VolumeEject(NodeRef node) {
  return InBackground(
      [&](NodeRequestRef request) { return NodeVolumeEject(node, /*reserved=*/nullptr, request); });
}

// Unlike `VolumeEject`, passes no request, so this one waits for the result.
VKStatus VolumeUnmount(NodeRef node) {
  return NodeVolumeUnmount(node, /*reserved=*/nullptr, /*request=*/nullptr);
}

// -- Copying and sizing

namespace {

// Brings an older set of callbacks into the newest layout, so that one implementation serves all
// versions. Five callbacks have to exist in each older struct; `coordinate` and `resolve` are
// copied only if the struct has them, and are null otherwise.
template <class Callbacks>
_NodeOperationCopyCallbacksV5 Newest(const Callbacks& older) {
  _NodeOperationCopyCallbacksV5 callbacks = {};
  callbacks.status = older.status;
  callbacks.error = older.error;
  callbacks.cancel = older.cancel;
  callbacks.preprocess = older.preprocess;
  callbacks.postprocess = older.postprocess;
  // The test is made by the compiler for each type. An ordinary `if` would not compile for a
  // struct that lacks the member.
  if constexpr (requires { older.coordinate; }) callbacks.coordinate = older.coordinate;
  if constexpr (requires { older.resolve; }) callbacks.resolve = older.resolve;
  return callbacks;
}

}  // namespace

VKStatus _NodeOperation(const void* client, _FSOperationKind kind, QkURLRef source,
                        QkURLRef destination, QkURLRef* result, QkStringRef name,
                        FileOperationMask options, _NodeOperationCopyCallbacks callbacks,
                        uint32_t statusInterval, const NodeClientContext* context) {
  // The callbacks come by value here, so there is no null to check, unlike in the versions that
  // take a pointer.
  const _NodeOperationCopyCallbacksV5 newest = Newest(callbacks);
  return _NodeOperationV5(client, kind, source, destination, result, name, options, &newest,
                          statusInterval, context);
}

VKStatus _NodeOperationV2(const void* client, _FSOperationKind kind, QkURLRef source,
                          QkURLRef destination, QkURLRef* result, QkStringRef name,
                          FileOperationMask options, const _NodeOperationCopyCallbacksV2* callbacks,
                          uint32_t statusInterval, const NodeClientContext* context) {
  // Has to come before `Newest`, which is given the dereferenced pointer.
  if (!callbacks) return kStatusNoValue;
  const _NodeOperationCopyCallbacksV5 newest = Newest(*callbacks);
  return _NodeOperationV5(client, kind, source, destination, result, name, options, &newest,
                          statusInterval, context);
}

VKStatus _NodeOperationV3(const void* client, _FSOperationKind kind, QkURLRef source,
                          QkURLRef destination, QkURLRef* result, QkStringRef name,
                          FileOperationMask options, const _NodeOperationCopyCallbacksV3* callbacks,
                          uint32_t statusInterval, const NodeClientContext* context) {
  // Relies on a V3 pointer converting to a V2 pointer. `Newest` then sees the V2 type, so a
  // callback that was added to V3 alone would be lost on this way. The null check is done there as
  // well.
  return _NodeOperationV2(client, kind, source, destination, result, name, options, callbacks,
                          statusInterval, context);
}

VKStatus _NodeOperationV4(const void* client, _FSOperationKind kind, QkURLRef source,
                          QkURLRef destination, QkURLRef* result, QkStringRef name,
                          FileOperationMask options, const _NodeOperationCopyCallbacksV4* callbacks,
                          uint32_t statusInterval, const NodeClientContext* context) {
  if (!callbacks) return kStatusNoValue;
  // Converts V4 directly instead of going through V2, so that the callbacks only the later struct
  // has are seen by `Newest`.
  const _NodeOperationCopyCallbacksV5 newest = Newest(*callbacks);
  return _NodeOperationV5(client, kind, source, destination, result, name, options, &newest,
                          statusInterval, context);
}

// Despite its name, applies permissions recursively, starting from the folder. A null reference
// gives `kStatusNoValue`, and one for which no URL can be made gives `kStatusNotFound`.
VKStatus _NodeCopyPermissions(const FSRef* folder) {
  return Entry([&] {
    if (!folder) return kStatusNoValue;
    const TRef<QkURLRef> url = CreateQkURLFromFSRef(folder);
    return url ? _NodeApplyPermissionsRecursively(url.get()) : kStatusNotFound;
  });
}

VKStatus _NodeSizing(QkURLRef item, QkURLRef destination, const NodeClientContext* context,
                     NodeSizingResults* results, NodeSizingCallbacks callbacks) {
  if (!results) return kStatusNoValue;
  NodeSizingResultsV2 newer = {};
  // Sizes into the newer struct and copies the result over only on success, so `results` keeps its
  // old contents after a failure. The copy goes by position: the order has to follow the fields of
  // `NodeSizingResults`, not those of the newer struct.
  const VKStatus status = _NodeSizingV2(item, destination, context, &newer, callbacks);
  if (status != kStatusOK) return status;
  *results = {newer.items,         newer.visibleItems, newer.logicalBytes,
              newer.physicalBytes, newer.skippedItems, newer.folders};
  return kStatusOK;
}

// -- Events

namespace {

// Turns an old notification record into a notifier. The record needs both a queue and a wake-up
// function; `info` may be null.
VKStatus Register(NodeRef node, const NodeNotificationRecord* client, uint64_t* token,
                  NodeNotificationOptions options) {
  if (!client || !client->queue || !client->wake) return kStatusNoValue;
  // Tokens carry nothing: each registration gets 0, and it is found again by its `info` when it is
  // given up.
  if (token) *token = 0;
  // The null callbacks mean that `info` is not retained. The client has to keep it valid for as
  // long as it is registered.
  const NodeNotifierRef notifier =
      NodeNewChangeNotifier(client->queue, client->wake, {client->info, nullptr, nullptr});
  const VKStatus status = NodeRegisterChangeNotification(node, notifier, options);
  // The client never sees the notifier, so the reference made here is given up whether or not the
  // registration succeeded.
  NodeDisposeNotifier(notifier);
  return status;
}

// A notifier without a queue stands for every one with the same `info`.
VKStatus Unregister(NodeRef node, void* info, NodeNotificationOptions options) {
  // If a client registered the same `info` on two queues, this one notifier stands for both.
  // `options` has to be the kind of registration that is to end, self or children.
  const NodeNotifierRef notifier =
      NodeNewChangeNotifier(/*queue=*/0, /*wake=*/nullptr, {info, nullptr, nullptr});
  const VKStatus status = NodeUnregisterChangeNotification(node, notifier, options);
  NodeDisposeNotifier(notifier);
  return status;
}

}  // namespace

// The first parameter is ignored, and the queue is made as by the current function.
VKStatus NodeEventNewEventQueue(const void*, OpaqueEventQueue* queue) {
  return NodeNewEventQueue(queue);
}
VKStatus NodeEventDisposeEventQueue(OpaqueEventQueue queue) {
  return NodeDisposeEventQueue(queue);
}

// Without an Entry of its own, whose scope would end the event that is lent.
bool NodeEventBlockUntilNextEventNew(NodeEventRef* event, OpaqueEventQueue queue) {
  // Doesn't wait, whatever its name says: with an empty queue it returns false at once, and the
  // caller has to wait for its wake-up.
  return NodeEventGetNextEvent(event, queue);
}

// The node comes from a Copy function, so the caller owns a reference, as with the two parents
// below.
VKStatus NodeEventGetChild(NodeEventRef event, NodeRef* node) {
  return NodeEventCopyNode(event, node);
}
// The parent that the client registered, while `NodeEventGetActiveParent` gives the resolved one.
VKStatus NodeEventGetParent(NodeEventRef event, NodeRef* node) {
  return NodeEventCopyRegistrationParent(event, node);
}
VKStatus NodeEventGetActiveParent(NodeEventRef event, NodeRef* node) {
  return NodeEventCopyResolvedParent(event, node);
}
VKStatus NodeEventGetClientRef(NodeEventRef event, void** info) {
  return NodeEventGetContextInfo(event, info);
}

// Watches the node itself, and is undone only by the matching call for property changes; the pair
// for child changes uses `kNotifyChildren`.
VKStatus NodeRegisterPropertyChangedNotification(NodeRef node, const NodeNotificationRecord* client,
                                                 uint64_t* token) {
  return Register(node, client, token, kNotifySelf);
}
VKStatus NodeRegisterChildChangedNotification(NodeRef node, const NodeNotificationRecord* client,
                                              uint64_t* token) {
  return Register(node, client, token, kNotifyChildren);
}
VKStatus NodeUnRegisterPropertyChangedNotification(NodeRef node, void* info) {
  return Unregister(node, info, kNotifySelf);
}
VKStatus NodeUnRegisterChildChangedNotification(NodeRef node, void* info) {
  return Unregister(node, info, kNotifyChildren);
}

// -- Without a task today

void _NodeSetVKFeatures(uint32_t) {}
// The setting is not kept, which fits the two questions below that always answer false.
void NodeDiagnosticLogging(bool) {}
void NodeRequestSynchronization(NodeRef) {}
// Does nothing, in step with `NodeEventCopyEvent`, which adds no reference. If one of the two
// starts to count, the other has to follow.
void NodeEventRelease(NodeEventRef) {}
void NodeEventsRelease(const void*) {}

bool NodeIsDiagnosticLoggingSupported() {
  return false;
}
bool NodeIsDiagnosticLoggingEnabled() {
  return false;
}
bool NodeIsPellion(NodeRef) {
  return false;
}

VKStatus NodeAssertFired(const char*) {
  return kStatusOK;
}
VKStatus NodeCopyVirtualNodeFromURL(QkURLRef, NodeRef*) {
  return kStatusOK;
}
VKStatus NodeCopyVirtualNodeFromURLWithOptions(QkURLRef, NodeRef*, NodeRequestOptions) {
  return kStatusOK;
}

QkStringRef _NodeCopyPwLabelForWayfenLabel(int16_t) {
  return nullptr;
}
QkStringRef NodeEventCopyHandlerDebugString(NodeEventRef) {
  return nullptr;
}
const char* _TamsketErrorName(VKStatus) {
  return "";
}

// Returns the same event without retaining it, so the "copy" lasts no longer than the event that
// is lent.
NodeEventRef NodeEventCopyEvent(NodeEventRef event) {
  return event;
}

// Refuses each call and writes neither output; `GetNodeAsPathName` is the form that works.
VKStatus GetNodeAsPathNameNew(NodeRef, bool, size_t, size_t*, uint16_t*) {
  return kStatusNoItem;
}
// Leaves the modifiers untouched, so a caller has to look at the status before reading them.
VKStatus NodeEventGetModifiers(NodeEventRef, uint32_t*) {
  return kStatusNoValue;
}
