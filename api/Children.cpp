#include "tamsket/Children.h"

#include <algorithm>
#include <limits>

#include "api/Entry.h"
#include "events/tasks/CreateChildAtIndex.h"
#include "nodes/children/ChildCreator.h"
#include "nodes/children/NodeIterator.h"
#include "platform/icons/ItemIcons.h"

namespace {

using Kind = FSInfoVirtualType;

constexpr int64_t kLongestName = 255;
constexpr uint32_t kLargestIndex = std::numeric_limits<int32_t>::max();

// Puts an entry into a list of the sidebar, or has a task do it.
VKStatus Insert(TNode& container, const TNodePtr& target, uint32_t index,
                const std::shared_ptr<PropertyMap>& properties, NodeRef* entry,
                NodeRequestRef request) {
  if (request) {
    const auto child = TCreateChildAtIndex::Make(target, index, properties);
    const auto box = TReferenceCounted::Make(RefCountedType::CreateChildAtIndex, child.get());
    container.RequestTask(kTaskSetVirtualChildAtIndex, prNullProperty, TPropertyValue(box.get()),
                          request, kNoOptions);
    return kStatusOK;
  }
  TNodePtr proxy;
  const VKStatus status = container.CreateNewVirtualChildProxy(target, index, proxy, properties);
  if (status == kStatusOK) *entry = proxy.CopyAsNodeRef();
  return status;
}

NodeTaskKind TaskFor(TChildCreator::Kind kind) {
  if (kind == TChildCreator::Kind::Folder) return kTaskCreateFolder;
  return kind == TChildCreator::Kind::Alias ? kTaskCreateAlias : kTaskCreateFile;
}

// Adds what all kinds have to `item`, and makes it, or has a task do so.
VKStatus NodeCreateNewChild(NodeRef parent, QkStringRef name, NodeUniqueNameCallback uniqueName,
                            PropertyListRef properties, TChildCreator item, NodeRef* child,
                            NodeRequestRef request) {
  if (!child) return kStatusNoValue;
  *child = nullptr;
  return Entry([&] {
    TNode* const folder = WhileOpen(parent);
    if (!folder) return kStatusNoItem;
    item.name = TString(qk_cast<QkStringRef>(name));
    if (uniqueName) item.uniqueNamer.emplace(uniqueName);
    item.properties = MapFromListRef(properties);
    if (request) {
      const NodeTaskKind kind = TaskFor(item.kind);
      const auto counted = TCountedChildCreator::Make(std::move(item));
      const auto box = TReferenceCounted::Make(RefCountedType::ChildCreator, counted.get());
      folder->RequestTask(kind, prNullProperty, TPropertyValue(box.get()), request, kNoOptions);
      return kStatusOK;
    }
    TNodePtr made;
    const VKStatus status = folder->CreateNewChild(item, made);
    if (made && item.kind == TChildCreator::Kind::Alias) made->HandleSync(kNoOptions);
    *child = made.CopyAsNodeRef();
    return status;
  });
}

// A node that has neither a place on the disk nor one in its parent's list.
TNodePtr MakeVirtualNode(NodeRef parent, Kind kind, QkStringRef name, uint32_t icon) {
  return TNode::CreateNode(Weak(parent),
                           std::make_shared<TFSInfo>(kind, name, SystemIcon(icon), TCatalogInfo()));
}

}  // namespace

// -- Listing

VKStatus NodeNewIterator(NodeRef folder, NodeIteratorRef* iterator, NodeRequestRef request,
                         NodeRequestOptions options) {
  if (!iterator) return kStatusNoValue;
  *iterator = nullptr;
  return Entry([&] {
    if (!Weak(folder)) return kStatusNoValue;
    TNode* const node = WhileOpen(folder);
    if (!node) return kStatusNoItem;
    *iterator = node->NewNodeIterator(request, options).release();
    return kStatusOK;
  });
}

VKStatus NodeNewSortedIterator(NodeRef folder, NodeIteratorRef* iterator, NodeRequestRef request,
                               NodeRequestOptions options) {
  return NodeNewIterator(folder, iterator, request, options);
}

NodeRef NodeIteratorFirst(NodeIteratorRef iterator) {
  return Entry([&] { return iterator ? iterator->First() : nullptr; });
}

NodeRef NodeIteratorNext(NodeIteratorRef iterator) {
  return Entry([&] { return iterator ? iterator->Next() : nullptr; });
}

uint64_t NodeIteratorSize(NodeIteratorRef iterator) {
  return iterator ? iterator->Count() : 0;
}

NodeRef NodeIteratorAtIndex(NodeIteratorRef iterator, uint32_t index) {
  return Entry([&] { return iterator ? iterator->AtIndex(index) : nullptr; });
}

bool NodeIteratorFullyPopulated(NodeIteratorRef iterator) {
  return !iterator || iterator->IsPopulated();
}

void NodeDisposeIterator(NodeIteratorRef iterator) {
  Entry([&] { delete iterator; });
}

VKStatus NodeGetChildrenCount(NodeRef folder, uint64_t* count) {
  if (!count) return kStatusNoValue;
  *count = 0;
  return Entry([&] {
    const TNode* const node = WhileOpen(folder);
    if (node) *count = static_cast<uint64_t>(node->GetChildrenCount());
    return TNode::WeakValidate(node);
  });
}

VKStatus NodeCopyEnumeratorError(NodeRef folder, QkErrorRef* error) {
  if (!error) return kStatusNoValue;
  return Entry([&] {
    QkRelease(std::exchange(*error, nullptr));
    const TNode* const node = Weak(folder);
    if (!node) return kStatusNoItem;
    TRef<QkErrorRef> reported;
    const VKStatus status = node->CopyEnumeratorError(reported);
    *error = reported.detach();
    return status;
  });
}

// -- Finding

VKStatus NodeCopyChildFromName(NodeRef folder, QkStringRef name, NodeRef* child,
                               NodeRequestRef request) {
  if (!child) return kStatusNoValue;
  *child = nullptr;
  return Entry([&] {
    if (!folder || !qk_cast<QkStringRef>(name)) return kStatusNoValue;
    TNode* const node = WhileOpen(folder);
    if (!node) return kStatusNoItem;
    const TString sought = name;
    if (sought.Length() > kLongestName) return kStatusBadName;
    if (request && !node->IsContainer() && !node->AliasIsContainer()) return kStatusNoValue;

    TNodePtr found;
    const VKStatus status = node->FindShownChild(sought, /*doNotProbe=*/request, found);
    *child = found.CopyAsNodeRef();
    if (!request) return status;
    if (!found)
      node->RequestTask(kTaskFindChild, prName, TPropertyValue(sought), request, kNoOptions);
    return kStatusOK;
  });
}

// -- New items

VKStatus NodeCreateNewFolder(NodeRef folder, QkStringRef name, NodeUniqueNameCallback uniqueName,
                             PropertyListRef properties, NodeRef* child, NodeRequestRef request,
                             NodeRequestOptions /*options*/) {
  return NodeCreateNewChild(folder, name, uniqueName, properties,
                            {.kind = TChildCreator::Kind::Folder}, child, request);
}

VKStatus NodeCreateNewAlias(NodeRef folder, QkStringRef name, NodeUniqueNameCallback uniqueName,
                            PropertyListRef properties, NodeRef target, NodeRef* child,
                            NodeRequestRef request, NodeRequestOptions /*options*/) {
  return NodeCreateNewChild(folder, name, uniqueName, properties,
                            {.kind = TChildCreator::Kind::Alias, .aliasTarget = Weak(target)},
                            child, request);
}

VKStatus NodeCreateNewLocation(NodeRef folder, QkStringRef name, NodeUniqueNameCallback uniqueName,
                               PropertyListRef properties, QkURLRef url, NodeRef* child,
                               NodeRequestRef request, NodeRequestOptions /*options*/) {
  return NodeCreateNewChild(
      folder, name, uniqueName, properties,
      {.kind = TChildCreator::Kind::Location, .locationURL = qk_cast<QkURLRef>(url)}, child,
      request);
}

VKStatus NodeCreateNewClipping(NodeRef folder, QkStringRef name, NodeUniqueNameCallback uniqueName,
                               PropertyListRef properties, uint32_t type, QkDictionaryRef contents,
                               NodeRef* child, NodeRequestRef request,
                               NodeRequestOptions /*options*/) {
  return NodeCreateNewChild(folder, name, uniqueName, properties,
                            {.kind = TChildCreator::Kind::Clipping,
                             .clippingType = type,
                             .clippingData = qk_cast<QkDictionaryRef>(contents)},
                            child, request);
}

VKStatus NodeCreateNewFile(NodeRef folder, QkStringRef name, NodeUniqueNameCallback uniqueName,
                           PropertyListRef properties, NodeRef* child, NodeRequestRef request,
                           NodeRequestOptions /*options*/) {
  return NodeCreateNewChild(folder, name, uniqueName, properties,
                            {.kind = TChildCreator::Kind::EmptyFile}, child, request);
}

// -- Entries of the sidebar

VKStatus NodeCreateNewVirtualChildAtIndexWithProperties(NodeRef container, NodeRef target,
                                                        uint32_t index, PropertyListRef properties,
                                                        NodeRef* entry, NodeRequestRef request) {
  if (!entry) return kStatusNoValue;
  *entry = nullptr;
  return Entry([&] {
    if (!container || !target) return kStatusNoValue;
    TNode* const node = Valid(target);
    TNode* const list = WhileOpen(container);
    if (!node || !list) return kStatusNoItem;
    const std::shared_ptr<PropertyMap> map = MapFromListRef(properties);
    const bool hasAddress =
        (map && map->contains(prKind)) || node->VirtualType() == Kind::MediaDevice;
    if ((!hasAddress && !node->CopyURL()) || !list->IsVirtual()) return kStatusNoValue;
    return Insert(*list, node, std::min(index, kLargestIndex), map, entry, request);
  });
}

VKStatus NodeCreateNewVirtualChildAtIndex(NodeRef container, NodeRef target, uint32_t index,
                                          NodeRef* entry, NodeRequestRef request) {
  return NodeCreateNewVirtualChildAtIndexWithProperties(container, target, index,
                                                        /*properties=*/nullptr, entry, request);
}

VKStatus NodeCreateVirtualChildAtIndexIn(NodeRef container, NodeRef target, uint32_t index,
                                         NodeRef* entry) {
  if (!entry) return kStatusNoValue;
  *entry = nullptr;
  return Entry([&] {
    if (!container || !target) return kStatusNoValue;
    TNode* const node = Valid(target);
    if (!node) return kStatusNoItem;
    if (node->IsVirtual()) return kStatusNoValue;
    TNode* const list = WhileOpen(container);
    if (!list) return kStatusNoItem;
    return Insert(*list, node, index, /*properties=*/nullptr, entry, /*request=*/nullptr);
  });
}

VKStatus NodeFindVirtualChild(NodeRef container, NodeRef target, NodeRef* entry, uint32_t* index) {
  if (entry) *entry = nullptr;
  if (index) *index = 0;
  if (!entry || !index) return kStatusNoValue;
  return Entry([&] {
    const TNode* const list = WhileOpen(container);
    TNode* const node = Weak(target);
    if (!list || !node) return kStatusNoItem;
    TNodePtr proxy;
    const VKStatus status = list->FindVirtualProxyIn(node, proxy, *index);
    *entry = proxy.CopyAsNodeRef();
    return status;
  });
}

VKStatus NodeSetVirtualChildIndex(NodeRef entry, uint32_t index, NodeRequestRef request) {
  return Entry([&] {
    TNode* const node = WhileOpen(entry);
    if (!node) return kStatusNoItem;
    if (!request) return node->SetIndex(index);
    node->RequestTask(kTaskSetVirtualIndex, prNullProperty, TPropertyValue(index), request,
                      kNoOptions);
    return kStatusOK;
  });
}

VKStatus NodeSetVirtualNodeIndex(NodeRef entry, uint32_t index) {
  return NodeSetVirtualChildIndex(entry, index, /*request=*/nullptr);
}

VKStatus NodeRemoveVirtualNode(NodeRef entry) {
  return Entry([&] {
    TNode* const node = WhileOpen(entry);
    return node ? node->RemoveVirtualNode() : kStatusNoItem;
  });
}

bool NodeVirtualChildLocked(NodeRef entry) {
  return Entry([&] {
    const TNode* const node = Weak(entry);
    return node && node->LockedInSidebar();
  });
}

// -- Nodes of the client's own

VKStatus NodeCreateNewVirtualNode(NodeRef parent, QkStringRef name, NodeRef target,
                                  NodeRequestOptions /*options*/, NodeRef* node) {
  if (!node) return kStatusNoValue;
  *node = nullptr;
  return Entry([&] {
    if (!qk_cast<QkStringRef>(name)) return kStatusNoValue;
    if (!TNode::IsContextOpen()) return kStatusNoItem;
    const TNodePtr made =
        MakeVirtualNode(parent, target ? Kind::Alias : Kind::Document, name, kGenericDocumentIcon);
    made->SetAliasTarget(Weak(target), /*notify=*/true);
    *node = made.CopyAsNodeRef();
    return kStatusOK;
  });
}

VKStatus NodeCreateNewVirtualFolder(NodeRef parent, QkStringRef name, const void* /*reserved*/,
                                    NodeRef* folder) {
  if (!folder) return kStatusNoValue;
  *folder = nullptr;
  return Entry([&] {
    if (!qk_cast<QkStringRef>(name)) return kStatusNoValue;
    if (!TNode::IsContextOpen()) return kStatusNoItem;
    *folder = MakeVirtualNode(parent, Kind::Folder, name, kGenericFolderIcon).CopyAsNodeRef();
    return kStatusOK;
  });
}
