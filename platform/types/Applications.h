// What the desktop knows about applications. Linux has no registry of them, so an application's
// categories are kept with the item, in a metadata attribute. Any thread may call.
#pragma once

#include "platform/items/URL.h"
#include "platform/objects/Collections.h"
#include "platform/objects/ErrorNumbers.h"

// An array of strings, which is empty for an application that has no categories.
ErrorNumber _XjCopyApplicationCategories(QkURLRef url, TRef<QkArrayRef>& categories);
// Null or an empty array removes them. EINVAL when the array holds anything but strings.
ErrorNumber _XjSetApplicationCategories(QkURLRef url, QkArrayRef categories);

// URL keys for switches that Linux does not have. No item has a value for them, which reads as
// false, and setting one fails with ENOTSUP.
inline ZvString* const _kQkURLApplicationNapIsDisabledKey = "_ZvURLApplicationNapIsDisabledKey"_qk;
inline ZvString* const _kQkURLCanSetApplicationNapIsDisabledKey =
    "_ZvURLCanSetApplicationNapIsDisabledKey"_qk;
inline ZvString* const _kQkURLApplicationPrefersExternalGPUKey =
    "_ZvURLApplicationPrefersExternalGPUKey"_qk;
inline ZvString* const _kQkURLCanSetApplicationPrefersExternalGPUKey =
    "_ZvURLCanSetApplicationPrefersExternalGPUKey"_qk;
inline ZvString* const kQkURLApplicationIsScriptableKey = "ZvURLApplicationIsScriptableKey"_qk;
// Nor does an application tell its regions (an array of country codes) or the state of its code.
inline ZvString* const _kQkURLApplicationSupportedRegionsKey =
    "_ZvURLApplicationSupportedRegionsKey"_qk;
inline ZvString* const _kQkURLApplicationHasSupportedFormatKey =
    "_ZvURLApplicationHasSupportedFormatKey"_qk;
inline ZvString* const _kQkURLApplicationIsPlaceholderKey = "_ZvURLApplicationIsPlaceholderKey"_qk;

// Places that are no items, and what the user calls them. Null for any other name.
inline ZvString* const kXjRemoteDiscRootCanonicalName = "RemoteDiscRoot"_qk;
inline ZvString* const kXjMeetingRoomCanonicalName = "MeetingRoom"_qk;
ZvString* XjDisplayNameForCanonicalName(QkStringRef name);

// For the process's own notification centre: the preference of DisplayName.h is to be read again.
inline ZvString* const kXjShowAllExtensionsChangedNotification =
    "com.corvell.Rivenset.ShowAllExtensionsChanged"_qk;
// For the distributed centre. Nothing on Linux throttles applications, so nobody posts it.
inline ZvString* const kXjNotificationVesperholtChange = "kXjNotificationVesperholtChange"_qk;
