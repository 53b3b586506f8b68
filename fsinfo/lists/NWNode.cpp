/*
 * Describes an entry of the network view, made from a browser node, an endpoint or a whole
 * browser. Each constructor copies the facts and flags out of its source once and keeps the source
 * itself as fIdentity. That identity decides equality, and the Get functions return it only when
 * it is of their kind, otherwise null. The sidebar icon is set later and has a lock of its own.
 */
#include "fsinfo/lists/NWNode.h"

#include <mutex>

#include "fsinfo/types/TypeCache.h"
#include "platform/types/Applications.h"
#include "platform/types/Type.h"

TNWNode::TNWNode(HqNodeRef node) : fIdentity(TRef(node)) {
  // Read once, so that all the facts below come from the same moment.
  const HqBrowserNode::State state = node->state();
  fFacts.kind = state.kindString;
  if (state.isServer) fFacts.userName = state.userName;
  fFacts.secondaryName = state.secondaryName;
  fFacts.type = TypeForZBO(state.typeIdentifier);
  fFacts.priority = state.priority;
  fConnectionState = state.connectionState;

  Set(kRoot, state.hasKind(kHqNodeKindRoot));
  Set(kAll, state.hasKind(kHqNodeKindAll));
  Set(kSkimlet, state.hasKind(kHqNodeKindSkimlet));
  // Has looks at the flags set just above, so this line must stay below them. A node of kind
  // kHqNodeKindAll becomes a neighborhood even when its state does not say so.
  Set(kNeighborhood, state.isNeighborhood || Has(kAll) || Has(kSkimlet));
  Set(kServer, state.isServer);
  Set(kSharePoint, state.isSharePoint);
  Set(kSupportsFileSharing, state.supportsFileSharing);
  Set(kSupportsScreenSharing, state.supportsScreenSharing);
  Set(kRequiresAsk, state.supportsAskToUse);
  Set(kMounted, state.isMounted);
  Set(kContainer, state.isContainer);
}

TNWNode::TNWNode(nw_endpoint_t endpoint)
    : fIdentity(TRef(endpoint)), fFlags(kServer | kContainer | kSkimlet) {
  const OS_nw_endpoint::Announcement& device = endpoint->announcement();
  fFacts.kind = "Skimlet"_qk;
  fFacts.secondaryName = device.deviceModel;
  fFacts.type = TypeForZBO(device.applicationServiceName);
  // Keeps the low 16 bits: 0x12345 becomes 0x2345.
  fFacts.priority = device.priority & 0xFFFF;
}

TNWNode::TNWNode(std::shared_ptr<TNWBrowser> browser)
    : fIdentity(std::move(browser)), fFlags(kNeighborhood | kContainer) {
  fFacts.kind = XjDisplayNameForCanonicalName(kXjMeetingRoomCanonicalName);
  // One NUL character, so this name has length 1 and does not count as empty.
  fFacts.secondaryName = ZvString::withCharacters(std::u16string(1, u'\0'));
  fFacts.type = TypeForZBO(kSkimletTypeIdentifier);
}

// Written out because the lock cannot be copied. The icon is read through its getter, which holds
// the other node's lock, and the copy starts with a lock of its own.
TNWNode::TNWNode(const TNWNode& other)
    : fIdentity(other.fIdentity),
      fFacts(other.fFacts),
      fFlags(other.fFlags.load()),
      fConnectionState(other.ConnectionState()),
      fIndex(other.GetIndex()),
      fSidebarIcon(other.CopySidebarIconRef()) {}

bool TNWNode::operator==(const TNWNode& other) const {
  // Endpoints are compared by value, so two objects for the same endpoint are equal. Sources of
  // the other kinds are compared as they are held, and two different kinds are never equal.
  if (GetEndpoint()) return QkEqual(GetEndpoint(), other.GetEndpoint());
  return fIdentity == other.fIdentity;
}

HqNodeRef TNWNode::GetHqNode() const {
  const auto* const node = std::get_if<TRef<HqNodeRef>>(&fIdentity);
  return node ? node->get() : nullptr;
}

nw_endpoint_t TNWNode::GetEndpoint() const {
  const auto* const endpoint = std::get_if<TRef<nw_endpoint_t>>(&fIdentity);
  return endpoint ? endpoint->get() : nullptr;
}

std::shared_ptr<TNWBrowser> TNWNode::GetBrowser() const {
  const auto* const browser = std::get_if<std::shared_ptr<TNWBrowser>>(&fIdentity);
  return browser ? *browser : nullptr;
}

void TNWNode::Set(Flag flag, bool value) {
  if (value) {
    fFlags |= flag;
  } else {
    // The complement is computed as an int, so it is cut back to 16 bits: for a flag of 0x0004 the
    // mask is 0xFFFB and only that bit is cleared.
    fFlags &= static_cast<uint16_t>(~flag);
  }
}

TRef<IconRef> TNWNode::CopySidebarIconRef() const {
  const std::lock_guard guard(fLock);
  return fSidebarIcon;
}

void TNWNode::SetSidebarIconRef(TRef<IconRef> icon) {
  const std::lock_guard guard(fLock);
  // The old icon goes with the parameter, after the lock has been released.
  std::swap(fSidebarIcon, icon);
}
