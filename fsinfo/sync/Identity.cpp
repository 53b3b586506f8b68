// The order of a folder's children, and how an item is known again after a synchronisation.
#include <cstdint>
#include <optional>
#include <utility>

#include "fsaccess/items/CloudDrive.h"
#include "fsaccess/volumes/ListingSettings.h"
#include "fsinfo/FSInfo.h"
#include "fsinfo/lists/FileListItem.h"
#include "fsinfo/lists/NWNode.h"
#include "fsinfo/metadata/PwItemRecord.h"
#include "platform/sources/CloudAccounts.h"
#include "platform/sources/MediaDevice.h"
#include "platform/sources/ProviderDomain.h"
#include "platform/sources/ProviderItem.h"

namespace {

using Kind = FSInfoVirtualType;

// -- The keys. Each is nothing for a record that lacks what it is read from.

using Identifier = std::optional<TString>;

std::optional<uint32_t> ListItemID(const TFSInfo& record) {
  const std::shared_ptr<TFileListItem> entry = record.GetFileListItem();
  return entry ? std::optional(entry->ID()) : std::nullopt;
}

Identifier LibraryIdentifier(const TFSInfo& record) {
  if (OstrelDriveYBFSEnabled()) {
    const TRef<YBItem*> item = record.GetYBItem();
    return item ? Identifier(item->itemIdentifier()) : std::nullopt;
  }
  const TRef<QXContainer*> container = record.Stored(&CloudPart::container);
  return container ? Identifier(container->identifier()) : std::nullopt;
}

Identifier DomainIdentifier(const TFSInfo& record) {
  const TRef<YBProviderDomain*> domain = record.GetYBProvider();
  return domain ? Identifier(domain->identifier()) : std::nullopt;
}

Identifier DeviceIdentifier(const TFSInfo& record) {
  const TRef<DruvDevice*> device = record.GetDruvDevice();
  return device ? Identifier(device->deviceIdentifier()) : std::nullopt;
}

// Peers come before the nodes of a sharing browser; among their like, the addresses decide.
std::pair<bool, uintptr_t> NetworkKey(const TNWNode& node) {
  if (const void* const browserNode = node.GetHqNode())
    return {true, reinterpret_cast<uintptr_t>(browserNode)};
  const void* const peer = ListingSettings::UseNWBrowserForSkimlet() ? node.GetEndpoint() : nullptr;
  return {false, reinterpret_cast<uintptr_t>(peer)};
}

// -- Order

// Some kinds have a rule of their own, which says nothing about any other kind. Between two of
// them this rank decides, or each of two records could sort before the other.
int RankOf(const TFSInfo& record) {
  switch (record.VirtualType()) {
    case Kind::AllCloudLibraries:
      return -3;
    case Kind::CloudLibrary:
      return -2;
    case Kind::MediaDevice:
      return -1;
    case Kind::ProviderDomain:
      return 1;
    case Kind::AllDataSeparatedCloudLibraries:
      return 2;
    default:
      return 0;
  }
}

// The greater identifier comes first, and none before all.
bool Descends(const Identifier& a, const Identifier& b) {
  return b && (!a || a->StringCompare(*b) > 0);
}

// Network nodes and hits go by name against all others, so a sorted list must not mix them with
// others. No container's source does.
bool OrdinaryLess(const TFSInfo& a, const TFSInfo& b) {
  if (const auto first = a.GetNWNode(); const auto second = first ? b.GetNWNode() : nullptr)
    return NetworkKey(*first) < NetworkKey(*second);
  if (a.IsQueryHit() && b.IsQueryHit()) return CompareHits(a, b) < 0;

  if (const int order = a.Name().StringCompare(b.Name())) return order < 0;
  const uint64_t volume = a.GetVolumeIdentifier();
  const uint64_t otherVolume = b.GetVolumeIdentifier();
  if (volume != otherVolume) return volume < otherVolume;
  return a.GetObjectIdentifier() > b.GetObjectIdentifier();
}

// -- Sameness

bool HoldsAllLibraries(const TFSInfo& record) {
  return record.VirtualType() == Kind::AllCloudLibraries ||
         record.VirtualType() == Kind::AllDataSeparatedCloudLibraries;
}

// For the records that their source names, whatever is on the disk. Nothing for all others.
std::optional<bool> SameAtSource(const TFSInfo& a, const TFSInfo& b) {
  const bool isSameKind = a.VirtualType() == b.VirtualType();
  const auto haveSame = [&](Identifier (*identifierOf)(const TFSInfo&)) {
    const Identifier identifier = identifierOf(a);
    return (identifier || isSameKind) && identifier == identifierOf(b);
  };
  if (a.VirtualType() == Kind::CloudLibrary) return haveSame(LibraryIdentifier);
  if (a.VirtualType() == Kind::ProviderDomain) return haveSame(DomainIdentifier);
  if (HoldsAllLibraries(a)) return isSameKind && a.AccountIdentifier() == b.AccountIdentifier();
  if (a.IsQueryHit() && b.IsQueryHit()) return CompareHits(a, b) == 0;

  if (const auto entry = ListItemID(a), other = ListItemID(b); entry || other)
    return entry == other;
  if (const auto first = a.GetNWNode(); const auto second = first ? b.GetNWNode() : nullptr)
    return *first == *second;
  return std::nullopt;
}

bool HaveSamePlace(const TFSInfo& a, const TFSInfo& b) {
  return a.Name() == b.Name() && a.IsSymlink() == b.IsSymlink() &&
         a.GetVolumeIdentifier() == b.GetVolumeIdentifier();
}

}  // namespace

bool TFSInfo::LessThan(const TFSInfo& other) const {
  if (this == &other) return false;
  if (const auto entry = ListItemID(*this), otherEntry = ListItemID(other); entry || otherEntry)
    return entry && (!otherEntry || *entry < *otherEntry);
  if (RankOf(*this) != RankOf(other)) return RankOf(*this) < RankOf(other);

  switch (fVirtualType) {
    case Kind::AllCloudLibraries:
    case Kind::AllDataSeparatedCloudLibraries:
      return AccountIdentifier() > other.AccountIdentifier();
    case Kind::CloudLibrary:
      return Descends(LibraryIdentifier(*this), LibraryIdentifier(other));
    case Kind::MediaDevice:
      return Descends(DeviceIdentifier(*this), DeviceIdentifier(other));
    case Kind::ProviderDomain:
      return Descends(DomainIdentifier(*this), DomainIdentifier(other));
    default:
      return OrdinaryLess(*this, other);
  }
}

bool TFSInfo::Equal(const TFSInfo& other) const {
  if (const std::optional<bool> same = SameAtSource(*this, other)) return *same;
  return ItemURL() && other.ItemURL() && HaveSamePlace(*this, other) &&
         GetObjectIdentifier() == other.GetObjectIdentifier();
}

bool TFSInfo::SameIdentity(const TFSInfo& other) const {
  if (this == &other) return true;
  if (const std::optional<bool> same = SameAtSource(*this, other)) return *same;
  if (fVirtualType == Kind::MediaDevice)
    return other.fVirtualType == fVirtualType && DeviceIdentifier(*this) == DeviceIdentifier(other);
  return IsContainer() == other.IsContainer() && HaveSamePlace(*this, other);
}
