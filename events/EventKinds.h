// Which way each kind of event travels. The kinds have their names in tamsket/Events.h.
#pragma once

#include <optional>

#include "tamsket/Events.h"

// Whether only registrations with kNotifyChildren get it.
constexpr bool NeedsChildRegistration(NodeEventKind kind) {
  switch (kind) {
    case kEventChildAdded:
    case kEventChildDeleted:
    case kEventChildPropertyChanged:
    case kEventSyncCompleted:
    case kEventSyncStarted:
    case kEventListUpdated:
    case kEventIconPositionsWritten:
      return true;
    default:
      return false;
  }
}

// Whether each replica of the event's node gets a copy.
constexpr bool GoesToReplicas(NodeEventKind kind) {
  return kind == kEventChildDeleted || kind == kEventChildPropertyChanged;
}

// What the event is for the node's parent. Those kinds go no further, so an event climbs one level.
constexpr std::optional<NodeEventKind> KindAtParent(NodeEventKind kind) {
  if (kind == kEventDeleted) return kEventChildDeleted;
  if (kind == kEventPropertyChanged) return kEventChildPropertyChanged;
  return std::nullopt;
}
