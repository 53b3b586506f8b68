// Nodes that a client makes, for C++20. They stand outside the graph: none has a parent or a
// volume.
#pragma once

#include <string>

#include "tamsket/objects/Node.h"

// A folder that no file stands behind. A client derives from it and overrides what its node is to
// answer. To the functions of the C headers it stays an empty folder with the name of its class.
class VK_EXPORT WvCustomNode : public WvVKNode {
 public:
  // The name of the client's class is also the node's name.
  explicit WvCustomNode(std::string className = "WvCustomNode");

  std::string className() const override;

 private:
  const std::string _className;
};

// Stands for another node, and answers what is asked of that one's file. Its handle, its place and
// whether it is visible are its own, and its observers hear nothing. Without a node it answers
// null, 0 or false.
class VK_EXPORT _WvProxyNode : public WvCustomNode {
 public:
  explicit _WvProxyNode(TRef<WvNode*> proxyNode);

  const TRef<WvNode*>& proxyNode() const { return _proxyNode; }
  TRef<WvNode*> source() const override;
  std::string debugDescription() const override;

  TRef<QkStringRef> itemIdentifier() const override;
  TRef<QkURLRef> fileURL() const override;
  TRef<QkStringRef> displayName() const override;
  TRef<QkStringRef> fileName() const override;
  TRef<ZvObject*> contentType() const override;
  TRef<QkStringRef> typeIdentifier() const override;
  bool isFolder() const override;
  bool isPackage() const override;
  bool isTrashed() const override;
  bool requiresForcedSyncing() const override;
  uint64_t nodeIs(uint64_t attributes) const override;
  uint32_t volumeIs(uint32_t attributes) const override;
  uint32_t nodePermissions(uint32_t permissions) const override;

  TRef<QkDateRef> creationDate() const override;
  TRef<QkDateRef> contentModificationDate() const override;
  TRef<QkDateRef> lastUsedDate() const override;
  TRef<QkDateRef> fetchLastUsedDate(bool synchronous) const override;
  TRef<QkNumberRef> documentSize() const override;
  TRef<QkNumberRef> childItemCount() const override;
  TRef<QkArrayRef> tags() const override;
  TRef<QkArrayRef> fetchTags(bool synchronous) const override;

  TRef<ZvObject*> ybItem() const override;
  TRef<ZvObject*> ybDomain() const override;
  TRef<QkErrorRef> enumeratorError() const override;
  TRef<QkArrayRef> itemDecorations() const override;
  TRef<ZvObject*> ownerNameComponents() const override;
  bool isShared() const override;
  bool isSharedByCurrentUser() const override;
  bool isTopLevelSharedItem() const override;
  void inlineProgressCancel() override;

  TRef<QkNumberRef> propertyAsNumber(VKProperty code) const override;
  TRef<QkDateRef> propertyAsDate(VKProperty code) const override;
  TRef<QkStringRef> propertyAsString(VKProperty code) const override;
  TRef<QkArrayRef> propertyAsArray(VKProperty code) const override;
  TRef<QkDictionaryRef> propertyAsDictionary(VKProperty code) const override;
  TRef<ZvObject*> propertyAsZvObject(VKProperty code) const override;
  bool propertyAsBool(VKProperty code) const override;

  TRef<WvNodeIterator*> iteratorIncludingInvisibleItems(bool includeInvisible,
                                                        bool synchronous) const override;

 private:
  const TRef<WvNode*> _proxyNode;
};

// Shows the children of several nodes as its own. Its observers hear of the children only, and that
// the listing has begun and that all the folders are listed. The latter may come more than once.
class VK_EXPORT WvCompoundNode : public WvCustomNode {
 public:
  explicit WvCompoundNode(List nodes);

  TRef<QkURLRef> fileURL() const override;  // of the second node; null when there is none
  TRef<ZvObject*> ybItem() const override;  // null

  // Each folder that was never listed is listed now.
  TRef<WvNodeIterator*> iteratorIncludingInvisibleItems(bool includeInvisible,
                                                        bool synchronous) const override;
  void synchronizeChildren(uint32_t options, TNodeEventPtrs& events) override;
  List nodesToObserve() const override;
  void dispatchEvent(NodeEventRef event, WvNodeObserverProtocol& observer) override;

 private:
  const List _nodes;

  // These change while events are dispatched, on the main loop.
  List _nodesToComplete;
  bool _openSyncStartedSent = false;
};
