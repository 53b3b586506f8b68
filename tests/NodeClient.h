// A client of the graph, with an event queue and a notifier of its own.
//
//   NodeClient client;
//   client.Observe(folder);  // await kEventSyncCompleted: the first listing announces no child
//   Write("a");
//   ASSERT_TRUE(client.WaitFor(kEventChildAdded, "a"));
//
// Its wake-ups run on the test's thread, and only inside WaitFor, WaitUntil and RunWakeUps.
#pragma once

#include <algorithm>
#include <functional>
#include <ostream>
#include <string>
#include <utility>
#include <vector>

#include "events/EventQueue.h"
#include "nodes/Node.h"
#include "platform/threads/RunLoop.h"

// What tests compare of an event.
struct SeenEvent {
  NodeEventKind kind;
  TNodePtr node;
  Property property = prNullProperty;

  friend bool operator==(const SeenEvent&, const SeenEvent&) = default;
  friend std::ostream& operator<<(std::ostream& out, const SeenEvent& event) {
    out << "event " << event.kind << " of " << (event.node ? event.node->Name().c_str() : "none");
    for (int shift = 24; event.property && shift >= 0; shift -= 8) {
      out << (shift == 24 ? " " : "") << static_cast<char>(event.property >> shift);
    }
    return out;
  }
};
using SeenEvents = std::vector<SeenEvent>;

class NodeClient {
 public:
  NodeClient() = default;
  NodeClient(const NodeClient&) = delete;
  ~NodeClient() {
    while (!fObserved.empty()) {
      const auto [node, options] = fObserved.back();
      StopObserving(node, options);
    }
    TBlockingEventQueue::RemoveClientQueue(fQueue);
  }

  void Observe(const TNodePtr& node, NodeNotificationOptions options = kNotifyChildren) {
    fObserved.emplace_back(node, options);
    node->RegisterChangeNotification(fNotifier.get(), options);
  }
  void StopObserving(const TNodePtr& node, NodeNotificationOptions options = kNotifyChildren) {
    const auto found = std::ranges::find(fObserved, std::pair(node, options));
    if (found != fObserved.end()) fObserved.erase(found);
    node->UnregisterChangeNotification(fNotifier.get(), node, options);
  }

  // -- Waiting. These see only what a wake-up has brought since the last Take, as a client would.

  // The first such event, which is not found a second time; empty when none comes.
  TNodeEventPtr WaitFor(const std::function<bool(const TNodeEvent&)>& matches) {
    TNodeEventPtr match;
    WaitUntil([&] {
      const auto found = std::ranges::find_if(fEvents, [&](auto& each) { return matches(*each); });
      if (found == fEvents.end()) return false;
      match = *found;
      fEvents.erase(found);
      return true;
    });
    return match;
  }
  TNodeEventPtr WaitFor(NodeEventKind kind) {
    return WaitFor([&](const TNodeEvent& event) { return event.fEventKind == kind; });
  }
  TNodeEventPtr WaitFor(NodeEventKind kind, const std::string& name) {
    return WaitFor([&](const TNodeEvent& event) {
      return event.fEventKind == kind && event.GetNode()->Name() == TString(name);
    });
  }
  TNodeEventPtr WaitFor(NodeEventKind kind, const TNodePtr& node,
                        Property property = prNullProperty) {
    return WaitFor([&](const TNodeEvent& event) {
      return event.fEventKind == kind && event.GetNode() == node && event.fProperty == property;
    });
  }
  bool WaitUntil(const std::function<bool()>& condition) { return fLoop->runUntil(condition); }

  // -- Without waiting

  // All that was sent since the last call and not waited for, whether a wake-up told of it or not.
  std::vector<TNodeEventPtr> TakeWhole() {
    Drain();
    return std::exchange(fEvents, {});
  }
  SeenEvents Take() {
    SeenEvents seen;
    for (const TNodeEventPtr& event : TakeWhole()) {
      seen.push_back({event->fEventKind, event->GetNode(), event->fProperty});
    }
    return seen;
  }

  // Runs the wake-ups that are due, and tells how many the client has had in all.
  int RunWakeUps() {
    fLoop->runDue();
    return fWakeUps;
  }

  TClientChangeNotifier* Notifier() const { return fNotifier.get(); }
  OpaqueEventQueue Queue() const { return fQueue; }

 private:
  void Drain() {
    const std::shared_ptr queue = TBlockingEventQueue::EventQueueFromID(fQueue);
    if (!queue) return;
    while (TNodeEventPtr event = queue->TakeNextEvent()) fEvents.push_back(std::move(event));
  }
  void Wake() {
    ++fWakeUps;
    Drain();
  }

  const TRef<RunLoop*> fLoop = RunLoop::make("client");
  const OpaqueEventQueue fQueue = TBlockingEventQueue::CreateEventQueue();
  const TRef<TClientChangeNotifier*> fNotifier = TClientChangeNotifier::Make(
      {}, fQueue, [this](OpaqueEventQueue) { Wake(); }, fLoop.get());
  std::vector<std::pair<TNodePtr, NodeNotificationOptions>> fObserved;
  std::vector<TNodeEventPtr> fEvents;
  int fWakeUps = 0;
};
