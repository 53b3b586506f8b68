// The object classes of the cloud drive's libraries.
#pragma once

#include "platform/objects/UnfairLock.h"
#include "tamsket/objects/Node.h"

// The library of an application. It shows the children, dates, sizes and tags of its documents
// folder as its own.
class WvNode_OstrelAppLibrary final : public WvVKNode {
 public:
  // Looked for until it is found, and then kept.
  TRef<WvVKNode*> documentsFolder() const;
  void setDocumentsFolder(TRef<WvVKNode*> folder);

  std::string className() const override { return "WvNode_OstrelAppLibrary"; }
  TRef<QkDateRef> propertyAsDate(VKProperty code) const override;
  TRef<QkNumberRef> propertyAsNumber(VKProperty code) const override;
  TRef<QkArrayRef> fetchTags(bool synchronous) const override;
  TRef<QkDateRef> fetchLastUsedDate(bool synchronous) const override;
  TRef<WvNodeIterator*> iteratorIncludingInvisibleItems(bool includeInvisible,
                                                        bool synchronous) const override;
  List nodesToObserve() const override;
  void dispatchEvent(NodeEventRef event, WvNodeObserverProtocol& observer) override;

 private:
  friend class TNode;
  using WvVKNode::WvVKNode;

  mutable UnfairLock fLock;
  mutable TRef<WvVKNode*> _documentsFolder;  // guarded by fLock
};

class WvNode_AllCloudLibraries final : public WvVKNode {
 public:
  std::string className() const override { return "WvNode_AllCloudLibraries"; }

 private:
  friend class TNode;
  using WvVKNode::WvVKNode;
};
