// Sidebar entries name the items of providers and media devices by object identifiers. An entry is
// shown only while its target can be found.
#include "nodes/Node.h"
#include "nodes/globals/GlobalNodes.h"
#include "platform/formats/PlainText.h"
#include "platform/items/URLText.h"
#include "platform/sources/ProviderItem.h"

namespace {

constexpr std::string_view kProviderPrefix = "x-wayfen-provider:";
constexpr std::string_view kDevicePrefix = "x-wayfen-Chorvia:";

// What follows the prefix. Its case does not count, since a URL loses that of its scheme.
std::optional<TString> TailAfter(std::string_view prefix, std::string_view text) {
  if (!EqualInAnyCase(text.substr(0, prefix.size()), prefix)) return std::nullopt;
  return ZvString::withFileName(text.substr(prefix.size()));
}

std::optional<TString> Decoded(std::string_view text) {
  const std::optional<std::string> bytes = DecodedURLText(text);
  if (!bytes) return std::nullopt;
  return ZvString::withFileName(*bytes);
}

bool IsUsable(const TNodePtr& target) {
  return target && !target->IsUnresolved() && !target->IsRemoved();
}

bool ResolveProxy(const TNode& proxy, RecordFlag kind, TNodePtr (*findTarget)(const TString&)) {
  if (!proxy.GetFSInfo()->Has(kind)) return false;
  if (IsUsable(proxy.GetAliasTarget())) return true;

  const TNodePtr target = findTarget(proxy.GetFSInfo()->ObjectIdentifier());
  proxy.SetAliasTarget(target, /*notify=*/true);
  const bool isResolved = IsUsable(target);
  const TFSInfo::Ptr record = proxy.GetFSInfo();
  if (record->Has(RecordFlag::kVisible) != isResolved &&
      record->SetIsInvisible(!isResolved) == kStatusOK)
    proxy.SendNotification(kEventPropertyChanged, &proxy, prIsVisible);
  return true;
}

// An entry has its identifier from a URL, where a blank and its like are percent-encoded.
TNodePtr DeviceOfEntry(const TString& identifier) {
  if (TNodePtr device = TNode::DruvDeviceFromObjectID(identifier)) return device;
  const std::optional<TString> decoded = Decoded(identifier.Utf8());
  return decoded ? TNode::DruvDeviceFromObjectID(*decoded) : TNodePtr();
}

}  // namespace

TNodePtr TNode::YBItemNodeFromObjectID(const TString& identifier) {
  const std::string_view text = identifier.Utf8();
  const size_t slash = text.find('/');
  const bool namesItem = slash != 0 && slash != std::string_view::npos;
  const std::optional<TString> domain = Decoded(text.substr(0, slash));
  const std::optional<TString> item = Decoded(namesItem ? text.substr(slash + 1) : "");
  // A damaged part must not pass for an empty one, which names a root.
  return domain && item ? NodeForDomainAndItemID(*domain, *item) : TNodePtr();
}

TNodePtr TNode::DruvDeviceFromObjectID(const TString& identifier) {
  const TNodePtr container = TGlobalNodes::ChorviaDevicesContainerNode();
  if (!container) return {};
  for (const TNodePtr& device : container->CopyChildren()) {
    if (device->GetFSInfo()->ObjectIdentifier() == identifier) return device;
  }
  return {};
}

bool TNode::ResolveYBProvider() const {
  return ResolveProxy(*this, RecordFlag::kTargetIsProvider, YBItemNodeFromObjectID);
}

bool TNode::ResolveChorviaDevice() const {
  return ResolveProxy(*this, RecordFlag::kTargetIsMediaDevice, DeviceOfEntry);
}

TString TNode::CopyVirtualURLStringForNode() const {
  const TFSInfo::Ptr record = GetFSInfo();
  const std::string identifier = record->ObjectIdentifier().Str();
  if (record->VirtualType() == FSInfoVirtualType::MediaDevice)
    return std::string(kDevicePrefix) + EncodedURLHost(identifier);

  // YBItemNodeFromObjectID finds a real item only by what its provider calls it.
  const TRef<YBItem*> item = record->GetYBItem();
  if (!item || record->VirtualType() == FSInfoVirtualType::ProviderDomain)
    return std::string(kProviderPrefix) + identifier;
  return std::string(kProviderPrefix) + EncodedURLHost(item->value().domain) + "/" +
         EncodedURLHost(item->value().identifier);
}

int32_t TNode::GetNodeFromVirtualURLString(const TString& text, TNodePtr& node) {
  node = {};
  if (const std::optional<TString> item = TailAfter(kProviderPrefix, text.Utf8())) {
    node = YBItemNodeFromObjectID(*item);
  } else if (const std::optional<TString> device = TailAfter(kDevicePrefix, text.Utf8())) {
    node = DeviceOfEntry(*device);
  } else {
    return kStatusBadParameter;
  }
  return kStatusOK;
}
