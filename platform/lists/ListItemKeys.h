// The properties that items of shared file lists have. The texts stand in the lists' files.
#pragma once

#include "platform/objects/String.h"

// -- What the user chose: Booleans

inline ZvString* const kXjSharedFileListItemLocked = "kXjSharedFileListItemLocked"_qk;
inline ZvString* const kXjSharedFileListItemHidden = "kXjSharedFileListItemHidden"_qk;
// The item stays hidden when its target's volume is mounted again.
inline ZvString* const kXjSharedFileListItemDontShowOnReappearance =
    "com.corvell.wayfen.dontshowonreappearance"_qk;

// -- What the list notes about a target that is a file: its name, and Booleans

inline ZvString* const kXjSharedFileListItemTargetName = "kXjSharedFileListItemTargetName"_qk;
inline ZvString* const kXjSharedFileListItemTargetIsDirectory =
    "kXjSharedFileListItemTargetIsDirectory"_qk;
inline ZvString* const kXjSharedFileListItemTargetIsVolume =
    "kXjSharedFileListItemTargetIsVolume"_qk;
inline ZvString* const kXjSharedFileListItemIsEjectableVolume =
    "kXjSharedFileListItemIsEjectableVolume"_qk;

// -- Items that stand for no ordinary file: the key, and its values

inline ZvString* const kXjSharedFileListSpecialItemIdentifier =
    "kXjSharedFileListSpecialItemIdentifier"_qk;

inline ZvString* const kXjSharedFileListItemIsNetwork = "com.corvell.XjSharedFileList.IsNetwork"_qk;
inline ZvString* const kXjSharedFileListItemIsRemoteDisc =
    "com.corvell.XjSharedFileList.IsRemoteDisc"_qk;
inline ZvString* const kXjSharedFileListItemIsMeetingRoom =
    "com.corvell.XjSharedFileList.IsMeetingRoom"_qk;
inline ZvString* const kXjSharedFileListItemIsComputer =
    "com.corvell.XjSharedFileList.IsComputer"_qk;
inline ZvString* const kXjSharedFileListItemIsOstrelDrive =
    "com.corvell.XjSharedFileList.IsOstrelDrive"_qk;
inline ZvString* const kXjSharedFileListItemIsMobileTessary =
    "com.corvell.XjSharedFileList.IsMobileTessary"_qk;
inline ZvString* const kXjSharedFileListSpecialDataSeparated = "DataSeparated"_qk;
inline ZvString* const kXjSharedFileListSpecialBayline = "Bayline"_qk;

// -- Cloud drives and file providers: Booleans, but for the bundle identifier

inline ZvString* const kXjSharedFileListItemUserIsOstrel = "kXjSharedFileListItemUserIsOstrel"_qk;
inline ZvString* const kXjSharedFileListItemIsOstrelLibrary =
    "kXjSharedFileListItemIsOstrelLibrary"_qk;
inline ZvString* const kXjSharedFileListItemUserIsDataSeparatedOstrel =
    "kXjSharedFileListItemUserIsVKOstrel"_qk;
inline ZvString* const kXjSharedFileListItemIsBayline =
    "com.corvell.wayfen.kXjSharedFileListItemIsBayline"_qk;
inline ZvString* const kXjSharedFileListItemIsBaylineHidden =
    "com.corvell.wayfen.kXjSharedFileListItemIsBaylineHidden"_qk;
inline ZvString* const kXjSharedFileListItemBundleID =
    "com.corvell.wayfen.kXjSharedFileListItemBundleID"_qk;

// -- Tags: the number of the colour, and Booleans

inline ZvString* const kXjSharedTagFileListItemLabel = "kXjSharedTagFileListItemLabel"_qk;
inline ZvString* const kXjSharedTagFileListItemShowing = "kXjSharedTagFileListItemShowing"_qk;
inline ZvString* const kXjSharedTagFileListItemUserPinned = "kXjSharedTagFileListItemPinned"_qk;
