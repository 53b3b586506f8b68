// Property lists: the values that a client gives a new item, each under its property code.
//
// A list holds one value for each code, of whatever type the client sets. A value is read back as
// the type that it was set as; kStatusWrongType says that it does not convert. kStatusNoValue
// stands for a missing list or output. A getter writes its output only when the answer is 0, unless
// its comment says otherwise.
//
// Any thread may retain and release a list, but only one at a time may use it. A call that is given
// a list together with a request reads it later: do not change it until the request has ended.
#pragma once

#include "tamsket/Core.h"
#include "tamsket/PropertyCodes.h"
#include "tamsket/Status.h"

typedef VK_CLASS OpaquePropertyListRef* PropertyListRef;

VK_BEGIN_C

// -- Lists

// An empty list with one reference, the caller's.
VK_EXPORT PropertyListRef NodeNewPropertyList(void);

// A list of its own with the same values.
VK_EXPORT PropertyListRef NodePropertyListCreateCopy(PropertyListRef list);

// Add and drop one reference; the list goes with the last one. Null is ignored. The first returns
// the list.
VK_EXPORT PropertyListRef NodePropertyListRetain(PropertyListRef list);
VK_EXPORT void NodePropertyListRelease(PropertyListRef list);
VK_EXPORT void NodeDisposePropertyList(PropertyListRef list);  // the same

// -- Getters. kStatusNoProperty says that the list has no value for the code.

VK_EXPORT VKStatus NodePropertyListGetAsBool(PropertyListRef list, VKProperty code, bool* value);
// Always writes 0 or 1: after a failure whether the variable was 0 before.
VK_EXPORT VKStatus NodePropertyListGetAsBoolean(PropertyListRef list, VKProperty code,
                                                uint8_t* value);
VK_EXPORT VKStatus NodePropertyListGetAsByte(PropertyListRef list, VKProperty code, uint8_t* value);
VK_EXPORT VKStatus NodePropertyListGetAsInt16(PropertyListRef list, VKProperty code,
                                              int16_t* value);
VK_EXPORT VKStatus NodePropertyListGetAsInt32(PropertyListRef list, VKProperty code,
                                              int32_t* value);
VK_EXPORT VKStatus NodePropertyListGetAsInt64(PropertyListRef list, VKProperty code,
                                              int64_t* value);
VK_EXPORT VKStatus NodePropertyListGetAsOSType(PropertyListRef list, VKProperty code,
                                               uint32_t* value);
VK_EXPORT VKStatus NodePropertyListGetAsQkAbsoluteTime(PropertyListRef list, VKProperty code,
                                                       QkAbsoluteTime* value);

// These four give a new reference, which the caller releases. The icon is null after a failure.
VK_EXPORT VKStatus NodePropertyListGetAsIconRef(PropertyListRef list, VKProperty code,
                                                IconRef* icon);
VK_EXPORT VKStatus NodePropertyListCopyAsQkString(PropertyListRef list, VKProperty code,
                                                  QkStringRef* string);
VK_EXPORT VKStatus NodePropertyListCopyAsQkData(PropertyListRef list, VKProperty code,
                                                QkDataRef* data);
VK_EXPORT VKStatus NodePropertyListCopyAsQkArray(PropertyListRef list, VKProperty code,
                                                 QkArrayRef* array);

// A new number of that type, which is an integer of 16, 32 or 64 bits: kStatusNoValue for another.
VK_EXPORT VKStatus NodePropertyListCopyAsQkNumber(PropertyListRef list, VKProperty code,
                                                  QkNumberRef* number, QkNumberType type);

// UTF-16 units, without a NUL. Set `length` to 0 first; it receives the number of units. When that
// exceeds the capacity, the answer is kStatusBufferTooSmall and the buffer stays as it is.
VK_EXPORT VKStatus NodePropertyListGetAsString(PropertyListRef list, VKProperty code,
                                               size_t capacity, size_t* length, uint16_t* buffer);

// The same for bytes, but the size is always written, and the capacity must not be 0.
VK_EXPORT VKStatus NodePropertyListGetAsData(PropertyListRef list, VKProperty code, size_t capacity,
                                             size_t* size, void* buffer);

// -- Setters. Each replaces the value that the list has for the code.

VK_EXPORT VKStatus NodePropertyListSetAsBool(PropertyListRef list, VKProperty code, bool value);
VK_EXPORT VKStatus NodePropertyListSetAsBoolean(PropertyListRef list, VKProperty code,
                                                uint8_t value);  // all but 0 is true
VK_EXPORT VKStatus NodePropertyListSetAsByte(PropertyListRef list, VKProperty code, uint8_t value);
VK_EXPORT VKStatus NodePropertyListSetAsInt16(PropertyListRef list, VKProperty code, int16_t value);
VK_EXPORT VKStatus NodePropertyListSetAsInt32(PropertyListRef list, VKProperty code, int32_t value);
VK_EXPORT VKStatus NodePropertyListSetAsInt64(PropertyListRef list, VKProperty code, int64_t value);
VK_EXPORT VKStatus NodePropertyListSetAsOSType(PropertyListRef list, VKProperty code,
                                               uint32_t value);
VK_EXPORT VKStatus NodePropertyListSetAsQkAbsoluteTime(PropertyListRef list, VKProperty code,
                                                       QkAbsoluteTime value);

// The list holds the object itself. It may be null.
VK_EXPORT VKStatus NodePropertyListSetAsIconRef(PropertyListRef list, VKProperty code,
                                                IconRef icon);
VK_EXPORT VKStatus NodePropertyListSetAsQkString(PropertyListRef list, VKProperty code,
                                                 QkStringRef string);
VK_EXPORT VKStatus NodePropertyListSetAsQkData(PropertyListRef list, VKProperty code,
                                               QkDataRef data);
VK_EXPORT VKStatus NodePropertyListSetAsQkArray(PropertyListRef list, VKProperty code,
                                                QkArrayRef array);

// Sets an integer of the number's type: 16, 32 or 64 bits. kStatusNoValue for other numbers.
VK_EXPORT VKStatus NodePropertyListSetAsQkNumber(PropertyListRef list, VKProperty code,
                                                 QkNumberRef number);

// These copy what they are given: UTF-16 units, and bytes.
VK_EXPORT VKStatus NodePropertyListSetAsString(PropertyListRef list, VKProperty code, size_t length,
                                               const uint16_t* units);
VK_EXPORT VKStatus NodePropertyListSetAsData(PropertyListRef list, VKProperty code, size_t size,
                                             const void* bytes);

// kStatusWrongType when the list has no value for the code.
VK_EXPORT VKStatus NodePropertyListRemoveValue(PropertyListRef list, VKProperty code);

VK_END_C
