// Events that are collected while the graph changes, and sent together afterwards. Each
// registration that they reach is tickled once, so its client finds all of them in one go.
//
// One thread at a time may use a batch. Adding takes no lock and may be done under any.
#pragma once

#include <utility>
#include <vector>

#include "foundation/Property.h"
#include "nodes/NodePtr.h"
#include "tamsket/Events.h"

class TNodeEventPtrs {
 public:
  // Removing a big tree adds millions of these, most of which nobody wants. So the event object is
  // made only for a registration.
  struct Entry {
    TNodePtr to;  // whose registrations get it: the folder, in an event about a child
    TNodePtr node;
    NodeEventKind kind;
    Property property;
  };

  void AddEvent(TNodePtr to, NodeEventKind kind, TNodePtr node,
                Property property = prNullProperty) {
    fEntries.push_back({std::move(to), std::move(node), kind, property});
  }
  void AddEvents(const TNodeEventPtrs& other) {
    fEntries.insert(fEntries.end(), other.fEntries.begin(), other.fEntries.end());
  }
  // One event for each code, in the order of the set, which ascends.
  template <class PropertySet>
  void AddPropertyChanges(const TNodePtr& node, const PropertySet& properties) {
    for (const Property code : properties) AddEvent(node, kEventPropertyChanged, node, code);
  }

  size_t Count() const { return fEntries.size(); }
  const std::vector<Entry>& Entries() const { return fEntries; }

  // Sends the events in the order of their adding, and empties the batch. Call it under no lock.
  void SendNotifications();

 private:
  std::vector<Entry> fEntries;
};
