// Records of servers, share points and peers.
#include "fsinfo/FSInfo.h"
#include "fsinfo/lists/NWNode.h"
#include "fsinfo/properties/PropertyFunctions.h"
#include "platform/icons/ItemIcons.h"
#include "platform/types/Applications.h"
#include "platform/types/Type.h"

using enum RecordFlag;

namespace {

using Node = std::shared_ptr<TNWNode>;

// A record without a node answers false for every flag, so the questions below need no check of
// their own.
bool NodeHas(const TFSInfo& record, TNWNode::Flag flag) {
  const Node node = record.GetNWNode();
  return node && node->Has(flag);
}

// Answers what `value` reads of the record's node.
template <class Value>
int32_t AnswerOfNode(const PropertyRead& read, const Value& value) {
  // This copy of the pointer keeps the node alive while `value` reads it.
  const Node node = read.record.GetNWNode();
  // kStatusNoProperty tells a record without a node from one whose node answers false or an empty
  // string.
  return node ? read.Answer(value(*node)) : kStatusNoProperty;
}

int32_t AnswerFlag(const PropertyRead& read, TNWNode::Flag flag) {
  return AnswerOfNode(read, [&](const TNWNode& node) { return node.Has(flag); });
}

}  // namespace

TFSInfo::TFSInfo(FSInfoVirtualType kind, HqNodeRef node) {
  BecomeNetworkItem(kind, HqNodeCopyDisplayName(node), std::make_shared<TNWNode>(node));
}

TFSInfo::TFSInfo(FSInfoVirtualType kind, std::shared_ptr<TNWBrowser> browser) {
  BecomeNetworkItem(kind, XjDisplayNameForCanonicalName(kXjMeetingRoomCanonicalName),
                    std::make_shared<TNWNode>(std::move(browser)));
  const TRef<ZvURL*> url = ZvURL::withString("nwnode://domain-Skimlet"_qk);
  SetURLs(url, url);
}

TFSInfo::TFSInfo(nw_endpoint_t endpoint) {
  // There is no address book that could name the device's owner.
  const OS_nw_endpoint::Announcement& device = endpoint->announcement();
  const TString name = device.deviceName;
  // A device that announces no name goes by its ID: deviceID "17" without a name gives a record
  // named "17".
  BecomeVirtual(FSInfoVirtualType::PeerSharing, name.IsEmpty() ? TString(device.deviceID) : name,
                kContainer);
  // BecomeNetworkItem is not used here, so no icon is taken from a type.
  Store(&NetworkPart::node, std::make_shared<TNWNode>(endpoint));
}

// Shared by the constructors for browser nodes and for the container of peers. The flags come from
// the node, so it has to be complete before this is called.
void TFSInfo::BecomeNetworkItem(FSInfoVirtualType kind, const TString& name, Node node) {
  // What is no container itself leads to one, once it is connected.
  RecordFlags flags = node->Has(TNWNode::kContainer) ? kContainer : kAlias | kTargetIsContainer;
  // A share point is a container even if its node does not say so. With only kSharePoint set, the
  // record gets kContainer, kAlias and kTargetIsContainer; with kContainer set as well, it gets
  // kContainer alone.
  if (node->Has(TNWNode::kSharePoint)) flags.Set(kContainer);
  BecomeVirtual(kind, name, flags);

  // The node owns the type, so this bare pointer is good for as long as `node` is held.
  const ZbType* const type = node->Type();
  if (type) node->SetSidebarIconRef(IconOfType(type, IconVariant::Sidebar));
  Store(&NetworkPart::node, node);
  // Without a type the icon is set to null, and that too counts as final, not as provisional.
  SetIconRef(type ? IconOfType(type) : nullptr, /*provisional=*/false);
}

HqNodeRef TFSInfo::GetHqNode() const {
  const Node node = GetNWNode();
  // Null also for a node that was made from an endpoint or a browser. The result is a bare
  // reference that the node owns, so the caller has to keep the record or take a reference.
  return node ? node->GetHqNode() : nullptr;
}

bool TFSInfo::IsNetworkRoot() const {
  return NodeHas(*this, TNWNode::kRoot);
}

bool TFSInfo::IsNetworkNeighborhood() const {
  return NodeHas(*this, TNWNode::kNeighborhood);
}

bool TFSInfo::IsServer() const {
  return NodeHas(*this, TNWNode::kServer);
}

bool TFSInfo::IsSharePoint() const {
  return NodeHas(*this, TNWNode::kSharePoint);
}

bool TFSInfo::IsSkimlet() const {
  return NodeHas(*this, TNWNode::kSkimlet);
}

bool TFSInfo::IsAll() const {
  return NodeHas(*this, TNWNode::kAll);
}

bool TFSInfo::IsNetworkMounted() const {
  return NodeHas(*this, TNWNode::kMounted);
}

bool TFSInfo::IsNetworkRemoteDiskRequiresAsk() const {
  return NodeHas(*this, TNWNode::kRequiresAsk);
}

bool TFSInfo::SupportsFileSharing() const {
  return NodeHas(*this, TNWNode::kSupportsFileSharing);
}

bool TFSInfo::SupportsScreenSharing() const {
  return NodeHas(*this, TNWNode::kSupportsScreenSharing);
}

void TFSInfo::SetIsNetworkMounted(bool mounted) {
  // The flag is kept in the node, not in the record, so whoever holds the same node sees the
  // change. Without a node nothing happens.
  if (const Node node = GetNWNode()) node->Set(TNWNode::kMounted, mounted);
}

void TFSInfo::SetNetworkConnectionState(NetworkConnectionState state) {
  if (const Node node = GetNWNode()) node->SetConnectionState(state);
}

// Compares this older record with a newer one and adds the code of each difference to `changed`,
// which keeps what it already holds. Neither record is altered.
void TFSInfo::SynchronizeNetwork(const TFSInfo& newer, PropertySet& changed) const {
  const Node was = GetNWNode();
  // `newer` is asked only if this record has a node, so the one check of `is` covers both.
  const Node is = was ? newer.GetNWNode() : nullptr;
  if (!is) return;
  const auto differs = [&](TNWNode::Flag flag) { return was->Has(flag) != is->Has(flag); };

  // Index and priority share a code, although GetSortingGroup answers the priority alone. If the
  // index goes from 4 to 5 and the priority stays 7, the code is reported while its value is still
  // 7.
  if (was->Priority() != is->Priority() || was->GetIndex() != is->GetIndex())
    changed.insert(prSortingGroup);
  if (was->ConnectionState() != is->ConnectionState()) changed.insert(prNetworkConnectionState);
  if (was->UserName() != is->UserName()) changed.insert(prServerUserName);
  if (was->SecondaryName() != is->SecondaryName()) changed.insert(prNetworkComment);
  // Four flags are compared. A difference in kServer or kContainer alone adds nothing.
  if (differs(TNWNode::kMounted)) changed.insert(prIsMountedSharepoint);
  if (differs(TNWNode::kRequiresAsk)) changed.insert(prODSRequiresAsk);
  if (differs(TNWNode::kSupportsFileSharing)) changed.insert(prIsFileShare);
  if (differs(TNWNode::kSupportsScreenSharing)) changed.insert(prIsScreenShare);
}

// -- Properties by code

int32_t PropertyFunctions::SupportsFileSharing(const PropertyRead& read) {
  return AnswerFlag(read, TNWNode::kSupportsFileSharing);
}

int32_t PropertyFunctions::SupportsScreenSharing(const PropertyRead& read) {
  return AnswerFlag(read, TNWNode::kSupportsScreenSharing);
}

int32_t PropertyFunctions::IsMountedSharepoint(const PropertyRead& read) {
  return AnswerFlag(read, TNWNode::kMounted);
}

int32_t PropertyFunctions::RequiresAsk(const PropertyRead& read) {
  return AnswerFlag(read, TNWNode::kRequiresAsk);
}

int32_t PropertyFunctions::GetSortingGroup(const PropertyRead& read) {
  return AnswerOfNode(read,
                      [](const TNWNode& node) { return static_cast<int32_t>(node.Priority()); });
}

int32_t PropertyFunctions::GetNetworkConnectionState(const PropertyRead& read) {
  return AnswerOfNode(
      read, [](const TNWNode& node) { return static_cast<int32_t>(node.ConnectionState()); });
}

int32_t PropertyFunctions::GetServerUserName(const PropertyRead& read) {
  // The lambda returns a copy of the string, so the answer does not refer into the node.
  return AnswerOfNode(read, [](const TNWNode& node) { return node.UserName(); });
}

int32_t PropertyFunctions::GetNetworkComment(const PropertyRead& read) {
  return AnswerOfNode(read, [](const TNWNode& node) { return node.SecondaryName(); });
}

// A record with a node answers with an empty reference, and one without a node with
// kStatusNoProperty.
int32_t PropertyFunctions::GetContact(const PropertyRead& read) {
  // Linux has no address book that all programs share, so no peer has a card.
  return AnswerOfNode(read, [](const TNWNode&) { return TRef<ZvObject*>(); });
}
