/*
 * Connects a client's observer with the events of a node. Starting registers one notifier with
 * each node that the observed node names, and remembers those nodes; stopping unregisters from the
 * remembered ones. Events go through one queue shared by all observers, whose handler passes each
 * to the notifier it was meant for. From there the node's dispatchEvent turns it into calls to the
 * client.
 */
#include "tamsket/objects/NodeObserver.h"

#include <algorithm>

#include "events/EventQueue.h"
#include "foundation/Cast.h"
#include "foundation/Log.h"
#include "fsaccess/items/URLInfo.h"
#include "nodes/objects/ObjectNodes.h"
#include "platform/objects/Format.h"

namespace {

void HandleEvents(OpaqueEventQueue handle) {
  const std::shared_ptr queue = TBlockingEventQueue::EventQueueFromID(handle);
  // Empties the queue in one go, until it hands out a null event. As the queue is shared, each
  // event has to name its own notifier.
  while (const TNodeEventPtr event = queue->TakeNextEvent())
    event->fNotifier->ClientNotifier()->DispatchEvent(event.AsEventRef());
}

OpaqueEventQueue QueueOfAllObservers() {
  // Made at the first use, and once even if several threads come here together.
  static const OpaqueEventQueue queue = TBlockingEventQueue::CreateEventQueue(HandleEvents);
  return queue;
}

class Observer final : public WvNodeObserver {
 public:
  Observer(WvNode* node, const std::shared_ptr<WvNodeObserverProtocol>& client)
      : fNode(node),
        fNotifier(TClientChangeNotifier::Make(
            {}, QueueOfAllObservers(), nullptr, DispatchQueue::main(),
            [node = obix_cast<WvVKNode>(fNode), client](NodeEventRef event) {
              if (node && client) node->dispatchEvent(event, *client);
            })) {}

  void startObserving(NodeNotificationOptions options) override;
  void stopObserving(NodeNotificationOptions options) override;

  std::string description() const override {
    return FormatText("<WvNodeObserver: %p>", {static_cast<const void*>(this)});
  }
  std::string debugDescription() const override { return description() + " " + NodeDescription(); }

 private:
  // What one start has registered, less what was stopped since. What a node observes may be another
  // node by then.
  struct Start {
    // Not empty for an entry in fStarts: a start without options returns early, and a stop erases
    // entries that have none left.
    NodeNotificationOptions options;
    WvNode::List nodes;
    TRef<WvNodeObserver*> ofParent;  // may be null
  };
  // The cloud status of a file is kept current by its folder.
  static constexpr NodeNotificationOptions kOfParent = kNotifyChildren | kNotifyCloudStatus;

  std::string NodeDescription() const { return fNode ? fNode->debugDescription() : "(null)"; }
  void Log(const char* format, NodeNotificationOptions options) const;

  const TRef<WvNode*> fNode;
  const TRef<TClientChangeNotifier*> fNotifier;

  UnfairLock fLock;
  std::vector<Start> fStarts;  // guarded by fLock
};

void Observer::Log(const char* format, NodeNotificationOptions options) const {
  // Checked first, so that the descriptions are built only when they are logged.
  if (!LogWithVantlogEnabled()) return;
  LogMessage(TLogCategory::General, QkLogLevel::Default, format, description(), NodeDescription(),
             static_cast<uint32_t>(options));
}

void Observer::startObserving(NodeNotificationOptions options) {
  Log("[%{public}s] startObserving %{public}s (0x%x)", options);
  const WvVKNode* const node = obix_cast<WvVKNode>(fNode.get());
  if (!node || options == NodeNotificationOptions()) return;

  // The nodes are asked for once and kept, because a later call could name others and the stop
  // would then miss the registrations made here.
  Start start = {options, WithoutNulls(node->nodesToObserve()), nullptr};
  for (const TRef<WvNode*>& each : start.nodes)
    each->asTNode()->RegisterChangeNotification(fNotifier.get(), options);
  // Only a file needs its parent for this. The observer of the parent is given the cloud status
  // option as well, but does not climb further, since the parent is a folder.
  const TRef<WvNode*> parent =
      HasAny(options, kNotifyCloudStatus) && !node->isFolder() ? node->fileParent() : nullptr;
  if (parent) {
    // The client of the inner observer ignores what it is told; only the registration with the
    // parent is wanted.
    start.ofParent = observerForWvNode(parent.get(), std::make_shared<_WvNullObserver>());
    start.ofParent->startObserving(kOfParent);
  }

  const std::lock_guard guard(fLock);
  fStarts.push_back(std::move(start));
}

// Each option ends in the earliest start that still has it. After two starts with the same option,
// one stop leaves the second in force; after a start with A and B, stopping A leaves an entry with
// B.
void Observer::stopObserving(NodeNotificationOptions options) {
  Log("[%{public}s] stopObserving %{public}s (0x%x)", options);
  std::vector<Start> stopped;
  {
    const std::lock_guard guard(fLock);
    for (Start& start : fStarts) {
      const NodeNotificationOptions taken = start.options & options;
      if (taken == NodeNotificationOptions()) continue;
      // The nodes are copied, since the entry may live on with its other options. The parent's
      // observer is moved out instead, so it is stopped once.
      stopped.push_back({taken, start.nodes, nullptr});
      if (HasAny(taken, kNotifyCloudStatus)) std::swap(stopped.back().ofParent, start.ofParent);
      start.options &= ~taken;
      // What was taken is struck from the request, so later starts keep their own registrations.
      options &= ~taken;
    }
    std::erase_if(fStarts,
                  [](const Start& start) { return start.options == NodeNotificationOptions(); });
  }
  // Done after the lock is released, so neither the nodes nor the parent's observer are called
  // while it is held.
  for (const Start& each : stopped) {
    for (const TRef<WvNode*>& node : each.nodes) {
      TNode* const observed = node->asTNode();
      observed->UnregisterChangeNotification(fNotifier.get(), observed, each.options);
    }
    if (each.ofParent) each.ofParent->stopObserving(kOfParent);
  }
}

}  // namespace

WvNodeObserver::~WvNodeObserver() = default;

TRef<WvNodeObserver*> WvNodeObserver::observerForWvNode(
    WvNode* node, std::shared_ptr<WvNodeObserverProtocol> observer) {
  return TAutoRef(new Observer(node, observer));
}

TRef<QkStringRef> WvNodeObserver::propertyName(VKProperty property) {
  return TQkURLInfo::PropertyToString(Property{property}).Held();
}
