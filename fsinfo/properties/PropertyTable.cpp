// Which function answers and sets each property code.
#include <algorithm>
#include <array>

#include "fsinfo/properties/PropertyFunctions.h"

namespace {

using namespace PropertyFunctions;
using enum RecordFlag;

// When a value is the item's own. Until then it is a guess, and reading it answers -8086.
enum class Final : uint8_t { kAlways, kOnceFetched, kWithLaunchProperties };

// Stands in as the setter of a row that names none. Because this default fills the gap,
// SetProperty can call row->set without a null check, and a write to such a code is refused
// whatever value it brings.
int32_t ReadOnlyError(const PropertyWrite&) {
  return kStatusReadOnlyProperty;
}

// One row of the table. Rows are plain brace lists, so the order of the fields matters. A code and
// a getter alone make a read-only property whose value is final, as for prName. A row that needs
// another Final but takes no writes has to spell out ReadOnlyError first, as prDisplayName does.
struct TPropertyRecord {
  Property code;
  PropertyGetter* get;
  PropertySetter* set = ReadOnlyError;
  Final final = Final::kAlways;
};

// What a member returns.
template <auto member>
int32_t Value(const PropertyRead& read) {
  // The inner parentheses are needed, because a call binds tighter than access through a member
  // pointer. The member is a template argument, so each one yields a plain function whose address
  // can stand in the table.
  return read.Answer((read.record.*member)());
}

// The same for a number that clients know as another type.
template <class T, auto member>
int32_t Number(const PropertyRead& read) {
  // The cast chooses the type that Answer receives: GetMode arrives as an int16_t, GetTagCount as
  // an int64_t. A number outside the range of T is converted without an error.
  return read.Answer(static_cast<T>((read.record.*member)()));
}

template <RecordFlag flag>
int32_t Flag(const PropertyRead& read) {
  // A flag that is not set is an answer too: the client gets false, not an error.
  return read.Answer(read.record.Has(flag));
}

template <auto field>
int32_t Field(const PropertyRead& read) {
  return read.Answer(read.record.Stored(field));
}

int32_t IsPublishedFolder(const PropertyRead& read) {
  return read.Answer(read.record.VirtualType() == FSInfoVirtualType::PublishedFolders);
}

// Only the node knows these.
int32_t LeftToTheNode(const PropertyRead&) {
  return kStatusNoProperty;
}
int32_t BytesLeftToTheNode(const PropertyRead& read) {
  // Answer gets a 64-bit zero and its status is dropped, so the caller hears kStatusNoProperty
  // even if Answer refuses the type of the value.
  read.Answer(int64_t{0});
  return kStatusNoProperty;
}

// Being consteval, this can run only while compiling. The table is therefore ready before any code
// of the program reads a property. The rows come by value because they are sorted in place.
template <size_t count>
consteval auto SortedByCode(std::array<TPropertyRecord, count> rows) {
  // GetPropertyRecord searches by halves, so the rows must be in the order of their codes. Sorting
  // them here lets the table be grouped by subject, and a new row may stand anywhere in it.
  std::ranges::sort(rows, {}, &TPropertyRecord::code);
  return rows;
}

// The size follows from the list, so a new row needs no count to be changed. Two codes may share a
// function: prWayfenTagAndAttrs and prWayfenTagAttrsLabel have the same getter and differ in their
// setters.
constexpr auto kPropertyTable = SortedByCode(std::to_array<TPropertyRecord>({
    // Names
    {prName, Value<&TFSInfo::Name>},
    {prDisplayName, Value<&TFSInfo::DisplayName>, ReadOnlyError, Final::kWithLaunchProperties},
    {prPath, Value<&TFSInfo::InitializeAndGetPath>},
    {prObjectIdentifier, Value<&TFSInfo::ObjectIdentifier>},
    {prIsExtensionHidden, Flag<kExtensionHidden>, SetIsExtensionHidden},
    {prCanSetExtensionHidden, CanSetExtensionHidden, ReadOnlyError, Final::kWithLaunchProperties},

    // What the item is
    {prIsFolder, Flag<kContainer>},
    {prIsAlias, Value<&TFSInfo::IsAlias>},
    {prIsVolume, Flag<kVolumeRoot>},
    {prIsPackage, Flag<kPackage>},
    {prIsApplication, Flag<kApplication>},
    {prIsSystemCompressed, Flag<kCompressed>},
    {prIsResumableCopyTarget, Flag<kResumableCopyTarget>},
    {prIsVisible, Flag<kVisible>, SetIsVisible},
    {prKindWithoutPlatform, GetKindWithoutPlatformString},
    {prTypeIdentifier, GetTypeIdentifierString},
    {prZbType, GetZbType},

    // Dates, sizes and counts
    {prCreationDate, Value<&TFSInfo::GetCreationDate>, SetCreationDate, Final::kOnceFetched},
    {prModificationDate, Value<&TFSInfo::GetModificationDate>, SetModificationDate,
     Final::kOnceFetched},
    {prDateAdded, Value<&TFSInfo::GetDateAddedDate>, ReadOnlyError, Final::kOnceFetched},
    {prLastUsedDate, GetLastUsedDate},
    {prDataForkLogicalSize, Value<&TFSInfo::GetDataLogicalSize>, ReadOnlyError,
     Final::kOnceFetched},
    {prResourceForkLogicalSize, Value<&TFSInfo::GetResourceLogicalSize>, ReadOnlyError,
     Final::kOnceFetched},
    {prDataForkPhysicalSize, Value<&TFSInfo::GetDataPhysicalSize>},
    {prResourceForkPhysicalSize, Value<&TFSInfo::GetResourcePhysicalSize>},
    {prLogicalSize, GetLogicalSize, ReadOnlyError, Final::kOnceFetched},
    {prPhysicalSize, GetPhysicalSize, ReadOnlyError, Final::kOnceFetched},
    {prDeepItemCount, GetDeepItemCount},
    {prDeepVisibleItemCount, GetDeepVisibleItemCount},
    {prChildCount, GetFlatItemCount},

    // Owners, rights and locks
    {prOwner, Number<int32_t, &TFSInfo::GetOwner>, SetOwner},
    {prUserGroups, Number<int32_t, &TFSInfo::GetUserGroups>, SetUserGroups},
    {prPermissions, Number<int16_t, &TFSInfo::GetMode>, SetMode},
    {prUserAccess, Number<int16_t, &TFSInfo::GetUserAccess>},
    {prSecurityRef, Value<&TFSInfo::CopyPermissions>, SetPermissions},
    {prIsLocked, Value<&TFSInfo::IsLocked>, SetIsLocked},
    {prIsSystemRestricted, Value<&TFSInfo::IsSystemRestrictionEffective>},
    {prIsNoUnlink, Value<&TFSInfo::IsNoUnlinkEffective>},

    // The legacy information
    {prType, Value<&TFSInfo::GetType>, SetType},
    {prCreator, Value<&TFSInfo::GetCreator>, SetCreator},
    {prIsStationery, Value<&TFSInfo::IsStationery>, SetIsStationery},
    {prWayfenFlags, Number<int16_t, &TFSInfo::GetWayfenFlags>},
    {prOldViewStyle, Value<&TFSInfo::GetOldViewStyle>},
    {prOldLocation, Value<&TFSInfo::GetOldLocation>},
    {prOldIconOrigin, Value<&TFSInfo::GetOldIconOrigin>},

    // The item's volume
    {prCapacity, GetCapacity},
    {prFreeSpace, GetFreeSpace},
    {prReclaimableSpace, GetReclaimableSpace},
    {prVolumeFormat, GetVolumeFormat},
    {prVolumeFormatString, GetVolumeFormatString},
    {prSystemBuildVersion, GetSystemBuildVersion},
    {prIsAboutToUnmount, GetAboutToUnmount},
    {prVolumeUUID, GetVolUUID},
    {prIgnoreOwnership, GetIgnoreOwnership, SetIgnoreOwnership},

    // Icons
    {prIconRef, GetIconRef, SetIconRef},
    {prHasCustomIcon, Value<&TFSInfo::HasCustomIcon>},
    {prSidebarIconRef, GetSidebarIconRef},
    {prVyIcon, GetVyIcon},
    {prXqSymbol, GetXqSymbol},

    // Labels and tags
    {prLabel, Value<&TFSInfo::GetLabel>, SetLabel, Final::kOnceFetched},
    {prWayfenTagAndAttrs, GetTagsAndAttributes, SetTagsAndAttributes},
    {prWayfenTagAttrsLabel, GetTagsAndAttributes, SetTagsAndAttributesLabel},
    {prTagIsDiscovered, Value<&TFSInfo::GetTagIsDiscovered>},
    {prTagInstancesCount, Number<int64_t, &TFSInfo::GetTagCount>},
    {prTagShowsInSidebar, GetTagShowInSidebar, SetTagShowInSidebar},

    // Versions and applications
    {prShortVersion, GetShortVersion},
    {prLongVersion, GetLongVersion},
    {prSystemVersion, GetSystemVersion},
    {prCopyrightString, GetCopyrightString},
    {prAppCategories, GetAppCategories, SetAppCategories},
    {prDozewellIsDisabled, GetDozewellIsDisabled, SetDozewellIsDisabled},
    {prCanSetDozewellState, GetAppCanSetDozewellState},
    {prPrefersExternalGPU, PrefersExternalGPU, SetPrefersExternalGPU},
    {prCanSetPrefersExternalGPU, Value<&TFSInfo::CanSetPrefersExternalGPU>},
    {prIsApplicationManaged, IsApplicationManaged},
    {prApplicationVarnholmPolicy, GetApplicationHvlPolicy},
    {prHasScriptingTerminology, HasScriptingTerminology},

    // Searches
    {prItemGroupID, GetItemGroupID},
    {prPwSortIdentifier, GetMenuRelevance},
    {prGenerationCount, GetGenerationCount},

    // The sidebar
    {prHideInWayfenSidebar, IsHiddenInSidebar, SetHiddenInSidebar},
    {prLockedInSidebar, IsLockedInSidebar, SetLockedInSidebar},
    {prSidebarIndex, Value<&TFSInfo::GetIndex>},
    {prSFLItem, GetSFLItem},
    {prIsPublishedFolder, IsPublishedFolder},
    {prIsOstrelInSidebar, Value<&TFSInfo::IsOstrelSidebarEntry>},
    {prIsDataSeparatedOstrelInSidebar, Value<&TFSInfo::IsDataSeparatedOstrelSidebarEntry>},
    {prIsOstrelLibraryInSidebar, Value<&TFSInfo::IsOstrelLibrarySidebarEntry>},
    {prIsBaylineInSidebar, Value<&TFSInfo::IsOstrelProviderEntry>},
    {prIsDeviceBusy, Field<&ListEntryPart::deviceIsBusy>},
    {prIsDeviceOperationCancellable, Field<&ListEntryPart::deviceIsCancellable>},

    // The network
    {prIsFileShare, SupportsFileSharing},
    {prIsScreenShare, SupportsScreenSharing},
    {prIsMountedSharepoint, IsMountedSharepoint},
    {prODSRequiresAsk, RequiresAsk},
    {prSortingGroup, GetSortingGroup},
    {prNetworkConnectionState, GetNetworkConnectionState},
    {prServerUserName, GetServerUserName},
    {prNetworkComment, GetNetworkComment},
    {prContact, GetContact},

    // Cloud drives and sharing
    {prUbiquityStatus, GetUbiquityStatus},
    {prProviderDownloadedState, GetDownloadedState},
    {prIsUbiquityFault, GetUbiquityFault},
    {prUbiquityTotalBytes, BytesLeftToTheNode},
    {prUbiquityTransferredBytes, BytesLeftToTheNode},
    {prOstrelContainer, LeftToTheNode},
    {prOstrelSharePerson, GetOstrelSharePerson},
    {prOstrelSharePersonString, GetOstrelSharePersonString},
    {prOstrelLastShareEditor, GetOstrelLastEditor},
    {prOstrelLastChangedByMe, GetOstrelLastModifiedByMe},
    {prIsTopLevelSharedItem, GetIsTopLevelSharedItem},
    {prKwHighlight, GetKwHighlight},
    {prKwHighlightID, GetKwHighlightID},
    {prOriginatorInfo, GetOriginatorInfo},
    {prItemDecorations, GetItemDecorations},
}));
// After sorting, equal codes are neighbours, so comparing adjacent rows finds any duplicate.
// Without this check a second row for a code would compile, and the lookup would return just one
// of the two.
static_assert(std::ranges::adjacent_find(kPropertyTable, {}, &TPropertyRecord::code) ==
                  kPropertyTable.end(),
              "a code has one row");

// Returns a pointer into the constant table, which stays valid for the whole run and needs no
// lock, or null for a code without a row.
const TPropertyRecord* GetPropertyRecord(Property code) {
  // lower_bound gives the first row whose code is not less than the one asked for, which may be
  // another code. With rows 10, 20 and 30, asking for 15 finds row 20 and asking for 40 finds the
  // end; both must become null, hence the two tests.
  const auto row = std::ranges::lower_bound(kPropertyTable, code, {}, &TPropertyRecord::code);
  return row != kPropertyTable.end() && row->code == code ? &*row : nullptr;
}

// Tells whether a value with this rule can be trusted for a record with these flags. An item that
// has been fetched, but without its launch properties, has a final prCreationDate and still a
// guessed prDisplayName.
bool IsFinal(Final final, RecordFlags flags) {
  if (final == Final::kOnceFetched) return !flags.Has(kNeverFetched);
  // kOnceFetched has been dealt with above, so the flag matters here for kWithLaunchProperties
  // alone.
  return final == Final::kAlways || flags.Has(kLaunchPropertiesFetched);
}

}  // namespace

// Finds the row, notes whether the value will be final, then lets the getter fill the value. With
// kStatusNotFetched the value has been filled as well, so a caller can use the guess until the
// real one arrives.
int32_t TFSInfo::GetProperty(Property code, TPropertyReference& value, const Volume& volume,
                             NodeRequestOptions options, bool& changed) const {
  const TPropertyRecord* const row = GetPropertyRecord(code);
  if (!row) return kStatusNoProperty;
  // Before the value is read: a fetch on another thread must not turn a guess into an answer.
  const bool isFinal = IsFinal(row->final, Flags());
  // Any status other than zero goes straight back and overrides the rule of the row. That is how a
  // getter can report a guess by itself: GetCapacity has a row that is always final, yet it
  // answers kStatusNotFetched while the figures of the volume are out of date.
  if (const int32_t status = row->get({*this, value, volume, options, changed})) return status;
  return isFinal ? kStatusOK : kStatusNotFetched;
}

// An unknown code and a read-only one are told apart: the first has no row and gives
// kStatusNoProperty, the second reaches ReadOnlyError and gives kStatusReadOnlyProperty.
int32_t TFSInfo::SetProperty(Property code, const TPropertyReference& value, const Volume& volume,
                             NodeRequestOptions options) {
  const TPropertyRecord* const row = GetPropertyRecord(code);
  if (!row) return kStatusNoProperty;
  // The setter does the whole write. Its status is returned unchanged, and a write that fails
  // leaves the reading of the record as it was.
  const int32_t status = row->set({*this, value, volume, options});
  // A listing that is under way may have read the item before this, and must not undo it.
  if (status == kStatusOK && !IsVirtual()) ConfirmAt(NextReading());
  return status;
}
