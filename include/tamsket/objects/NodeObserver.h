// Hearing of changes to nodes, for clients in C++20.
//
//   const auto observer = WvNodeObserver::observerForWvNode(folder, std::make_shared<Listener>());
//   observer->startObserving(kNotifyChildren);
//
// The calls arrive on the main loop (Loop.h), one at a time and in the order of their events.
#pragma once

#include <memory>
#include <string>
#include <vector>

#include "tamsket/Events.h"
#include "tamsket/PropertyCodes.h"
#include "tamsket/objects/Object.h"

class WvNode;

// What a client's observer implements. The nodes are borrowed for the call.
class VK_EXPORT WvNodeObserverProtocol {
 public:
  virtual ~WvNodeObserverProtocol();

  virtual void childNodesAdded(const std::vector<TRef<WvNode*>>& children) = 0;
  virtual void childNodesDeleted(const std::vector<TRef<WvNode*>>& children) = 0;
  virtual void nodeDeleted(WvNode* node) = 0;
  virtual void childNodePropertyChanged(WvNode* child, VKProperty property) = 0;
  virtual void nodePropertyChanged(WvNode* node, VKProperty property) = 0;

  // The first listing of a folder has begun, and has ended. They do nothing unless overridden.
  virtual void nodeOpenSyncStarted(WvNode* folder);
  virtual void nodeOpenSyncCompleted(WvNode* folder);
};

// Ignores every call, for whom it is enough that a node is kept current.
class _WvNullObserver : public WvNodeObserverProtocol {
 public:
  void childNodesAdded(const std::vector<TRef<WvNode*>>&) override {}
  void childNodesDeleted(const std::vector<TRef<WvNode*>>&) override {}
  void nodeDeleted(WvNode*) override {}
  void childNodePropertyChanged(WvNode*, VKProperty) override {}
  void nodePropertyChanged(WvNode*, VKProperty) override {}
};

// Has a client's observer hear of one node. Any thread may call.
class VK_EXPORT WvNodeObserver : public ZvObject {
 public:
  // It observes nothing yet. A node that is no WvVKNode, such as a replica, is never observed.
  static TRef<WvNodeObserver*> observerForWvNode(WvNode* node,
                                                 std::shared_ptr<WvNodeObserverProtocol> observer);

  // The name of a property code, for diagnostics.
  static TRef<QkStringRef> propertyName(VKProperty property);

  // Options are counted: what was started twice has to be stopped twice. Stop all before the last
  // reference goes, or the client's observer stays, and is still called.
  virtual void startObserving(NodeNotificationOptions options) = 0;
  virtual void stopObserving(NodeNotificationOptions options) = 0;

  virtual std::string debugDescription() const = 0;

 protected:
  WvNodeObserver() = default;
  ~WvNodeObserver() override;
};
