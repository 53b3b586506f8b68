// The nodes that stand for others.
#include "tamsket/objects/CustomNodes.h"

#include <algorithm>
#include <iterator>
#include <utility>

#include "events/NodeEvent.h"
#include "foundation/Cast.h"
#include "nodes/objects/ObjectNodes.h"
#include "tamsket/objects/NodeIterator.h"
#include "tamsket/objects/NodeObserver.h"

// -- _WvProxyNode

namespace {

// The node's answer; null, 0 or false without a node.
template <class Answer, class... Arguments>
Answer Ask(const TRef<WvNode*>& node, Answer (WvNode::*question)(Arguments...) const,
           Arguments... arguments) {
  // The call goes through a member pointer, so a virtual method is answered by the override of the
  // node's own class, and a proxy for another proxy passes the question down the chain. The
  // argument types are deduced from the method as well as from the call, and the two have to agree
  // exactly.
  return node ? (*node.*question)(arguments...) : Answer();
}

}  // namespace

_WvProxyNode::_WvProxyNode(TRef<WvNode*> proxyNode)
    : WvCustomNode("_WvProxyNode"), _proxyNode(std::move(proxyNode)) {}

// Gives the node as it was handed in. The source of a proxy for a proxy is the inner proxy, not
// the node at the end of the chain.
TRef<WvNode*> _WvProxyNode::source() const {
  return _proxyNode;
}

std::string _WvProxyNode::debugDescription() const {
  return description() + ", proxy for " + (_proxyNode ? _proxyNode->debugDescription() : "(null)");
}

// The proxy has no children of its own. The static method asks the override of the node behind it,
// so a proxy for a compound node goes through the children of all parts. Without a node the result
// is a null iterator, not an empty one.
TRef<WvNodeIterator*> _WvProxyNode::iteratorIncludingInvisibleItems(bool includeInvisible,
                                                                    bool synchronous) const {
  return WvNodeIterator::iteratorForWvNode(_proxyNode.get(), includeInvisible, synchronous);
}

// This method is not const and so does not fit Ask, which takes const methods; the check for a
// missing node is therefore made here.
void _WvProxyNode::inlineProgressCancel() {
  if (_proxyNode) _proxyNode->inlineProgressCancel();
}

TRef<QkStringRef> _WvProxyNode::itemIdentifier() const {
  return Ask(_proxyNode, &WvNode::itemIdentifier);
}
TRef<QkURLRef> _WvProxyNode::fileURL() const {
  return Ask(_proxyNode, &WvNode::fileURL);
}
TRef<QkStringRef> _WvProxyNode::displayName() const {
  return Ask(_proxyNode, &WvNode::displayName);
}
TRef<QkStringRef> _WvProxyNode::fileName() const {
  return Ask(_proxyNode, &WvNode::fileName);
}
TRef<ZvObject*> _WvProxyNode::contentType() const {
  return Ask(_proxyNode, &WvNode::contentType);
}
TRef<QkStringRef> _WvProxyNode::typeIdentifier() const {
  return Ask(_proxyNode, &WvNode::typeIdentifier);
}
bool _WvProxyNode::isFolder() const {
  return Ask(_proxyNode, &WvNode::isFolder);
}
bool _WvProxyNode::isPackage() const {
  return Ask(_proxyNode, &WvNode::isPackage);
}
bool _WvProxyNode::isTrashed() const {
  return Ask(_proxyNode, &WvNode::isTrashed);
}
bool _WvProxyNode::requiresForcedSyncing() const {
  return Ask(_proxyNode, &WvNode::requiresForcedSyncing);
}
// The mask reaches the node unchanged. Without a node the result is 0, as if none of the
// attributes asked for were set.
uint64_t _WvProxyNode::nodeIs(uint64_t attributes) const {
  return Ask(_proxyNode, &WvNode::nodeIs, attributes);
}
uint32_t _WvProxyNode::volumeIs(uint32_t attributes) const {
  return Ask(_proxyNode, &WvNode::volumeIs, attributes);
}
uint32_t _WvProxyNode::nodePermissions(uint32_t permissions) const {
  return Ask(_proxyNode, &WvNode::nodePermissions, permissions);
}
TRef<QkDateRef> _WvProxyNode::creationDate() const {
  return Ask(_proxyNode, &WvNode::creationDate);
}
TRef<QkDateRef> _WvProxyNode::contentModificationDate() const {
  return Ask(_proxyNode, &WvNode::contentModificationDate);
}
TRef<QkDateRef> _WvProxyNode::lastUsedDate() const {
  return Ask(_proxyNode, &WvNode::lastUsedDate);
}
// The proxy keeps no answer, so each call asks the node again, and the flag for waiting is handed
// on as it came.
TRef<QkDateRef> _WvProxyNode::fetchLastUsedDate(bool synchronous) const {
  return Ask(_proxyNode, &WvNode::fetchLastUsedDate, synchronous);
}
TRef<QkNumberRef> _WvProxyNode::documentSize() const {
  return Ask(_proxyNode, &WvNode::documentSize);
}
TRef<QkNumberRef> _WvProxyNode::childItemCount() const {
  return Ask(_proxyNode, &WvNode::childItemCount);
}
TRef<QkArrayRef> _WvProxyNode::tags() const {
  return Ask(_proxyNode, &WvNode::tags);
}
TRef<QkArrayRef> _WvProxyNode::fetchTags(bool synchronous) const {
  return Ask(_proxyNode, &WvNode::fetchTags, synchronous);
}
TRef<ZvObject*> _WvProxyNode::ybItem() const {
  return Ask(_proxyNode, &WvNode::ybItem);
}
TRef<ZvObject*> _WvProxyNode::ybDomain() const {
  return Ask(_proxyNode, &WvNode::ybDomain);
}
TRef<QkErrorRef> _WvProxyNode::enumeratorError() const {
  return Ask(_proxyNode, &WvNode::enumeratorError);
}
TRef<QkArrayRef> _WvProxyNode::itemDecorations() const {
  return Ask(_proxyNode, &WvNode::itemDecorations);
}
TRef<ZvObject*> _WvProxyNode::ownerNameComponents() const {
  return Ask(_proxyNode, &WvNode::ownerNameComponents);
}
bool _WvProxyNode::isShared() const {
  return Ask(_proxyNode, &WvNode::isShared);
}
bool _WvProxyNode::isSharedByCurrentUser() const {
  return Ask(_proxyNode, &WvNode::isSharedByCurrentUser);
}
bool _WvProxyNode::isTopLevelSharedItem() const {
  return Ask(_proxyNode, &WvNode::isTopLevelSharedItem);
}
// The code is not looked at here; the node decides which properties it has. A null result can also
// mean that there is no node, so it has to be checked before use.
TRef<QkNumberRef> _WvProxyNode::propertyAsNumber(VKProperty code) const {
  return Ask(_proxyNode, &WvNode::propertyAsNumber, code);
}
TRef<QkDateRef> _WvProxyNode::propertyAsDate(VKProperty code) const {
  return Ask(_proxyNode, &WvNode::propertyAsDate, code);
}
TRef<QkStringRef> _WvProxyNode::propertyAsString(VKProperty code) const {
  return Ask(_proxyNode, &WvNode::propertyAsString, code);
}
TRef<QkArrayRef> _WvProxyNode::propertyAsArray(VKProperty code) const {
  return Ask(_proxyNode, &WvNode::propertyAsArray, code);
}
TRef<QkDictionaryRef> _WvProxyNode::propertyAsDictionary(VKProperty code) const {
  return Ask(_proxyNode, &WvNode::propertyAsDictionary, code);
}
TRef<ZvObject*> _WvProxyNode::propertyAsZvObject(VKProperty code) const {
  return Ask(_proxyNode, &WvNode::propertyAsZvObject, code);
}
// False stands both for a property that is false and for a missing node; source() tells the two
// apart.
bool _WvProxyNode::propertyAsBool(VKProperty code) const {
  return Ask(_proxyNode, &WvNode::propertyAsBool, code);
}

// -- WvCompoundNode

namespace {

// No event tells that a file is listed, nor a folder that is gone or was listed earlier.
bool IsStillToBeListed(const TRef<WvNode*>& part) {
  // The state is read anew at each call, so a folder drops out once it is populated or removed,
  // even if no event about it was handled. The part must not be null.
  const TNode* const node = part->asTNode();
  return node->IsContainer() && !node->IsPopulated() && !node->IsRemoved();
}

}  // namespace

// Nulls are taken out before anything else reads the list, so the other methods can use each part
// unchecked, and indexes count only the parts that are left.
WvCompoundNode::WvCompoundNode(List nodes)
    : WvCustomNode("WvCompoundNode"), _nodes(WithoutNulls(std::move(nodes))) {
  // Of a null, a file, a populated folder and an unpopulated one, _nodes keeps the last three and
  // _nodesToComplete only the last.
  std::ranges::copy_if(_nodes, std::back_inserter(_nodesToComplete), IsStillToBeListed);
}

// The second part gives the URL. For the parts null, a and b the list is {a, b} and the URL is
// that of b; with a alone it is null.
TRef<QkURLRef> WvCompoundNode::fileURL() const {
  return _nodes.size() > 1 ? _nodes[1]->fsInfo()->QkURL() : nullptr;
}

// Null even where a part has an item of its own.
TRef<ZvObject*> WvCompoundNode::ybItem() const {
  return nullptr;
}

// Each call makes a new iterator with a place of its own. The request to wait is not passed on to
// the parts.
TRef<WvNodeIterator*> WvCompoundNode::iteratorIncludingInvisibleItems(bool includeInvisible,
                                                                      bool /*synchronous*/) const {
  return TAutoRef(new WvCompoundNodeIterator(_nodes, includeInvisible));
}

// The parts are synchronized in their order, and all add to the same list of events. A part that
// is not a WvVKNode is passed over.
void WvCompoundNode::synchronizeChildren(uint32_t options, TNodeEventPtrs& events) {
  for (const TRef<WvNode*>& part : _nodes) {
    if (const TRef<WvVKNode*> node = obix_cast<WvVKNode>(part))
      node->synchronizeChildren(options, events);
  }
}

// All parts are observed, also files and folders that are already listed, so dispatchEvent gets
// events about parts that it does not wait for.
WvNode::List WvCompoundNode::nodesToObserve() const {
  return _nodes;
}

// Turns the events of several parts into those of one node. The start and the end of listing are
// reported with the compound node itself as the folder, while events about children go on to the
// base class.
void WvCompoundNode::dispatchEvent(NodeEventRef event, WvNodeObserverProtocol& observer) {
  switch (event->_event.fEventKind) {
    // A property that changed belongs to the part and not to the compound node, so the client
    // hears nothing.
    case kEventPropertyChanged:
      return;
    case kEventSyncStarted:
      // The flag is set by the first part that starts and is not reset here, so with two parts
      // starting one after the other the client hears of one start.
      if (!std::exchange(_openSyncStartedSent, true)) observer.nodeOpenSyncStarted(this);
      return;
    case kEventDeleted:
      if (_nodesToComplete.empty()) return;  // it was not waited for
      [[fallthrough]];
    case kEventSyncCompleted:
      // Besides the part that the event names, this drops those that were listed or removed
      // without an event arriving here. Otherwise the compound node could wait for them without
      // end.
      std::erase_if(_nodesToComplete, [&](const TRef<WvNode*>& part) {
        return event->_event.GetNode() == part->asTNode() || !IsStillToBeListed(part);
      });
      // Reported when the last awaited part is out. A later completion finds the list empty and is
      // reported again, while a later deletion has returned above.
      if (_nodesToComplete.empty()) observer.nodeOpenSyncCompleted(this);
      return;
    default:
      return WvCustomNode::dispatchEvent(event, observer);
  }
}
