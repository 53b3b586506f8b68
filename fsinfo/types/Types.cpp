// The type of a record's item, and its kind: what the user calls that type.
#include "fsinfo/types/Types.h"

#include "foundation/Cast.h"
#include "fsaccess/items/URLInfo.h"
#include "fsinfo/lists/NWNode.h"
#include "fsinfo/metadata/PwItemRecord.h"
#include "fsinfo/properties/PropertyFunctions.h"
#include "fsinfo/types/TypeCache.h"
#include "platform/sources/ProviderItem.h"

namespace {

// Who knows the type of a virtual record.
enum class TypeSource { Nobody, Metadata, Provider, Network, Generic };

TypeSource SourceOf(FSInfoVirtualType kind) {
  using enum FSInfoVirtualType;
  switch (kind) {
    case Computer:
    case Folder:
    case Alias:
    case Document:
    case QueryAlias:
    case QueryHits:
    case Desktop:
    case Trash:
    case UnresolvedAlias:
    case Devices:
    case Places:
    case SavedSearches:
    case PublishedFolders:
    case Tag:
    case RecentDocuments:
    case CloudDrive:
      return TypeSource::Nobody;
    case QueryHit:
      return TypeSource::Metadata;
    case ProviderDomain:
      return TypeSource::Provider;
    case NetworkNearby:
    case NetworkSidebar:
    case NetworkRemoteDisk:
    case PeerSharing:
      return TypeSource::Network;
    default:
      return TypeSource::Generic;
  }
}

TRef<ZbType*> TypeOfVirtual(const TFSInfo& record) {
  const FSInfoVirtualType kind = record.VirtualType();
  switch (SourceOf(kind)) {
    case TypeSource::Nobody:
      break;
    case TypeSource::Metadata:
      if (const auto metadata = record.MetadataRecord()) return metadata->GetOrFetchZbType();
      break;
    case TypeSource::Provider:
      if (const auto item = record.GetYBItem()) return TypeForZBO(item->typeIdentifier());
      break;
    case TypeSource::Network:
      if (const auto node = record.GetNWNode()) return node->Type();
      break;
    case TypeSource::Generic:
      if (kind != FSInfoVirtualType::ProviderDomains && kind != FSInfoVirtualType::MediaDevices)
        return ZbTypeItem();
      break;
  }
  return nullptr;
}

TString KindOfVirtual(const TFSInfo& record) {
  switch (SourceOf(record.VirtualType())) {
    case TypeSource::Nobody:
      break;
    case TypeSource::Metadata:
      if (const auto metadata = record.MetadataRecord();
          metadata && !record.IsCollaborationInvitation())
        return metadata->GetOrFetchKind();
      [[fallthrough]];
    case TypeSource::Provider:
      return KindWithoutPlatformFromZbType(TypeOfVirtual(record).get());
    case TypeSource::Network:
      if (const auto node = record.GetNWNode()) return node->KindString();
      break;
    case TypeSource::Generic:
      return "Unknown"_qk;
  }
  return {};
}

TRef<ZbType*> TypeFromName(const TFSInfo& record) {
  return ZbTypeFromSuffix(record.ActualSuffix(), record.IsContainer(), record.IsPackage());
}

// The URL of a placeholder knows only the placeholder file, not the item that it stands for.
TRef<ZbType*> ReadType(const TFSInfo& record, QkURLRef url, bool fetch) {
  if (record.Has(RecordFlag::kPlaceholder)) return TypeFromName(record);
  return obix_cast<ZbType>(TQkURLInfo::ObjectProperty(url, ZvURLContentTypeKey, fetch));
}

TString ReadKind(const TFSInfo& record, QkURLRef url) {
  return KindWithoutPlatformFromZbType(ReadType(record, url, /*fetch=*/true).get());
}

bool HasValue(int32_t status) {
  return status == kStatusOK || status == kStatusNotFetched;
}

}  // namespace

TRef<ZbType*> ZbTypeFromSuffix(const TString& suffix, bool isContainer, bool isPackage) {
  if (suffix.IsEmpty()) return isContainer && !isPackage ? ZbTypeDirectory() : nullptr;
  return ZbType::typeWithFilenameExtension(suffix.Held(),
                                           isPackage ? ZbTypePackage() : ZbTypeData());
}

TString KindWithoutPlatformFromZbType(const ZbType* type) {
  return type ? TString(type->_kindString()) : TString();
}

// -- The type

int32_t TFSInfo::GetZbType(TRef<ZbType*>& type, NodeRequestOptions options) const {
  if (IsVirtual()) {
    type = TypeOfVirtual(*this);
    return kStatusOK;
  }
  const bool mayGuess = HasAny(options, kOnlyWhatIsKnown);
  // The flag first: a guess may be replaced in between, but nothing is replaced by a guess.
  const bool storedWillDo = mayGuess || Has(RecordFlag::kTypeConfirmed);
  type = GetZbType();
  if (type && storedWillDo) return kStatusOK;

  type = mayGuess ? ApproximateZbType() : ReadType(*this, ItemURL().get(), /*fetch=*/true);
  SetZbType(type.get(), /*provisional=*/mayGuess);
  if (!mayGuess) return kStatusOK;
  return type ? kStatusNotFetched : kStatusPending;
}

TRef<ZbType*> TFSInfo::GetZbType() const {
  return Guarded(fZbType);
}

bool TFSInfo::SetZbType(ZbType* type, bool provisional) const {
  TRef<ZbType*> other = type;  // takes the old one out of the lock
  {
    const std::lock_guard guard(fLock);
    if (provisional && fZbType) return false;
    std::swap(fZbType, other);
    Set(RecordFlag::kTypeConfirmed, !provisional);
  }
  return !QkEqual(other.get(), type);
}

TRef<ZbType*> TFSInfo::ApproximateZbType() const {
  const TRef<ZbType*> known = ReadType(*this, ItemURL().get(), /*fetch=*/false);
  return known ? known : TypeFromName(*this);
}

bool TFSInfo::RefreshZbTypeProperty(QkStringRef key) const {
  // The record's own URL keeps what it has read.
  const TRef<ZvURL*> url = QkURLCreateFilePathURL(QkURL().get());
  if (!url) return false;
  if (QkEqual(key, ZvURLContentTypeKey) || QkEqual(key, kQkURLTypeIdentifierKey))
    return SetZbType(ReadType(*this, url.get(), /*fetch=*/true).get(), /*provisional=*/false);
  return SetLocalizedTypeDescription(ReadKind(*this, url.get()), /*provisional=*/false);
}

bool TFSInfo::IsFontFile() const {
  TRef<ZbType*> type;
  return GetZbType(type, kNoOptions) == kStatusOK && type && type->conformsToType(ZbTypeFont());
}

// -- The kind

int32_t TFSInfo::GetKindWithoutPlatform(TString& kind, NodeRequestOptions options) const {
  if (IsVirtual()) {
    kind = KindOfVirtual(*this);
    return kStatusOK;
  }
  const bool mayGuess = HasAny(options, kOnlyWhatIsKnown);
  const bool storedWillDo = mayGuess || Has(RecordFlag::kKindConfirmed);
  kind = LocalizedTypeDescription();
  if (!kind.IsEmpty() && storedWillDo) return kStatusOK;

  kind = mayGuess ? KindWithoutPlatformFromZbType(ApproximateZbType().get())
                  : ReadKind(*this, ItemURL().get());
  SetLocalizedTypeDescription(kind, /*provisional=*/mayGuess);
  if (!mayGuess) return kStatusOK;
  return kind.IsEmpty() ? kStatusPending : kStatusNotFetched;
}

bool TFSInfo::KindWithoutPlatformFetched() const {
  return !IsVirtual() && !LocalizedTypeDescription().IsEmpty();
}

TString TFSInfo::LocalizedTypeDescription() const {
  return Guarded(fKind);
}

bool TFSInfo::SetLocalizedTypeDescription(const TString& kind, bool provisional) const {
  TString other = kind;  // takes the old one out of the lock
  {
    const std::lock_guard guard(fLock);
    if (provisional && !fKind.IsEmpty()) return false;
    std::swap(fKind, other);
    Set(RecordFlag::kKindConfirmed, !provisional);
  }
  return other != kind;
}

// -- Properties

int32_t PropertyFunctions::GetKindWithoutPlatformString(const PropertyRead& read) {
  read.changed = false;
  TString kind;
  const int32_t status = read.record.GetKindWithoutPlatform(kind, read.options);
  return HasValue(status) ? read.Answer(kind, status) : status;
}

int32_t PropertyFunctions::GetTypeIdentifierString(const PropertyRead& read) {
  read.changed = false;
  TRef<ZbType*> type;
  const int32_t status = read.record.GetZbType(type, read.options);
  if (!HasValue(status)) return status;
  return read.Answer(type ? TString(type->identifier()) : TString(), status);
}

int32_t PropertyFunctions::GetZbType(const PropertyRead& read) {
  read.changed = false;
  TRef<ZbType*> type;
  const int32_t status = read.record.GetZbType(type, read.options);
  return HasValue(status) ? read.Answer(type.get(), status) : status;
}
