// The objects that the library takes and returns: strings, URLs, numbers, dates, data, collections,
// errors and icons.
//
// Objects count their references. What a function with Create or Copy in its name returns belongs
// to the caller, who gives it back with QkRelease; it is null when memory ran out. What a function
// with Get in its name returns is borrowed, and lives as long as the object that was asked.
//
// "Any object" is a `const void*`. Where an object is null or of another type than a function
// expects, the answer is null or 0. Only mutable data ever changes; any thread may use all else.
#pragma once

#include "tamsket/Export.h"

VK_BEGIN_C

typedef const VK_CLASS QkString* QkStringRef;
typedef const VK_CLASS QkURL* QkURLRef;
typedef const VK_CLASS QkNumber* QkNumberRef;
typedef const VK_CLASS QkBoolean* QkBooleanRef;
typedef const VK_CLASS QkDate* QkDateRef;
typedef const VK_CLASS QkData* QkDataRef;
typedef VK_CLASS QkData* QkMutableDataRef;
typedef const VK_CLASS QkUUID* QkUUIDRef;
typedef const VK_CLASS QkArray* QkArrayRef;
typedef const VK_CLASS QkDictionary* QkDictionaryRef;
typedef const VK_CLASS QkError* QkErrorRef;
typedef VK_CLASS QkFileSecurity* QkFileSecurityRef;
typedef VK_CLASS QkIcon* IconRef;

// A node: a file, a folder, a volume or a virtual item of the live graph (Node.h). In C++20 it is a
// WvNode (objects/Node.h).
typedef VK_CLASS OpaqueNodeRef* NodeRef;

// A place on the screen.
typedef struct VKPoint {
  int16_t v;  // down
  int16_t h;  // to the right
} VKPoint;

// -- Any object

VK_ENUM(QkTypeID){
    kQkTypeObject,  // of any other class: QkCopyValueForKey reads it
    kQkTypeNull,   kQkTypeString, kQkTypeBoolean,      kQkTypeNumber,     kQkTypeData,
    kQkTypeDate,   kQkTypeUUID,   kQkTypeArray,        kQkTypeDictionary, kQkTypeSet,
    kQkTypeURL,    kQkTypeError,  kQkTypeFileSecurity, kQkTypeLocale,     kQkTypeBundle,
};

// Stands for "nothing" where a collection needs an object.
VK_EXPORT extern VK_CLASS ZvNull* const kQkNull;

// Add and drop one reference; the object goes with the last one. Null is ignored.
VK_EXPORT void QkRetain(const void* object);
VK_EXPORT void QkRelease(const void* object);

// Whether the contents are equal; objects without contents equal only themselves. Two null
// pointers are equal.
VK_EXPORT bool QkEqual(const void* a, const void* b);

// kQkTypeNull also for a null pointer.
VK_EXPORT QkTypeID QkGetTypeID(const void* object);

// A named value of an object that has no functions of its own, such as a file type or a device.
// Null when the object has no value for the key.
VK_EXPORT const void* QkCopyValueForKey(const void* object, const char* key);

// -- Strings

// The bytes are UTF-8. Those that are not, as in some file names, are kept: QkStringGetBytes gives
// the same bytes back.
VK_EXPORT QkStringRef QkStringCreateWithBytes(const char* bytes, size_t length);

// A NUL follows the bytes. `length`, which may be null, receives their number without it.
VK_EXPORT const char* QkStringGetBytes(QkStringRef string, size_t* length);

// -- URLs

// The disk is not asked; a folder's URL only has a "/" at the end of its text. Null when the path
// does not begin with "/" or holds a NUL.
VK_EXPORT QkURLRef QkURLCreateWithFileSystemPath(QkStringRef path, bool isDirectory);

// Null when the URL names no file, or follows one that is gone.
VK_EXPORT QkStringRef QkURLCopyFileSystemPath(QkURLRef url);

// From and to percent-encoded text, as "file:///home/ann/My%20Files/". Null when the text is no
// absolute URL, or names a file of another machine.
VK_EXPORT QkURLRef QkURLCreateWithString(QkStringRef text);
VK_EXPORT QkStringRef QkURLCopyString(QkURLRef url);

// The resource key of an item's tags. Its value is an array of their names.
VK_EXPORT extern const QkStringRef kQkURLTagNamesKey;

// -- Numbers

VK_ENUM(QkNumberType){
    kQkNumberSInt8 = 1,    // int8_t
    kQkNumberSInt16 = 2,   // int16_t
    kQkNumberSInt32 = 3,   // int32_t
    kQkNumberSInt64 = 4,   // int64_t
    kQkNumberDouble = 13,  // double
};

// `value` points to a variable of the type. Null for a type that is not in the list.
VK_EXPORT QkNumberRef QkNumberCreate(QkNumberType type, const void* value);

// The value, whatever type the number was made with. As an integer it loses its fraction, and is
// the nearest one when it does not fit. A Boolean reads as 1 or 0.
VK_EXPORT int64_t QkNumberGetInt64(QkNumberRef number);
VK_EXPORT double QkNumberGetDouble(QkNumberRef number);

// There are no other Booleans: compare the pointers.
VK_EXPORT extern VK_CLASS QkBoolean* const kQkBooleanTrue;
VK_EXPORT extern VK_CLASS QkBoolean* const kQkBooleanFalse;

// -- Dates

// Seconds since 2001-01-01 00:00:00 UTC. Add the constant to get a Unix time.
typedef double QkAbsoluteTime;
VK_CONSTANT(int64_t, kQkAbsoluteTimeIntervalSince1970, 978307200);

VK_EXPORT QkDateRef QkDateCreate(QkAbsoluteTime time);
VK_EXPORT QkAbsoluteTime QkDateGetAbsoluteTime(QkDateRef date);

// -- Data and UUIDs

// Copies the bytes.
VK_EXPORT QkDataRef QkDataCreate(const void* bytes, size_t length);

// Empty data, for the functions that fill the caller's data. One thread at a time may use it.
VK_EXPORT QkMutableDataRef QkDataCreateMutable(void);

// The bytes of mutable data stay until it is filled again. They may be null when there are none.
VK_EXPORT const uint8_t* QkDataGetBytes(QkDataRef data);
VK_EXPORT size_t QkDataGetLength(QkDataRef data);

// A UUID has 16 bytes.
VK_EXPORT QkUUIDRef QkUUIDCreate(const uint8_t* bytes);
VK_EXPORT const uint8_t* QkUUIDGetBytes(QkUUIDRef uuid);

// -- Collections

// Retains the objects. Null when one of them is null.
VK_EXPORT QkArrayRef QkArrayCreate(const void* const* objects, size_t count);
VK_EXPORT size_t QkArrayGetCount(QkArrayRef array);
// Null for an index behind the last object.
VK_EXPORT const void* QkArrayGetObjectAtIndex(QkArrayRef array, size_t index);

// Retains keys and objects; of equal keys the last one counts. Null when one of them is null.
VK_EXPORT QkDictionaryRef QkDictionaryCreate(const void* const* keys, const void* const* objects,
                                             size_t count);
// Null when no key is equal to this one.
VK_EXPORT const void* QkDictionaryGetObjectForKey(QkDictionaryRef dictionary, const void* key);
// In no particular order.
VK_EXPORT QkArrayRef QkDictionaryCopyKeys(QkDictionaryRef dictionary);

// -- Errors

// The domain says what the code means. In "ZvOSStatusErrorDomain" it is a VKStatus. The codes of
// "ZvPOSIXErrorDomain" are the library's own numbers, of which some differ from errno.
VK_EXPORT QkStringRef QkErrorGetDomain(QkErrorRef error);
VK_EXPORT int64_t QkErrorGetCode(QkErrorRef error);

// -- Owner and permissions

// What an item is to get: owner, group and the permission bits of the mode. As with chown, -1
// leaves one of them as the item has it. The item's access list (ACL) stays.
VK_EXPORT QkFileSecurityRef QkFileSecurityCreate(uint32_t owner, uint32_t group, uint32_t mode);

// -- Icons

// The library draws nothing. An icon has names, by which a client finds it in the desktop's icon
// theme, or a picture of its own. Equal icons are one object while anyone holds it, so compare the
// pointers.

// The same as QkRetain and QkRelease.
VK_EXPORT void AcquireIconRef(IconRef icon);
VK_EXPORT void ReleaseIconRef(IconRef icon);

// Strings, the best name first. None when the icon has only a picture.
VK_EXPORT QkArrayRef VKIconCopyNames(IconRef icon);

// A PNG file, or null when the icon has only names. An icon may have its picture in several sizes.
// This is the largest; QkCopyValueForKey gives an array of all, the smallest first, for "pictures".
VK_EXPORT QkDataRef VKIconCopyPicture(IconRef icon);

// An icon that shows this PNG file. Null when the data are none.
VK_EXPORT IconRef VKIconCreateWithPicture(QkDataRef png);

VK_END_C
