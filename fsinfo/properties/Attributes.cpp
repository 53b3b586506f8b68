// Yes-or-no questions about an item, and the setters of its visibility and its busy state.
#include "fsaccess/items/SpecialDates.h"
#include "fsaccess/items/URLInfo.h"
#include "fsaccess/volumes/VolumeInfo.h"
#include "fsinfo/properties/PropertyFunctions.h"

using enum RecordFlag;

namespace {

using Kind = FSInfoVirtualType;

template <auto member>
bool Says(const TFSInfo& item) {
  return (item.*member)();
}

template <RecordFlag flag>
bool HasFlag(const TFSInfo& item) {
  return item.Has(flag);
}

template <Kind... kinds>
bool IsOfKind(const TFSInfo& item) {
  return ((item.VirtualType() == kinds) || ...);
}

constexpr auto ContainsAccountsOrLibraries =
    IsOfKind<Kind::AllCloudAccounts, Kind::AllCloudLibraries, Kind::AllDataSeparatedCloudLibraries>;

bool LeadsToContainer(const TFSInfo& item) {
  return item.Flags().HasAny(kContainer | kTargetIsContainer);
}

bool IsOfProvider(const TFSInfo& item) {
  if (!item.IsVirtual()) return static_cast<bool>(item.GetYBItem());
  return IsOfKind<Kind::ProviderDomains, Kind::ProviderDomain>(item) ||
         (IsOfKind<Kind::CloudDrive>(item) && item.Has(kTargetIsProvider));
}

struct Question {
  NodeAttributes attribute;
  bool (*holds)(const TFSInfo&);
};

constexpr Question kQuestions[] = {
    {kNodeIsVirtual, Says<&TFSInfo::IsVirtual>},
    {kNodeIsContainer, [](auto& item) { return LeadsToContainer(item) || item.IsSharePoint(); }},
    {kNodeIsVolume,
     [](auto& item) { return item.IsVolumeRoot() && !ContainsAccountsOrLibraries(item); }},
    {kNodeIsVisible, HasFlag<kVisible>},
    {kNodeIsAlias, Says<&TFSInfo::IsAlias>},
    {kNodeIsSymLink, HasFlag<kSymlink>},
    {kNodeIsApplication, HasFlag<kApplication>},
    {kNodeIsPackage, HasFlag<kPackage>},
    {kNodeIsClipping, Says<&TFSInfo::IsClipping>},
    {kNodeIsLocation, Says<&TFSInfo::IsLocation>},
    {kNodeHasCustomIcon, Says<&TFSInfo::HasCustomIcon>},
    {kNodeIsOwnedByUser, Says<&TFSInfo::UserIsOwner>},
    {kNodeIsFullyFormed, [](auto& item) { return !item.LowLevelIsLockFile(); }},
    {kNodeIsComputer, IsOfKind<Kind::Computer>},
    {kNodeIsQuery, IsOfKind<Kind::QueryAlias>},
    {kNodeIsSavedQuery, HasFlag<kSavedSearch>},
    {kNodeIsQueryHit, IsOfKind<Kind::QueryHit>},
    {kNodeIsSearchIndexHit, [](auto& item) { return item.IsQueryHit() && item.RzItem(); }},
    {kNodeIsAcceptedCollaboration, Says<&TFSInfo::IsAcceptedCollaboration>},
    {kNodeIsQueryHitsContainer, IsOfKind<Kind::QueryHits>},
    {kNodeIsSymLinkAlias,
     [](auto& item) { return item.IsSymlink() && item.GetType() == "slua"_4cc; }},
    {kNodeOpensAsFolder,
     [](auto& item) {
       return LeadsToContainer(item) && !item.Flags().HasAny(kPackage | kSavedSearch);
     }},
    {kNodeIsFontFile, Says<&TFSInfo::IsFontFile>},
    {kNodeIsServer, Says<&TFSInfo::IsServer>},
    {kNodeIsSharePoint, Says<&TFSInfo::IsSharePoint>},
    {kNodeSupportsFileSharing, Says<&TFSInfo::SupportsFileSharing>},
    {kNodeSupportsScreenSharing, Says<&TFSInfo::SupportsScreenSharing>},
    {kNodeIsPublishedFolder, IsOfKind<Kind::PublishedFolders>},
    {kNodeIsRecentDocuments, IsOfKind<Kind::RecentDocuments>},
    {kNodeIsRemoteDisk, IsOfKind<Kind::NetworkRemoteDisk>},
    {kNodeRequiresAsk, Says<&TFSInfo::IsNetworkRemoteDiskRequiresAsk>},
    {kNodeIsPeerSharing,
     [](auto& item) { return IsOfKind<Kind::PeerSharing>(item) || item.IsSkimlet(); }},
    {kNodeIsUnresolvedAlias, IsOfKind<Kind::UnresolvedAlias>},
    {kNodeIsAllOfNetwork, Says<&TFSInfo::IsAll>},
    {kNodeIsTag, Says<&TFSInfo::IsTagChild>},
    {kNodeIsLabelTag, Says<&TFSInfo::IsLabelTagNode>},
    {kNodeIsCloudBackupPlaceholder, HasFlag<kCloudBackupPlaceholder>},
    {kNodeShowsProgress, HasFlag<kShowsProgress>},
    {kNodeIsBurnFolder, Says<&TFSInfo::IsBurnFolder>},
    {kNodeIsNetworkNeighborhood, Says<&TFSInfo::IsNetworkNeighborhood>},
    {kNodeIsNetworkMounted, Says<&TFSInfo::IsNetworkMounted>},
    {kNodeIsOfProvider, IsOfProvider},
    {kNodeIsOfMediaDevice,
     [](auto& item) {
       return IsOfKind<Kind::MediaDevices, Kind::MediaDevice>(item) ||
              item.Has(kTargetIsMediaDevice);
     }},
    {kNodeIsCloudContainer,
     [](auto& item) {
       return ContainsAccountsOrLibraries(item) || IsOfKind<Kind::CloudLibrariesInBackup>(item);
     }},
    {kNodeIsCloudLibrary, IsOfKind<Kind::CloudLibrary>},
};

}  // namespace

NodeAttributes TFSInfo::InfoIs(NodeAttributes questions) const {
  NodeAttributes answers = 0;
  for (const auto& [attribute, holds] : kQuestions) {
    if (questions & attribute && holds(*this)) answers |= attribute;
  }
  return answers;
}

bool TFSInfo::LowLevelIsLockFile() const {
  return !IsVirtual() &&
         (GetType() == TQkURLInfo::kLockFileType || GetCreationDate() == kBusyFolderDate);
}

bool TFSInfo::IsTrash() const {
  const TString name = Name();
  return name == ".Trash"_qk || name == ".Trashes"_qk || fVirtualType == Kind::Trash;
}

bool TFSInfo::IsFramework() const {
  return IsContainer() && Name().EndsWith(".framework"_qk);
}

bool TFSInfo::IsEjectable(const Volume& volume) const {
  if (const std::optional<bool> ofEntry = ListEntryIsEjectable()) return *ofEntry;
  if (fVirtualType == Kind::NetworkRemoteDisk && IsNetworkRoot())
    return TFSVolumeInfo::gMountedNetworkRemoteDisks > 0;
  if (!volume) return false;

  const VolumeTraits& traits = volume->Traits();
  if (traits.fIsInternal && !traits.fIsRemovable) return false;
  if (IsVirtual()) return true;
  return !volume->fHoldsHomeFolder && !(traits.fOnBootDevice && !traits.fIsDiskImage) &&
         !traits.fIsAutomounted && !traits.fIsMobileBackup;
}

bool TFSInfo::IsUnmountableVolume() const {
  return IsSharePoint() || IsServer() ? IsNetworkMounted() : IsVolumeRoot();
}

// -- Setters

int32_t TFSInfo::SetIsInvisible(bool invisible) {
  // A record that was never fetched knows only whether its name hides it.
  if (Has(kVisible) != invisible && !Has(kNeverFetched)) return kStatusOK;
  if (!IsTag() && !Flags().HasAny(kTargetIsProvider | kTargetIsMediaDevice))
    return SetProperty(kQkURLIsHiddenKey, QkBooleanWith(invisible));

  const int32_t status = GetFileListItem() ? SetListEntryHidden(invisible) : kStatusOK;
  if (status == kStatusOK) Set(kVisible, !invisible);
  return status;
}

void TFSInfo::ResetContainerIncompleteState() {
  if (IsContainer()) SetTypeAndCreator("    "_4cc, "    "_4cc);
}

int32_t TFSInfo::SetIsIncomplete(bool incomplete) {
  if (!IsContainer()) return kStatusOK;
  if (incomplete) {
    SetTypeAndCreator(TQkURLInfo::kLockFileType, TQkURLInfo::kLockFileCreator);
    return kStatusOK;
  }

  ResetContainerIncompleteState();
  TFSInfo now;
  if (const int32_t status = now.initialize(QkURLCreateFilePathURL(ItemURL().get()).get(),
                                            XjProperties::Skip, Reference::kAsGiven))
    return ItemURL() && status == kStatusNoPath ? kStatusNotFound : status;
  if (now.GetCreationDate() != kBusyFolderDate) return kStatusOK;
  return now.SetTimeProperty(kQkURLCreationDateKey, kZeroCreationDate);
}

// -- Properties

int32_t PropertyFunctions::SetIsVisible(const PropertyWrite& write) {
  return write.With<bool>([&](bool visible) { return write.record.SetIsInvisible(!visible); });
}

int32_t PropertyFunctions::SetIsExtensionHidden(const PropertyWrite& write) {
  return write.With<bool>([&](bool hidden) {
    // Only a fetched record knows whether the extension is hidden, or can be.
    TFSInfo item(write.record);
    if (const int32_t status = item.Has(kNeverFetched) ? item.FetchProperties(false) : kStatusOK)
      return status;
    return hidden == item.Has(kExtensionHidden) ? kStatusOK : item.SetIsExtensionHidden(hidden);
  });
}

int32_t PropertyFunctions::CanSetExtensionHidden(const PropertyRead& read) {
  read.record.Set(kCanHideExtensionWanted);
  return read.Answer(read.record.Has(kCanHideExtension));
}

int32_t PropertyFunctions::GetGenerationCount(const PropertyRead& read) {
  const std::shared_ptr<INodeQuery> query = read.record.GetNodeQuery();
  return query ? read.Answer(query->GenerationCount()) : kStatusNoProperty;
}
