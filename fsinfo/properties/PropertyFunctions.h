// The getters and setters that the rows of the property table name. Each is defined with its
// subject, and returns a status.
#pragma once

#include "fsinfo/FSInfo.h"

struct PropertyRead {
  const TFSInfo& record;
  TPropertyReference& value;
  const TFSInfo::Volume& volume;  // may be null
  NodeRequestOptions options;
  bool& changed;

  bool IsCachedOnly() const { return HasAny(options, kCachedOnly); }

  // Writes the value. `status` is the answer unless the caller's storage cannot take it.
  template <class T>
  int32_t Answer(const T& answer, int32_t status = kStatusOK) const {
    const int32_t written = value.SetAs(answer);
    return written ? written : status;
  }
};

struct PropertyWrite {
  TFSInfo& record;
  const TPropertyReference& value;
  const TFSInfo::Volume& volume;  // may be null
  NodeRequestOptions options;

  // Hands the value to `set` as a T, unless it is none.
  template <class T, class Setter>
  int32_t With(const Setter& set, const PropertyResult<T>& fallback = {}) const {
    const auto [given, status] = value.As<T>(fallback);
    return status ? status : set(given);
  }
};

using PropertyGetter = int32_t(const PropertyRead&);
using PropertySetter = int32_t(const PropertyWrite&);

namespace PropertyFunctions {

// properties/DatesAndSizes.cpp
PropertyGetter GetLogicalSize, GetPhysicalSize, GetDeepItemCount, GetDeepVisibleItemCount,
    GetFlatItemCount;
PropertySetter SetCreationDate, SetModificationDate;

// properties/VolumeProperties.cpp
PropertyGetter GetCapacity, GetFreeSpace, GetReclaimableSpace, GetVolumeFormat,
    GetVolumeFormatString, GetSystemBuildVersion, GetAboutToUnmount, GetVolUUID, GetIgnoreOwnership;
PropertySetter SetIgnoreOwnership;

// properties/LegacyInformation.cpp
PropertySetter SetType, SetCreator, SetIsStationery;

// properties/Access.cpp
PropertySetter SetOwner, SetUserGroups, SetMode, SetPermissions, SetIsLocked;

// properties/Attributes.cpp
PropertyGetter CanSetExtensionHidden, GetGenerationCount;
PropertySetter SetIsVisible, SetIsExtensionHidden;

// types/
PropertyGetter GetKindWithoutPlatformString, GetTypeIdentifierString, GetZbType, GetShortVersion,
    GetLongVersion, GetSystemVersion, GetCopyrightString;
PropertyGetter GetAppCategories, GetDozewellIsDisabled, GetAppCanSetDozewellState,
    IsApplicationManaged, GetApplicationHvlPolicy, PrefersExternalGPU, HasScriptingTerminology;
PropertySetter SetAppCategories, SetDozewellIsDisabled, SetPrefersExternalGPU;

// icons/
PropertyGetter GetIconRef, GetSidebarIconRef, GetVyIcon, GetXqSymbol;
PropertySetter SetIconRef;

// metadata/
PropertyGetter GetLastUsedDate, GetItemGroupID, GetMenuRelevance, GetTagsAndAttributes;
PropertySetter SetLabel, SetTagsAndAttributes, SetTagsAndAttributesLabel;

// lists/
PropertyGetter IsHiddenInSidebar, IsLockedInSidebar, GetTagShowInSidebar, GetSFLItem;
PropertySetter SetHiddenInSidebar, SetLockedInSidebar, SetTagShowInSidebar;
PropertyGetter SupportsFileSharing, SupportsScreenSharing, IsMountedSharepoint, RequiresAsk,
    GetSortingGroup, GetNetworkConnectionState, GetServerUserName, GetNetworkComment, GetContact;

// cloud/
PropertyGetter GetUbiquityStatus, GetDownloadedState, GetUbiquityFault, GetOstrelSharePerson,
    GetOstrelSharePersonString, GetOstrelLastEditor, GetKwHighlight, GetKwHighlightID,
    GetOriginatorInfo, GetOstrelLastModifiedByMe, GetIsTopLevelSharedItem, GetItemDecorations;

}  // namespace PropertyFunctions
