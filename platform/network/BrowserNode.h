// What a network browser has found: a neighbourhood, a server, one of its shares or a peer.
//
// A browser keeps one object for each thing, so pointers may be compared, and updates it as the
// thing changes. Any thread may use a node. Texts that a node does not have are null.
#pragma once

#include <cstdint>

#include "platform/items/URL.h"
#include "platform/objects/Collections.h"
#include "platform/objects/UnfairLock.h"
#include "tamsket/PropertyValues.h"

inline ZvString* const kHqNodeKindRoot = "Root"_qk;
inline ZvString* const kHqNodeKindAll = "All"_qk;
inline ZvString* const kHqNodeKindSkimlet = "Skimlet"_qk;

class HqBrowserNode final : public ZvObject {
 public:
  struct State {
    TRef<QkStringRef> displayName = nullptr;
    TRef<QkStringRef> secondaryName = nullptr;  // a comment
    TRef<QkStringRef> kindString = nullptr;     // what the user reads as its kind
    TRef<QkStringRef> typeIdentifier = nullptr;
    TRef<QkStringRef> userName = nullptr;  // of the connection
    TRef<QkStringRef> contactIdentifier = nullptr;
    TRef<QkURLRef> url = nullptr;
    TRef<QkSetRef> kinds = nullptr;  // of kHqNodeKind...
    uint32_t priority = 0;
    NetworkConnectionState connectionState = kNetworkNotConnected;
    bool isNeighborhood = false;
    bool isServer = false;
    bool isSharePoint = false;
    bool isContainer = false;
    bool isMounted = false;
    bool supportsFileSharing = false;
    bool supportsScreenSharing = false;
    bool supportsAskToUse = false;

    bool hasKind(QkStringRef kind) const { return kinds && kinds->containsObject(kind); }
  };

  static TRef<HqBrowserNode*> make(State state);

  // All of it as it was at one moment.
  State state() const;
  void setState(State state);

 private:
  explicit HqBrowserNode(State state) : fState(std::move(state)) {}

  mutable UnfairLock fLock;
  State fState;  // guarded by fLock
};
using HqNodeRef = HqBrowserNode*;

inline TRef<QkStringRef> HqNodeCopyDisplayName(HqNodeRef node) {
  return node->state().displayName;
}
inline TRef<QkURLRef> HqNodeCopyURL(HqNodeRef node) {
  return node->state().url;
}

// Whether this computer can use the optical discs of others.
constexpr bool HqDeviceSupportsRemoteDisc() {
  return false;
}
