#include <algorithm>
#include <array>
#include <string_view>

#include "foundation/Format.h"
#include "foundation/Property.h"
#include "fsaccess/items/URLInfo.h"

namespace {

struct PropertyName {
  Property code;
  std::string_view name;
};

// clang-format off
#define NAMED(code) {code, #code}
constexpr auto kPropertyNames = [] {
  auto names = std::to_array<PropertyName>({
    NAMED(prNullProperty),
    NAMED(prAliasTargetChanged),
    NAMED(prAppCanSetAppInMagnifyMode),
    NAMED(prAppCategories),
    NAMED(prAppHighResModeIsMagnified),
    NAMED(prApplicationVarnholmPolicy),
    NAMED(prArchitecturePreference),
    NAMED(prArchitecturesSupported),
    NAMED(prAttributeChanged),
    NAMED(prCachedLogicalSize),
    NAMED(prCachedLogicalTimeStamp),
    NAMED(prCachedPhysicalSize),
    NAMED(prCachedPhysicalTimeStamp),
    NAMED(prCanSetDozewellState),
    NAMED(prCanSetExtensionHidden),
    NAMED(prCanSetPrefersExternalGPU),
    NAMED(prCapacity),
    NAMED(prChildCount),
    NAMED(prCopyrightString),
    NAMED(prCreationDate),
    NAMED(prCreator),
    NAMED(prDataForkLogicalSize),
    NAMED(prDataForkPhysicalSize),
    NAMED(prDateAdded),
    NAMED(prDeepItemCount),
    NAMED(prDeepVisibleItemCount),
    NAMED(prDesktopIconSpatialLocation),
    NAMED(prDisplayName),
    NAMED(prDozewellIsDisabled),
    NAMED(prFastIconRef),
    NAMED(prFreeSpace),
    NAMED(prFSAttributes),
    NAMED(prGenerationCount),
    NAMED(prHasCustomIcon),
    NAMED(prHasScriptingTerminology),
    NAMED(prHeapSizes),
    NAMED(prHideInWayfenSidebar),
    NAMED(prIconRef),
    NAMED(prIconSpatialLocation),
    NAMED(prIgnoreOwnership),
    NAMED(prInlineProgress),
    NAMED(prIsAboutToUnmount),
    NAMED(prIsAlias),
    NAMED(prIsApplication),
    NAMED(prIsApplicationManaged),
    NAMED(prIsBaylineInSidebar),
    NAMED(prIsDataSeparatedOstrelInSidebar),
    NAMED(prIsDeviceBusy),
    NAMED(prIsDeviceOperationCancellable),
    NAMED(prIsExtensionHidden),
    NAMED(prIsFileShare),
    NAMED(prIsFolder),
    NAMED(prIsFullyFormed),
    NAMED(prIsLocked),
    NAMED(prIsMountedSharepoint),
    NAMED(prIsNoUnlink),
    NAMED(prIsOstrelInSidebar),
    NAMED(prIsOstrelLibraryInSidebar),
    NAMED(prIsPackage),
    NAMED(prIsPublishedFolder),
    NAMED(prIsResumableCopyTarget),
    NAMED(prIsScreenShare),
    NAMED(prIsStationery),
    NAMED(prIsSystemCompressed),
    NAMED(prIsSystemRestricted),
    NAMED(prIsTopLevelSharedItem),
    NAMED(prIsUbiquityFault),
    NAMED(prIsVisible),
    NAMED(prIsVolume),
    NAMED(prItemDecorations),
    NAMED(prItemGroupID),
    NAMED(prKind),
    NAMED(prKindWithoutPlatform),
    NAMED(prKwHighlight),
    NAMED(prKwHighlightID),
    NAMED(prLabel),
    NAMED(prLastUsedDate),
    NAMED(prLockedInSidebar),
    NAMED(prLogicalSize),
    NAMED(prLongVersion),
    NAMED(prModificationDate),
    NAMED(prName),
    NAMED(prNetworkComment),
    NAMED(prNetworkConnectionState),
    NAMED(prObjectIdentifier),
    NAMED(prObsoleteCachedLogicalSize),
    NAMED(prObsoleteCachedPhysicalSize),
    NAMED(prODSRequiresAsk),
    NAMED(prOldIconOrigin),
    NAMED(prOldLocation),
    NAMED(prOldViewStyle),
    NAMED(prOriginatorInfo),
    NAMED(prOstrelContainer),
    NAMED(prOstrelLastChangedByMe),
    NAMED(prOstrelLastShareEditor),
    NAMED(prOstrelSharePerson),
    NAMED(prOstrelSharePersonString),
    NAMED(prOwner),
    NAMED(prPath),
    NAMED(prPermissions),
    NAMED(prPhysicalSize),
    NAMED(prPrefersExternalGPU),
    NAMED(prProviderDownloadedState),
    NAMED(prPwAttributes),
    NAMED(prPwSortIdentifier),
    NAMED(prReclaimableSpace),
    NAMED(prRegionRestrictions),
    NAMED(prResolveOptions),
    NAMED(prResourceForkLogicalSize),
    NAMED(prResourceForkPhysicalSize),
    NAMED(prSecurityRef),
    NAMED(prServerUserName),
    NAMED(prSFLItem),
    NAMED(prShortVersion),
    NAMED(prSidebarIconRef),
    NAMED(prSidebarIndex),
    NAMED(prSortingGroup),
    NAMED(prSuggestedHeapSizes),
    NAMED(prSystemBuildVersion),
    NAMED(prSystemVersion),
    NAMED(prTagInstancesCount),
    NAMED(prTagIsDiscovered),
    NAMED(prTagShowsInSidebar),
    NAMED(prTrashItemOriginalLocation),
    NAMED(prTrashItemOriginalName),
    NAMED(prType),
    NAMED(prTypeIdentifier),
    NAMED(prUbiquityStatus),
    NAMED(prUbiquityTotalBytes),
    NAMED(prUbiquityTransferredBytes),
    NAMED(prUserAccess),
    NAMED(prUserGroups),
    NAMED(prVKStoreStatus),
    NAMED(prVolumeFormat),
    NAMED(prVolumeFormatString),
    NAMED(prVolumeUUID),
    NAMED(prVyIcon),
    NAMED(prWayfenComment),
    NAMED(prWayfenFlags),
    NAMED(prWayfenTagAndAttrs),
    NAMED(prWayfenTagAttrsLabel),
    NAMED(prXqSymbol),
    NAMED(prYBAuthenticated),
    NAMED(prZbType),
  });
  std::ranges::sort(names, {}, &PropertyName::code);
  return names;
}();
#undef NAMED
// clang-format on

}  // namespace

TString TQkURLInfo::PropertyToString(Property code) {
  const auto number = static_cast<uint32_t>(code);
  const auto found = std::ranges::lower_bound(kPropertyNames, code, {}, &PropertyName::code);
  if (found == kPropertyNames.end() || found->code != code)
    return Format("0x%x (%s)", number, OSTypeAsString(number));
  return Format((std::string(found->name) + " (%s)").c_str(), OSTypeAsString(number));
}
