// The names of the properties that items have. A property is a code of four characters.
//
// Behind each stands the type of its value, and "settable" where a client may change it. The
// functions of Properties.h that read and set the type end in these names:
//
//   bool, int16, int32, int64   ...AsBool, ...AsInt16, ...AsInt32, ...AsInt64
//   string, array, dictionary   ...AsQkString, ...AsQkArray, ...AsQkDictionary
//   date, icon, data, security  ...AsQkAbsoluteTime, ...AsIconRef, ...AsQkData, ...AsQkSecurity
//   code                        ...AsOSType: four characters, as those of a property
//   object                      ...AsZvObject: QkCopyValueForKey reads it by the keys in brackets
//   point                       GetNodePropertyAsPoint (Legacy.h)
//
// PropertyValues.h says what the numbers mean, where a name such as kLabelRed stands for them.
#pragma once

#include "tamsket/Export.h"

// What functions take: one of these codes, or any other that a folder's store holds.
typedef uint32_t VKProperty;

VK_ENUM(VKPropertyCode){
    prNullProperty = 0,

    // -- Names
    prName = VK_CODE('p', 'n', 'a', 'm'),                   // string, settable
    prDisplayName = VK_CODE('d', 'n', 'a', 'm'),            // string: without a hidden extension
    prIsExtensionHidden = VK_CODE('h', 'e', 'x', 't'),      // bool, settable
    prCanSetExtensionHidden = VK_CODE('c', 's', 'e', 'h'),  // bool
    prPath = VK_CODE('p', 'a', 't', 'h'),                   // string
    prObjectIdentifier = VK_CODE('o', 'b', 'j', 'd'),       // string; a new name does not change it

    // -- What the item is
    prKind = VK_CODE('k', 'i', 'n', 'd'),                   // string, as the user reads it
    prKindWithoutPlatform = VK_CODE('k', 'i', 'p', 'l'),    // string: the same; events name it
    prTypeIdentifier = VK_CODE('z', 'b', 'i', 'd'),         // string: a MIME type
    prZbType = VK_CODE('z', 'b', 't', 'p'),                 // object: the type ["identifier"]
    prIsFolder = VK_CODE('i', 's', 'f', 'l'),               // bool
    prIsPackage = VK_CODE('i', 's', 'p', 'k'),              // bool: a folder that looks like a file
    prIsApplication = VK_CODE('i', 's', 'a', 'p'),          // bool
    prIsVolume = VK_CODE('v', 'o', 'l', 'm'),               // bool
    prIsAlias = VK_CODE('i', 's', 'a', 'l'),                // bool: an alias or a symlink
    prIsVisible = VK_CODE('v', 's', 'b', 'l'),              // bool, settable
    prIsResumableCopyTarget = VK_CODE('r', 's', 'm', 'c'),  // bool: its copy can be resumed
    prInlineProgress = VK_CODE('i', 'n', 'p', 'r'),         // dictionary (InlineProgress.h)

    // -- Dates. One that is not known is kMissingDate, unless it says otherwise.
    prCreationDate = VK_CODE('a', 's', 'c', 'd'),      // date, settable; 0 where none is kept
    prModificationDate = VK_CODE('m', 'o', 'd', 'd'),  // date, settable
    prDateAdded = VK_CODE('p', 'A', 'd', 'd'),         // date it was added; 1904-01-01 on Linux
    prLastUsedDate = VK_CODE('l', 'u', 'd', 't'),      // date

    // -- Sizes in bytes, and counts. A folder has those of everything in it, once it was sized;
    // until then they are kSizeUnknown.
    prLogicalSize = VK_CODE('l', 'o', 'g', 's'),           // int64
    prPhysicalSize = VK_CODE('p', 'h', 'y', 's'),          // int64: what it takes on the disk
    prDeepItemCount = VK_CODE('d', 'c', 'n', 't'),         // int64: with the folder itself
    prDeepVisibleItemCount = VK_CODE('d', 'v', 'c', 't'),  // int64
    // These four are only those of a file; for a folder they stay kSizeUnknown.
    prDataForkLogicalSize = VK_CODE('d', 'a', 't', 's'),       // int64
    prDataForkPhysicalSize = VK_CODE('d', 'a', 'p', 's'),      // int64
    prResourceForkLogicalSize = VK_CODE('r', 'e', 's', 's'),   // int64
    prResourceForkPhysicalSize = VK_CODE('r', 'e', 'p', 's'),  // int64
    prChildCount = VK_CODE('c', 'h', 'c', 't'),                // int64: direct children only

    // -- Owner, rights and locks
    prOwner = VK_CODE('o', 'w', 'n', 'r'),        // int32, settable: a user ID
    prUserGroups = VK_CODE('u', 's', 'g', 'r'),   // int32, settable: a group ID
    prPermissions = VK_CODE('p', 'r', 'v', 's'),  // int16, settable: the mode, as for chmod
    prSecurityRef = VK_CODE('p', 'r', 'S', 'c'),  // security, settable: these three and the ACL
    prUserAccess = VK_CODE('u', 's', 'a', 'c'),   // int16: kUserMayRead...
    prIsLocked = VK_CODE('a', 's', 'l', 'k'),     // bool, settable

    // -- Icons
    prIconRef = VK_CODE('i', 'c', 'o', 'n'),         // icon, settable
    prHasCustomIcon = VK_CODE('c', 'i', 'c', 'n'),   // bool
    prSidebarIconRef = VK_CODE('s', 'b', 'i', 'c'),  // icon
    prVyIcon = VK_CODE('v', 'y', 'i', 'c'),          // object ["icon", "symbol", "decorations"]
    prXqSymbol = VK_CODE('x', 'q', 'y', 'm'),        // object: a one-coloured icon ["name"]

    // -- Comments, labels and tags
    prWayfenComment = VK_CODE('c', 'm', 'm', 't'),      // string, settable
    prLabel = VK_CODE('l', 'a', 'b', 'l'),              // int16, settable: kLabelRed...
    prWayfenTagAndAttrs = VK_CODE('f', 't', 'a', 't'),  // array, settable: the tags (Tags.h)
    // The same to read. It sets both: an array of such an array and the number of a label.
    prWayfenTagAttrsLabel = VK_CODE('f', 't', 'g', 'l'),  // array, settable

    // -- Versions of applications, documents and fonts
    prShortVersion = VK_CODE('s', 'h', 'v', 'r'),     // string
    prLongVersion = VK_CODE('v', 'e', 'r', 's'),      // string
    prSystemVersion = VK_CODE('s', 'y', 'v', 'r'),    // string
    prCopyrightString = VK_CODE('c', 'p', 'r', 's'),  // string

    // -- Applications
    prAppCategories = VK_CODE('a', 'p', 'c', 't'),              // array of strings, settable
    prIsApplicationManaged = VK_CODE('a', 'p', 'p', 'm'),       // bool, of a search hit
    prApplicationVarnholmPolicy = VK_CODE('h', 'v', 'p', 'y'),  // int16: PolicyOf (Sources.h)

    // -- The volume of the item
    prCapacity = VK_CODE('c', 'a', 'p', 'a'),            // int64
    prFreeSpace = VK_CODE('f', 'r', 's', 'p'),           // int64
    prVolumeFormat = VK_CODE('v', 'f', 'm', 't'),        // int16: kVolumeFormatNative...
    prVolumeFormatString = VK_CODE('v', 's', 't', 'r'),  // string: the file system
    prVolumeUUID = VK_CODE('v', 'u', 'i', 'd'),          // string
    prSystemBuildVersion = VK_CODE('s', 'y', 'b', 'v'),  // string, of the system installed on it
    prIsAboutToUnmount = VK_CODE('a', 'u', 'm', 't'),    // bool

    // -- The folder's store (PropertyStore.h)
    prIconSpatialLocation = VK_CODE('I', 'l', 'o', 'c'),         // data, settable: NodeSpatialData
    prDesktopIconSpatialLocation = VK_CODE('d', 'i', 'l', 'c'),  // data, settable: NodeSpatialData
    prVKStoreStatus = VK_CODE('v', 'k', 's', 't'),               // int32, settable: kVKStore...

    // -- The trash
    prTrashItemOriginalLocation = VK_CODE('p', 't', 'b', 'L'),  // string: the folder it was in
    prTrashItemOriginalName = VK_CODE('p', 't', 'b', 'N'),      // string

    // -- The sidebar
    prSidebarIndex = VK_CODE('s', 'b', 'i', 'x'),         // int32: the place in its list
    prHideInWayfenSidebar = VK_CODE('i', 'v', 's', 'b'),  // bool, settable
    prLockedInSidebar = VK_CODE('l', 'o', 's', 'b'),      // bool, settable: cannot be removed
    prTagShowsInSidebar = VK_CODE('t', 's', 'b', 'r'),    // bool, settable
    prTagIsDiscovered = VK_CODE('t', 'd', 's', 'c'),      // bool: found on an item
    prTagInstancesCount = VK_CODE('t', 'c', 'n', 't'),    // int64: how many items bear it
    prSFLItem = VK_CODE('s', 'f', 'l', 'i'),              // object: the entry in its list

    // -- What an entry of the sidebar leads to
    prIsPublishedFolder = VK_CODE('s', 'h', 'f', 'l'),               // bool: shared on the network
    prIsOstrelInSidebar = VK_CODE('o', 's', 't', 'l'),               // bool: the cloud drive
    prIsDataSeparatedOstrelInSidebar = VK_CODE('d', 'c', 'l', 'd'),  // bool: a managed cloud drive
    prIsOstrelLibraryInSidebar = VK_CODE('o', 's', 'a', 'p'),        // bool: the files of a program
    prIsBaylineInSidebar = VK_CODE('y', 'b', 's', 'd'),              // bool: a file provider

    // -- Searches and their hits
    prPwSortIdentifier = VK_CODE('p', 'w', 'S', 'i'),  // int64: how well the hit matches
    prItemGroupID = VK_CODE('i', 'g', 'r', 'p'),       // int16
    prGenerationCount = VK_CODE('g', 'n', 'c', 't'),   // int32, of a search

    // -- Servers and shares
    prNetworkConnectionState = VK_CODE('n', 't', 'c', 's'),  // int32: kNetworkConnected...
    prServerUserName = VK_CODE('s', 'v', 'u', 'n'),          // string: who is connected
    prNetworkComment = VK_CODE('n', 'w', 'c', 't'),          // string
    prSortingGroup = VK_CODE('s', 't', 'g', 'r'),            // int32
    prIsFileShare = VK_CODE('i', 's', 'f', 's'),             // bool
    prIsScreenShare = VK_CODE('i', 's', 's', 's'),           // bool
    prIsMountedSharepoint = VK_CODE('m', 's', 'r', 'p'),     // bool
    prODSRequiresAsk = VK_CODE('r', 'e', 'q', 'a'),          // bool: the owner has to agree

    // -- Media devices
    prIsDeviceBusy = VK_CODE('p', 'd', 'b', 's'),                  // bool
    prIsDeviceOperationCancellable = VK_CODE('p', 'd', 'c', 'l'),  // bool

    // -- File providers and the cloud drive. The functions in brackets are those of Sources.h. A
    // person has the keys "givenName", "familyName", "middleName", "namePrefix", "nameSuffix" and
    // "nickname".
    prUbiquityStatus = VK_CODE('u', 'b', 'q', 't'),           // int64: kCloudUploading...
    prProviderDownloadedState = VK_CODE('d', 'w', 'l', 'd'),  // bool: true when NOT downloaded
    prIsUbiquityFault = VK_CODE('u', 'f', 'l', 't'),          // bool: the contents are elsewhere
    prItemDecorations = VK_CODE('d', 'e', 'c', 'r'),          // array [VKGetDecoration]
    prIsTopLevelSharedItem = VK_CODE('s', 'h', 't', 'p'),     // bool: not through a folder above
    prOstrelSharePerson = VK_CODE('i', 's', 'h', 'p'),        // object: the person who shares it
    prOstrelSharePersonString = VK_CODE('i', 's', 'h', 's'),  // string: the same of a search hit
    prOstrelLastShareEditor = VK_CODE('l', 's', 'e', 'd'),    // object: the person who changed it
    prOstrelLastChangedByMe = VK_CODE('l', 's', 'm', 'e'),    // bool
    prKwHighlight = VK_CODE('k', 'w', 'h', 'l'),              // object [VKGetHighlight]
    prKwHighlightID = VK_CODE('k', 'w', 'h', 'i'),            // string: kStatusPending without one
    prOriginatorInfo = VK_CODE('o', 'r', 'i', 'g'),           // object: sender [VKGetAttributes]

    // -- The legacy information that travels with an item
    prType = VK_CODE('a', 's', 't', 'y'),           // code, settable for files
    prCreator = VK_CODE('f', 'c', 'r', 't'),        // code, settable for files
    prIsStationery = VK_CODE('p', 's', 'p', 'd'),   // bool, settable: opening it makes a copy
    prWayfenFlags = VK_CODE('f', 'f', 'l', 'g'),    // int16: kWayfenIsAlias...
    prOldViewStyle = VK_CODE('o', 'l', 'v', 's'),   // int16
    prOldLocation = VK_CODE('o', 'l', 'o', 'c'),    // point
    prOldIconOrigin = VK_CODE('o', 'l', 'i', 'o'),  // point

    // -- Without a value. Events name these four when something has changed:
    prAliasTargetChanged = VK_CODE('a', 'l', 't', 'g'),
    prAttributeChanged = VK_CODE('h', 't', 'c', 'h'),  // a metadata attribute without a code
    prIsFullyFormed = VK_CODE('p', 'F', 'r', 'm'),     // kNodeIsFullyFormed
    prYBAuthenticated = VK_CODE('y', 'b', 'a', 'u'),   // whether a provider wants a login
    // and tasks these two:
    prPwAttributeRequest = VK_CODE('p', 'w', 'a', 't'),
    prResolveOptions = VK_CODE('r', 's', 'o', 'p'),

    // -- The library's own: the sizes of folders, and the date that they belong to
    prCachedLogicalSize = VK_CODE('l', 'g', '1', 'S'),           // int64
    prCachedLogicalTimeStamp = VK_CODE('m', 'o', 'D', 'D'),      // date
    prCachedPhysicalSize = VK_CODE('p', 'h', '1', 'S'),          // int64
    prCachedPhysicalTimeStamp = VK_CODE('m', 'o', 'd', 'D'),     // date
    prObsoleteCachedLogicalSize = VK_CODE('l', 'o', 'g', 'S'),   // int64
    prObsoleteCachedPhysicalSize = VK_CODE('p', 'h', 'y', 'S'),  // int64

    // -- Never with a value on Linux. They read as false, 0 or null, or not at all.
    prAppCanSetAppInMagnifyMode = VK_CODE('a', 'm', 'a', 'g'),
    prAppHighResModeIsMagnified = VK_CODE('a', 'h', 'r', 'm'),
    prArchitecturePreference = VK_CODE('a', 'r', 'c', 'h'),
    prArchitecturesSupported = VK_CODE('a', 'r', 's', 'u'),
    prCanSetDozewellState = VK_CODE('c', 's', 'a', 'n'),
    prCanSetPrefersExternalGPU = VK_CODE('c', 's', 'g', 'p'),
    prContact = VK_CODE('c', 'o', 'c', 't'),
    prDozewellIsDisabled = VK_CODE('a', 'p', 'n', 'd'),
    prFastIconRef = VK_CODE('f', 'i', 'c', 'n'),
    prFSAttributes = VK_CODE('a', 't', 't', 'r'),
    prHasScriptingTerminology = VK_CODE('h', 's', 'c', 'r'),
    prHeapSizes = VK_CODE('h', 'p', 's', 'z'),
    prIgnoreOwnership = VK_CODE('i', 'g', 'o', 'w'),
    prIsNoUnlink = VK_CODE('u', 'n', 'l', 'k'),
    prIsSystemCompressed = VK_CODE('c', 'o', 'm', 'p'),
    prIsSystemRestricted = VK_CODE('s', 'y', 's', 'r'),
    prOstrelContainer = VK_CODE('c', 'o', 'n', 't'),
    prPrefersExternalGPU = VK_CODE('e', 'g', 'p', 'u'),
    prPwAttributes = VK_CODE('m', 'd', 'a', 't'),
    prReclaimableSpace = VK_CODE('r', 'e', 's', 'p'),
    prRegionRestrictions = VK_CODE('r', 'r', 's', 't'),
    prSuggestedHeapSizes = VK_CODE('s', 'h', 'p', 's'),
    prUbiquityTotalBytes = VK_CODE('u', 'b', 'q', 'b'),
    prUbiquityTransferredBytes = VK_CODE('u', 'b', 't', 'b'),
};
