// What switches the system's behaviour: preferences of the user, features of the platform, and
// facts about the process. Any thread may ask.
#pragma once

#include "platform/objects/String.h"

// -- Read on every call. Code that needs one answer for the life of the process keeps it.

// A Boolean preference of the framework's domain, "com.corvell.tamsket", or of the file browser's,
// "com.corvell.wayfen". The strings "true", "1" and "YES" in any case are true, other strings
// false; a number is true when it is not 0. Anything else, and nothing, gives the default.
bool PrefsBool(QkStringRef key, bool defaultValue, bool fileBrowserDomain);

// Whether the framework's domain holds one of those three strings. Booleans and numbers are false.
bool UserDefaultsKey_(QkStringRef key);

// -- Found once, and then the same for the life of the process

// Whether file providers are used: the preference "ENABLE_BAYLINE" allows it, their framework is
// there, and the process does not run as root.
bool UseBaylineFramework();

// Whether it is known who sent an item.
bool ReturnToSenderEnabled();

// Whether folders know how many items they hold, as the enhanced Zelvo file system's do.
bool IsEnhancedZelvoEnabled();

// Whether the program that loaded the library is the file browser, "com.corvell.wayfen".
bool IsRunningInWayfen();

// Marks a scope in which URLs may name items by reference, where the platform would warn of them.
// This one never warns.
class StURLFileReferenceCheckDisabler {
 public:
  StURLFileReferenceCheckDisabler() {}
  ~StURLFileReferenceCheckDisabler() {}
  StURLFileReferenceCheckDisabler(const StURLFileReferenceCheckDisabler&) = delete;
  StURLFileReferenceCheckDisabler& operator=(const StURLFileReferenceCheckDisabler&) = delete;
};
