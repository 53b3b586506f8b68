// Older forms of the other headers' functions, for programs that were written for them.
//
// Each says which function it stands for, and behaves as that one does; the rules of its header
// hold, also for what comes back. Those without a request and options pass none.
#pragma once

#include "tamsket/Children.h"
#include "tamsket/Context.h"
#include "tamsket/Copying.h"
#include "tamsket/Core.h"
#include "tamsket/Events.h"
#include "tamsket/Node.h"
#include "tamsket/Paths.h"
#include "tamsket/Properties.h"
#include "tamsket/PropertyList.h"
#include "tamsket/Sizing.h"
#include "tamsket/Status.h"
#include "tamsket/Volumes.h"

VK_BEGIN_C

// -- Opening and closing the library (Context.h)

VK_EXPORT VKStatus InitializeCatalog(void);  // NodeContextOpen
VK_EXPORT VKStatus CloseCatalog(void);       // NodeContextClose
VK_EXPORT void FlushCatalogs(void);          // NodeContextFlush

// -- Nodes (Node.h, Children.h). Handles are new references, also from these with Get.

VK_EXPORT NodeRef CopyNodeRef(NodeRef node);  // NodeCopyNodeRef
VK_EXPORT void DisposeNode(NodeRef node);     // NodeDisposeNodeRef

// NodeCopySpecialFolder, with kSpecialNodeRoot, kSpecialNodeBoot and kSpecialNodeHome.
VK_EXPORT NodeRef GetRootNode(void);
VK_EXPORT NodeRef GetBootNode(void);
VK_EXPORT NodeRef GetHomeNode(void);

VK_EXPORT NodeRef GetURLAsNode(QkURLRef url);                               // NodeCopyFromURL
VK_EXPORT NodeRef GetPathNameAsNode(size_t length, const uint16_t* units);  // NodeCopyFromPathName

// The item of a file reference, and that of a descriptor: a URL, a file reference or bookmark data.
VK_EXPORT NodeRef GetFSRefAsNode(const FSRef* reference);
VK_EXPORT NodeRef GetZqDescAsNode(const ZqDesc* descriptor);

// NodeCreateNewVirtualNode: a document named "client node", without a parent.
VK_EXPORT NodeRef CreateClientNodeRef(void);
VK_EXPORT bool NodeIsClientNodeRef(NodeRef node);  // NodeIsVirtual

// NodeMapNameToUserOrGroupID. All object types but this one mean a user.
VK_CONSTANT(uint16_t, kObjectTypeGroup, 3);
VK_EXPORT VKStatus NodeMapNameToUserOrGroupIDNew(NodeRef node, size_t length, const uint16_t* name,
                                                 uint16_t objectType, uint32_t* id);

// -- Children (Children.h)

// NodeNewIterator. Unless `waits` is 0, a folder that was never listed is listed now; else in the
// background. `request`, which may be null, receives null.
VK_EXPORT VKStatus NewNodeIterator(NodeRef folder, NodeIteratorRef* iterator,
                                   NodeRequestRef* request, uint32_t waits);

// NodeIteratorFirst, NodeIteratorNext and NodeDisposeIterator.
VK_EXPORT NodeRef NodeSortedStringIteratorFirst(NodeIteratorRef iterator);
VK_EXPORT NodeRef NodeSortedStringIteratorNext(NodeIteratorRef iterator);
VK_EXPORT void DisposeNodeSortedStringIterator(NodeIteratorRef iterator);
VK_EXPORT NodeRef NodeSortedNumberIteratorFirst(NodeIteratorRef iterator);
VK_EXPORT NodeRef NodeSortedNumberIteratorNext(NodeIteratorRef iterator);
VK_EXPORT void DisposeNodeSortedNumberIterator(NodeIteratorRef iterator);
VK_EXPORT void DisposeNodeIterator(NodeIteratorRef iterator);

// The mounted volumes: the children of the computer (kSpecialNodeRoot). Null while the library is
// closed.
VK_EXPORT NodeIteratorRef NewVolumeIterator(void);
VK_EXPORT NodeRef VolumeIteratorFirst(NodeIteratorRef iterator);
VK_EXPORT NodeRef VolumeIteratorNext(NodeIteratorRef iterator);
VK_EXPORT void DisposeVolumeIterator(NodeIteratorRef iterator);

// NodeCopyChildFromName. The second tells whether there is such a child.
VK_EXPORT VKStatus NodeFindChildNew(NodeRef folder, size_t length, const uint16_t* name,
                                    NodeRef* child);
VK_EXPORT VKStatus NodeHasChildNew(NodeRef folder, size_t length, const uint16_t* name,
                                   bool* hasChild);

// NodeCreateNewFolder
VK_EXPORT VKStatus NodeCreateNewContainerInNew(NodeRef folder, size_t length, const uint16_t* name,
                                               PropertyListRef properties, NodeRef* child);

// -- Paths, URLs and aliases (Paths.h)

VK_EXPORT NodeRef GetNodeParent(NodeRef node);  // NodeCopyParentNode

// NodeCopyAsPathName, as UTF-16 units without a NUL. The capacity must be larger than the length;
// otherwise the answer is kStatusBufferTooSmall, with the length. kStatusNoValue for a virtual
// node.
VK_EXPORT VKStatus GetNodeAsPathName(NodeRef node, bool isPOSIX, size_t capacity, size_t* length,
                                     uint16_t* buffer);

// NodeCopyAsURL, where a node without a URL is kStatusNoValue, and NodeAsFSRef.
VK_EXPORT VKStatus GetNodeAsURL(NodeRef node, QkURLRef* url);
VK_EXPORT VKStatus GetNodeAsFSRef(NodeRef node, FSRef* reference);

// A descriptor with the node's bookmark data, for ZqDisposeDesc. It is empty for a virtual node.
VK_EXPORT VKStatus GetNodeAsZqDesc(NodeRef node, ZqDesc* descriptor);

// The URL in a location file, null when it holds none. kStatusNoSuchThing for any other item.
VK_EXPORT VKStatus GetNodeDataAsURL(NodeRef node, QkURLRef* url);

// NodeCopyFromAlias, not deeply, and NodeAliasSetTarget.
VK_EXPORT VKStatus NodeGetOriginal(NodeRef alias, uint8_t mayInteract, NodeRef* target);
VK_EXPORT VKStatus NodeSetAliasTarget(NodeRef alias, NodeRef target);

// -- Volumes (Volumes.h)

VK_EXPORT NodeRef GetVolumeNode(NodeRef node);  // NodeCopyVolume

// NodeVolumeEject in the background: 0 says only that it is under way. NodeVolumeUnmount waits.
VK_EXPORT VKStatus VolumeEject(NodeRef node);
VK_EXPORT VKStatus VolumeUnmount(NodeRef node);

// -- Properties of nodes (Properties.h)
//
// These getters never wait. A value that is not known yet is fetched in the background, and the
// answer is kStatusPending until it has come. A folder is sized in this way only while it or its
// parent is observed with kNotifyDeepChildren. `request`, which may be null, receives null.

// NodeGetPropertyAsBoolean and so on. The first writes 0 after a failure.
VK_EXPORT VKStatus GetNodePropertyAsBoolean(NodeRef node, VKProperty code, uint8_t* value,
                                            NodeRequestRef* request);
VK_EXPORT VKStatus GetNodePropertyAsByte(NodeRef node, VKProperty code, uint8_t* value,
                                         NodeRequestRef* request);
VK_EXPORT VKStatus GetNodePropertyAsInt16(NodeRef node, VKProperty code, int16_t* value,
                                          NodeRequestRef* request);
VK_EXPORT VKStatus GetNodePropertyAsInt32(NodeRef node, VKProperty code, int32_t* value,
                                          NodeRequestRef* request);
VK_EXPORT VKStatus GetNodePropertyAsInt64(NodeRef node, VKProperty code, int64_t* value,
                                          NodeRequestRef* request);
VK_EXPORT VKStatus GetNodePropertyAsOSType(NodeRef node, VKProperty code, uint32_t* value,
                                           NodeRequestRef* request);

// Instead of kStatusPending, this gives a first guess: see _NodeIconIsFetched.
VK_EXPORT VKStatus GetNodePropertyAsIconRef(NodeRef node, VKProperty code, IconRef* icon,
                                            NodeRequestRef* request);

// Only this one reads a point.
VK_EXPORT VKStatus GetNodePropertyAsPoint(NodeRef node, VKProperty code, VKPoint* value,
                                          NodeRequestRef* request);

// NodeGetPropertyAsString and NodeGetPropertyAsData. The length is always written, and is 0 when
// there is no value. Only GetNodePropertyAsStringNew waits for the value.
VK_EXPORT VKStatus _GetNodePropertyAsStringNew(NodeRef node, VKProperty code, size_t capacity,
                                               size_t* length, uint16_t* buffer,
                                               NodeRequestRef* request);
VK_EXPORT VKStatus GetNodePropertyAsStringNew(NodeRef node, VKProperty code, size_t capacity,
                                              size_t* length, uint16_t* buffer);
VK_EXPORT VKStatus GetNodePropertyAsDataNew(NodeRef node, VKProperty code, size_t capacity,
                                            size_t* size, void* buffer, NodeRequestRef* request);

// NodeSetPropertyAsBoolean and so on. Only SetNodePropertyAsPoint sets a point.
VK_EXPORT VKStatus SetNodePropertyAsBoolean(NodeRef node, VKProperty code, uint8_t value);
VK_EXPORT VKStatus SetNodePropertyAsByte(NodeRef node, VKProperty code, uint8_t value);
VK_EXPORT VKStatus SetNodePropertyAsInt16(NodeRef node, VKProperty code, int16_t value);
VK_EXPORT VKStatus SetNodePropertyAsInt32(NodeRef node, VKProperty code, int32_t value);
VK_EXPORT VKStatus SetNodePropertyAsInt64(NodeRef node, VKProperty code, int64_t value);
VK_EXPORT VKStatus SetNodePropertyAsOSType(NodeRef node, VKProperty code, uint32_t value);
VK_EXPORT VKStatus SetNodePropertyAsPoint(NodeRef node, VKProperty code, VKPoint value);
VK_EXPORT VKStatus SetNodePropertyAsIconRef(NodeRef node, VKProperty code, IconRef icon);
VK_EXPORT VKStatus SetNodePropertyAsStringNew(NodeRef node, VKProperty code, size_t length,
                                              const uint16_t* units);
VK_EXPORT VKStatus SetNodePropertyAsDataNew(NodeRef node, VKProperty code, size_t size,
                                            const void* bytes);

// -- Property lists (PropertyList.h)

// NodeNewPropertyList. The list is both the answer and the output; without an output there is none.
VK_EXPORT PropertyListRef CreatePropertyList(PropertyListRef* list);
VK_EXPORT void DisposePropertyList(PropertyListRef list);  // NodePropertyListRelease

// Replaces all values of one list by those of the other. Does nothing when one is null. Always 0.
VK_EXPORT VKStatus CopyPropertyList(PropertyListRef source, PropertyListRef destination);

// NodePropertyListGetAsBoolean and so on.
VK_EXPORT VKStatus GetListPropertyAsBoolean(PropertyListRef list, VKProperty code, uint8_t* value);
VK_EXPORT VKStatus GetListPropertyAsByte(PropertyListRef list, VKProperty code, uint8_t* value);
VK_EXPORT VKStatus GetListPropertyAsInt16(PropertyListRef list, VKProperty code, int16_t* value);
VK_EXPORT VKStatus GetListPropertyAsInt32(PropertyListRef list, VKProperty code, int32_t* value);
VK_EXPORT VKStatus GetListPropertyAsInt64(PropertyListRef list, VKProperty code, int64_t* value);
VK_EXPORT VKStatus GetListPropertyAsOSType(PropertyListRef list, VKProperty code, uint32_t* value);
VK_EXPORT VKStatus GetListPropertyAsStringNew(PropertyListRef list, VKProperty code,
                                              size_t capacity, size_t* length, uint16_t* buffer);
VK_EXPORT VKStatus GetListPropertyAsDataNew(PropertyListRef list, VKProperty code, size_t capacity,
                                            size_t* size, void* buffer);

// NodePropertyListSetAsBoolean and so on, and NodePropertyListRemoveValue.
VK_EXPORT VKStatus SetListPropertyAsBoolean(PropertyListRef list, VKProperty code, uint8_t value);
VK_EXPORT VKStatus SetListPropertyAsByte(PropertyListRef list, VKProperty code, uint8_t value);
VK_EXPORT VKStatus SetListPropertyAsInt16(PropertyListRef list, VKProperty code, int16_t value);
VK_EXPORT VKStatus SetListPropertyAsInt32(PropertyListRef list, VKProperty code, int32_t value);
VK_EXPORT VKStatus SetListPropertyAsInt64(PropertyListRef list, VKProperty code, int64_t value);
VK_EXPORT VKStatus SetListPropertyAsOSType(PropertyListRef list, VKProperty code, uint32_t value);
VK_EXPORT VKStatus SetListPropertyAsStringNew(PropertyListRef list, VKProperty code, size_t length,
                                              const uint16_t* units);
VK_EXPORT VKStatus SetListPropertyAsDataNew(PropertyListRef list, VKProperty code, size_t size,
                                            const void* bytes);
VK_EXPORT VKStatus RemoveListPropertyValue(PropertyListRef list, VKProperty code);

// -- Events (Events.h)

// NodeNewEventQueue and NodeDisposeEventQueue. `reserved` is ignored.
VK_EXPORT VKStatus NodeEventNewEventQueue(const void* reserved, OpaqueEventQueue* queue);
VK_EXPORT VKStatus NodeEventDisposeEventQueue(OpaqueEventQueue queue);

// NodeEventGetNextEvent; it does not wait either.
VK_EXPORT bool NodeEventBlockUntilNextEventNew(NodeEventRef* event, OpaqueEventQueue queue);

VK_EXPORT VKStatus NodeEventGetChild(NodeEventRef event, NodeRef* node);   // NodeEventCopyNode
VK_EXPORT VKStatus NodeEventGetParent(NodeEventRef event, NodeRef* node);  // ...RegistrationParent
VK_EXPORT VKStatus NodeEventGetActiveParent(NodeEventRef event,
                                            NodeRef* node);                 // ...ResolvedParent
VK_EXPORT VKStatus NodeEventGetClientRef(NodeEventRef event, void** info);  // ...GetContextInfo

// A client that registers without a notifier.
typedef struct NodeNotificationRecord {
  void* info;  // tells the client's registrations apart, so it must not be null
  OpaqueEventQueue queue;
  NodeWakeCallback wake;  // called on the main loop (Loop.h)
} NodeNotificationRecord;

// NodeRegisterChangeNotification with kNotifySelf, and with kNotifyChildren. kStatusNoValue when
// the record, its queue or its function is missing. `token`, which may be null, receives 0.
VK_EXPORT VKStatus NodeRegisterPropertyChangedNotification(NodeRef node,
                                                           const NodeNotificationRecord* client,
                                                           uint64_t* token);
VK_EXPORT VKStatus NodeRegisterChildChangedNotification(NodeRef node,
                                                        const NodeNotificationRecord* client,
                                                        uint64_t* token);

// End the registration with the same `info`.
VK_EXPORT VKStatus NodeUnRegisterPropertyChangedNotification(NodeRef node, void* info);
VK_EXPORT VKStatus NodeUnRegisterChildChangedNotification(NodeRef node, void* info);

// -- Copying and sizing (Copying.h, AfterCopying.h, Sizing.h)

// The callbacks that clients had before _NodeOperationCopyCallbacksV5. Those that a table lacks are
// null.
typedef struct _NodeOperationCopyCallbacks {
  uint32_t version;  // not read, here and below
  NodeCopyStatusCallback status;
  NodeCopyErrorCallback error;
  NodeCopyCancelCallback cancel;
  NodeCopyPreprocessCallback preprocess;
  NodeCopyPostprocessCallback postprocess;
} _NodeOperationCopyCallbacks;

typedef struct _NodeOperationCopyCallbacksV2 {
  uint32_t version;
  NodeCopyStatusCallback status;
  NodeCopyErrorCallback error;
  NodeCopyCancelCallback cancel;
  NodeCopyPreprocessCallback preprocess;
  NodeCopyPostprocessCallback postprocess;
  NodeCopyCoordinateCallback coordinate;
} _NodeOperationCopyCallbacksV2;
typedef _NodeOperationCopyCallbacksV2 _NodeOperationCopyCallbacksV3;

typedef struct _NodeOperationCopyCallbacksV4 {
  uint32_t version;
  NodeCopyStatusCallback status;
  NodeCopyErrorCallback error;
  NodeCopyCancelCallback cancel;
  NodeCopyPreprocessCallback preprocess;
  NodeCopyPostprocessCallback postprocess;
  NodeCopyCoordinateCallback coordinate;
  const void* reserved;  // not read
  NodeCopyResolveCallback resolve;
} _NodeOperationCopyCallbacksV4;

// _NodeOperationV5
VK_EXPORT VKStatus _NodeOperation(const void* client, _FSOperationKind kind, QkURLRef source,
                                  QkURLRef destination, QkURLRef* result, QkStringRef name,
                                  FileOperationMask options, _NodeOperationCopyCallbacks callbacks,
                                  uint32_t statusInterval, const NodeClientContext* context);
VK_EXPORT VKStatus _NodeOperationV2(const void* client, _FSOperationKind kind, QkURLRef source,
                                    QkURLRef destination, QkURLRef* result, QkStringRef name,
                                    FileOperationMask options,
                                    const _NodeOperationCopyCallbacksV2* callbacks,
                                    uint32_t statusInterval, const NodeClientContext* context);
VK_EXPORT VKStatus _NodeOperationV3(const void* client, _FSOperationKind kind, QkURLRef source,
                                    QkURLRef destination, QkURLRef* result, QkStringRef name,
                                    FileOperationMask options,
                                    const _NodeOperationCopyCallbacksV3* callbacks,
                                    uint32_t statusInterval, const NodeClientContext* context);
VK_EXPORT VKStatus _NodeOperationV4(const void* client, _FSOperationKind kind, QkURLRef source,
                                    QkURLRef destination, QkURLRef* result, QkStringRef name,
                                    FileOperationMask options,
                                    const _NodeOperationCopyCallbacksV4* callbacks,
                                    uint32_t statusInterval, const NodeClientContext* context);

// _NodeApplyPermissionsRecursively. kStatusNotFound when the reference leads nowhere.
VK_EXPORT VKStatus _NodeCopyPermissions(const FSRef* folder);

// _NodeSizingV2, without the estimated bytes.
typedef struct NodeSizingResults {
  int64_t items;
  int64_t visibleItems;
  int64_t logicalBytes;
  int64_t physicalBytes;
  int64_t skippedItems;
  int64_t folders;
} NodeSizingResults;
VK_EXPORT VKStatus _NodeSizing(QkURLRef item, QkURLRef destination,
                               const NodeClientContext* context, NodeSizingResults* results,
                               NodeSizingCallbacks callbacks);

// -- The data of a clipping, one type after the other
//
//   TypedDataIterator iterator;
//   TypedDataRecord record = {0, QkDataCreateMutable()};
//   if (GetNodeDataAsClipping(node, &iterator) == kStatusOK) {
//     for (bool has = iterator.first(&iterator, &record); has;
//          has = iterator.next(&iterator, &record)) {
//       ...
//     }
//     iterator.dispose(&iterator);
//   }
//   QkRelease(record.data);

typedef struct TypedDataRecord {
  uint32_t type;          // a code of four characters
  QkMutableDataRef data;  // the caller's; each step replaces its contents
} TypedDataRecord;

// One thread at a time may use it.
typedef struct TypedDataIterator {
  void* state;
  uint32_t fileType;  // of the clipping file
  // Both answer false at the end; `first` begins again.
  bool (*first)(struct TypedDataIterator* iterator, TypedDataRecord* record);
  bool (*next)(struct TypedDataIterator* iterator, TypedDataRecord* record);
  void (*dispose)(struct TypedDataIterator* iterator);
} TypedDataIterator;

// Fills the caller's iterator. kStatusNotClipping unless the node is a clipping or a location file,
// or a symlink to one. A file that cannot be read has no data. See NodeCopyClippingData.
VK_EXPORT VKStatus GetNodeDataAsClipping(NodeRef node, TypedDataIterator* iterator);

// -- Without a task today. They ignore their arguments and write nothing.

VK_EXPORT void _NodeSetVKFeatures(uint32_t features);
VK_EXPORT void NodeDiagnosticLogging(bool isEnabled);
VK_EXPORT void NodeRequestSynchronization(NodeRef node);
VK_EXPORT void NodeEventRelease(NodeEventRef event);  // events are lent
VK_EXPORT void NodeEventsRelease(const void* events);

// Always false.
VK_EXPORT bool NodeIsDiagnosticLoggingSupported(void);
VK_EXPORT bool NodeIsDiagnosticLoggingEnabled(void);
VK_EXPORT bool NodeIsPellion(NodeRef node);

// Always 0.
VK_EXPORT VKStatus NodeAssertFired(const char* assertion);
VK_EXPORT VKStatus NodeCopyVirtualNodeFromURL(QkURLRef url, NodeRef* node);
VK_EXPORT VKStatus NodeCopyVirtualNodeFromURLWithOptions(QkURLRef url, NodeRef* node,
                                                         NodeRequestOptions options);

// Always null, and the empty text.
VK_EXPORT QkStringRef _NodeCopyPwLabelForWayfenLabel(int16_t label);
VK_EXPORT QkStringRef NodeEventCopyHandlerDebugString(NodeEventRef event);
VK_EXPORT const char* _TamsketErrorName(VKStatus status);

// The same event, without a reference: QkRetain keeps one.
VK_EXPORT NodeEventRef NodeEventCopyEvent(NodeEventRef event);

// Always kStatusNoItem, and kStatusNoValue.
VK_EXPORT VKStatus GetNodeAsPathNameNew(NodeRef node, bool isPOSIX, size_t capacity, size_t* length,
                                        uint16_t* buffer);
VK_EXPORT VKStatus NodeEventGetModifiers(NodeEventRef event, uint32_t* modifiers);

VK_END_C
