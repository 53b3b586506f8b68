// For tests: a client's observer that notes its calls, as "renamed a.txt". It has only one of the
// two optional methods.
#pragma once

#include <string>
#include <vector>

#include "events/NodeEvent.h"
#include "nodes/Node.h"
#include "nodes/objects/ObjectNodes.h"
#include "tamsket/objects/NodeObserver.h"

struct NotingObserver : WvNodeObserverProtocol {
  void childNodesAdded(const WvNode::List& children) override { Note("added", children); }
  void childNodesDeleted(const WvNode::List& children) override { Note("gone", children); }
  void nodeDeleted(WvNode* node) override { Note("deleted", {node}); }
  void childNodePropertyChanged(WvNode* child, VKProperty property) override {
    Note(property == prName ? "child renamed" : "other", {child});
  }
  void nodePropertyChanged(WvNode* node, VKProperty property) override {
    Note(property == prName ? "renamed" : "other", {node});
  }
  void nodeOpenSyncCompleted(WvNode* folder) override { Note("listed", {folder}); }

  void Note(const std::string& call, const WvNode::List& nodes) {
    for (const auto& node : nodes) calls.push_back(call + " " + node->asTNode()->Name().Str());
  }
  bool HasHeard(const std::string& call) const { return std::ranges::count(calls, call) > 0; }

  std::vector<std::string> calls;
};

// As when `observed` is told that something happened to the item.
inline void Tell(const TRef<WvVKNode*>& observed, NodeEventKind kind, const TNodePtr& item,
                 WvNodeObserverProtocol& observer) {
  const auto event = TNodeEventPtr::CreateNodeEvent(kind, item, prName);
  observed->dispatchEvent(event.AsEventRef(), observer);
}
