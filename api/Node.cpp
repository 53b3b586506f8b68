// Finding a node, and what it is. NodeActions.cpp and Replicas.cpp have the rest.
#include "tamsket/Node.h"

#include "api/Entry.h"
#include "fsaccess/items/URLInfo.h"
#include "fsaccess/volumes/VolumeInfo.h"
#include "nodes/globals/GlobalNodes.h"

namespace {

// With a request, a task looks for what `object` names. Without one, `lookUp` does it now.
template <class T, class LookUp>
TNodePtr Find(T object, Property property, NodeRequestRef request, NodeRequestOptions options,
              const LookUp& lookUp) {
  // The boot node carries the task, since the wanted node isn't known yet. It is asked for only
  // while the context is open, and otherwise nothing is found.
  const TNodePtr boot = TNode::IsContextOpen() ? TGlobalNodes::BootNode() : TNodePtr();
  if (!boot) return {};
  const T place = qk_cast<T>(object);
  if (request) {
    // Also for nothing, or the request would still hold what it found before.
    boot->RequestTask(kTaskFetchNode, property, place ? TPropertyValue(place) : TPropertyValue(),
                      request, options);
    // The caller gets null at once, and the node arrives through the request.
    return {};
  }
  TNodePtr node;
  // The status of the lookup is dropped, so a client sees null for a bad argument and for a
  // missing item alike.
  return place && lookUp(place, node) == kStatusOK ? node : TNodePtr();
}

// A handle without a node answers false to every question, so a false doesn't prove that the item
// exists.
bool Is(NodeRef handle, NodeAttributes question) {
  return Entry([&] {
    const TNode* const node = Weak(handle);
    return node && node->NodeIs(question);
  });
}

}  // namespace

// -- Handles

NodeRef NodeCopyNodeRef(NodeRef node) {
  // The copy is the same handle with one more reference, which needs a NodeDisposeNodeRef of its
  // own.
  QkRetain(node);
  return node;
}

void NodeDisposeNodeRef(NodeRef node) {
  Entry([&] { QkRelease(node); });
}

VKStatus NodeValidate(NodeRef node) {
  return Entry([&] { return TNode::Validate(Weak(node)); });
}

// -- Finding a node

NodeRef NodeCopyFromPathName(QkStringRef path, NodeRequestRef request, NodeRequestOptions options) {
  return Entry([&] {
    return Find(path, prPath, request, options, [&](QkStringRef place, TNodePtr& node) {
      // The extra flag is added only to a direct lookup. A request gets the client's options as
      // they came.
      return TNode::GetNodeFromPath(place, node, options | kLookupSyncsResult);
    });
  });
}

NodeRef NodeCopyFromURL(QkURLRef url, NodeRequestRef request, NodeRequestOptions options) {
  return Entry([&] {
    return Find(url, prNullProperty, request, options, [&](QkURLRef place, TNodePtr& node) {
      // A client that asks for no checking gets its options unchanged, as syncing the result would
      // defeat them.
      const bool trustsNodes = HasAny(options, kLookupWithoutChecking);
      return TNode::GetNodeFromURL(place, node,
                                   trustsNodes ? options : options | kLookupSyncsResult);
    });
  });
}

NodeRef NodeCopyFromBookmarkData(QkDataRef bookmark, NodeRequestRef request,
                                 NodeRequestOptions options) {
  return Entry([&] {
    return Find(bookmark, prNullProperty, request, options, [&](QkDataRef place, TNodePtr& node) {
      return TNode::GetNodeFromBookmarkData(place, node, options);
    });
  });
}

VKStatus NodeCopySpecialFolder(uint32_t selector, NodeRef* node, const void* reserved) {
  // These refusals come before the result is touched. From there on *node is null unless a node
  // was found.
  if (!node || reserved || selector == kSpecialNodeReserved) return kStatusNoValue;
  *node = nullptr;
  return Entry([&] {
    if (!TNode::IsContextOpen()) return kStatusNoItem;
    TNodePtr found;
    const VKStatus status = TNode::GetSpecialNodeForClient(selector, found);
    *node = found.CopyAsNodeRef();
    return status;
  });
}

VKStatus NodeFindFolder(NodeRef node, uint32_t type, uint8_t create, NodeRef* folder) {
  if (!folder) return kStatusNoValue;
  *folder = nullptr;
  return Entry([&] {
    const TNode* const onVolume = Valid(node);
    // A null node means the user's folders, but a handle that is given and not valid is an error.
    // Falling through would return a folder on the wrong volume.
    if (!TNode::IsContextOpen() || (node && !onVolume)) return kStatusNoItem;
    TNodePtr found;
    const VKStatus status = onVolume ? onVolume->FindFolder(type, create != 0, found)
                                     : TNode::FindUserFolder(type, create != 0, found);
    *folder = found.CopyAsNodeRef();
    return status;
  });
}

// -- What a node is

VKStatus NodeIs(NodeRef node, NodeAttributes* attributes) {
  if (!attributes) return kStatusNoValue;
  return Entry([&] {
    const TNode* const asked = Weak(node);
    // The attributes come in as the question and go out as the answer. Without a node they stay as
    // they were, so the status must be checked before they are read.
    if (asked) *attributes = asked->NodeIs(*attributes);
    return TNode::WeakValidate(asked);
  });
}

bool NodeIsVirtual(NodeRef node) {
  return Is(node, kNodeIsVirtual);
}
bool NodeIsVolume(NodeRef node) {
  return Is(node, kNodeIsVolume);
}
bool NodeIsVisible(NodeRef node) {
  return Is(node, kNodeIsVisible);
}
bool NodeIsAlias(NodeRef node) {
  return Is(node, kNodeIsAlias);
}
bool NodeIsSymLink(NodeRef node) {
  return Is(node, kNodeIsSymLink);
}
bool NodeIsApplication(NodeRef node) {
  return Is(node, kNodeIsApplication);
}
bool NodeIsClipping(NodeRef node) {
  return Is(node, kNodeIsClipping);
}
bool NodeIsLocation(NodeRef node) {
  return Is(node, kNodeIsLocation);
}
bool NodeIsFontFile(NodeRef node) {
  return Is(node, kNodeIsFontFile);
}
bool NodeHasCustomIcon(NodeRef node) {
  return Is(node, kNodeHasCustomIcon);
}
bool NodeUserIsOwner(NodeRef node) {
  return Is(node, kNodeIsOwnedByUser);
}
bool NodeIsFullyFormed(NodeRef node) {
  return Is(node, kNodeIsFullyFormed);
}
bool NodeIsComputer(NodeRef node) {
  return Is(node, kNodeIsComputer);
}
bool NodeIsQuery(NodeRef node) {
  return Is(node, kNodeIsQuery);
}
bool NodeIsSavedQuery(NodeRef node) {
  return Is(node, kNodeIsSavedQuery);
}
bool NodeIsQueryHit(NodeRef node) {
  return Is(node, kNodeIsQueryHit);
}
bool NodeIsQueryHitsContainer(NodeRef node) {
  return Is(node, kNodeIsQueryHitsContainer);
}

// Only a file manager treats a volume as a package.
bool NodeIsPackage(NodeRef node) {
  // For a volume with the package attribute, the answer is false unless gHandleFolderManager is
  // set. The volume question is asked only when it matters.
  return Is(node, kNodeIsPackage) && (TContext::gHandleFolderManager || !NodeIsVolume(node));
}

bool NodeIsContainer(NodeRef node) {
  return Entry([&] {
    const TNode* const asked = Weak(node);
    if (!asked) return false;
    // An alias is judged by what it leads to, or by being a share point, and not by the alias file
    // itself.
    return asked->IsAlias() ? asked->AliasIsContainer() || asked->IsSharePoint()
                            : asked->IsContainer();
  });
}

bool NodeIsOnSSD(NodeRef node) {
  return Entry([&] {
    const TNode* const asked = Weak(node);
    // A node may have no volume info, which counts as not being on an SSD.
    const TNode::Volume volume = asked ? asked->GetVolumeInfo() : nullptr;
    return volume && volume->IsSSD();
  });
}

bool NodeIsOnReadOnlySystemVolume(NodeRef node) {
  return Entry([&] {
    const TNode* const asked = Valid(node);
    // On a system that isn't booted from a read-only system volume, the answer is false whatever
    // the item, and its record isn't asked.
    return asked && TQkURLInfo::BootedROSP() && asked->GetFSInfo()->IsOnSystemVolume();
  });
}

bool NodesOnSameVolume(NodeRef a, NodeRef b) {
  // Tested before the handles are compared, or two nulls would count as being on the same volume.
  if (!a || !b) return false;
  // Equal handles are answered without looking at the node, so this is true even for one that is
  // no longer valid. Two different handles must both be valid.
  return a == b || Entry([&] {
           const TNode* const first = Valid(a);
           const TNode* const second = Valid(b);
           return first && second && TNode::NodesOnSameVolume(first, second);
         });
}

// -- A pointer of the client's

void _NodeSetCustomNode(NodeRef node, void* data) {
  Entry([&] {
    if (TNode* const owner = Weak(node)) owner->SetCustomNode(data);
  });
}

void* _NodeGetCustomNode(NodeRef node) {
  return Entry([&]() -> void* {
    const TNode* const owner = Weak(node);
    // Null means either that there is no node or that no pointer was set.
    return owner ? owner->GetCustomNode() : nullptr;
  });
}
