/*
 * Gives C clients a property list: a counted handle on a map from property codes to typed values.
 * Getters and setters wrap the handle in ListValues and pass it to shared templates, so a function
 * here mainly picks the type to read or store. A new list or copy starts with one reference, and
 * it and each successful retain need one release; the last release deletes the list. A null list
 * is answered with a null result or kStatusNoValue.
 */
#include "tamsket/PropertyList.h"

#include "api/TypedValues.h"
#include "foundation/PropertyList.h"
#include "foundation/RefCount.h"

// -- Lists

PropertyListRef NodeNewPropertyList() {
  return Entry([] { return ToNodePropertyListRef(new PropertyList); });
}

PropertyListRef NodePropertyListCreateCopy(PropertyListRef list) {
  return Entry([&]() -> PropertyListRef {
    if (!list) return nullptr;
    // The map itself is copied, not the shared pointer to it. Sharing fMap would make a later set
    // on one list show up in the other.
    auto map = std::make_shared<PropertyMap>(*ToPropertyList(list)->fMap);
    return ToNodePropertyListRef(new PropertyList{std::move(map)});
  });
}

// Hands back the same pointer, not a second list. The result is null if the list is null or
// TRefCount::Retain returns false, so a caller holds a new reference only when the result is not
// null.
PropertyListRef NodePropertyListRetain(PropertyListRef list) {
  return Entry(
      [&] { return list && TRefCount::Retain(ToPropertyList(list)->fCount) ? list : nullptr; });
}

void NodePropertyListRelease(PropertyListRef list) {
  Entry([&] {
    // Only the call for which Release returns true deletes the list. The map is held by a shared
    // pointer, so it goes with the list unless someone else still holds it.
    if (list && TRefCount::Release(ToPropertyList(list)->fCount)) delete ToPropertyList(list);
  });
}

// Drops one reference like any release, so a list that was retained elsewhere outlives this call.
void NodeDisposePropertyList(PropertyListRef list) {
  NodePropertyListRelease(list);
}

// -- Getters

VKStatus NodePropertyListGetAsBool(PropertyListRef list, VKProperty code, bool* value) {
  return Get<bool>(ListValues{list}, code, value);
}

VKStatus NodePropertyListGetAsBoolean(PropertyListRef list, VKProperty code, uint8_t* value) {
  // The lookup leaves the byte alone when the value has another type, so it is made 0 or 1
  // beforehand. A caller's 5 comes back as 1 together with kStatusWrongType.
  if (value) *value = *value != 0;
  return Get<bool>(ListValues{list}, code, value);
}

// The stored type has to match. A 7 that was set as an int32 is not narrowed to a byte: the answer
// is kStatusWrongType and the output keeps its old content.
VKStatus NodePropertyListGetAsByte(PropertyListRef list, VKProperty code, uint8_t* value) {
  return Get<uint8_t>(ListValues{list}, code, value);
}

VKStatus NodePropertyListGetAsInt16(PropertyListRef list, VKProperty code, int16_t* value) {
  return Get<int16_t>(ListValues{list}, code, value);
}

VKStatus NodePropertyListGetAsInt32(PropertyListRef list, VKProperty code, int32_t* value) {
  return Get<int32_t>(ListValues{list}, code, value);
}

VKStatus NodePropertyListGetAsInt64(PropertyListRef list, VKProperty code, int64_t* value) {
  return Get<int64_t>(ListValues{list}, code, value);
}

VKStatus NodePropertyListGetAsOSType(PropertyListRef list, VKProperty code, uint32_t* value) {
  return Get<uint32_t>(ListValues{list}, code, value);
}

VKStatus NodePropertyListGetAsQkAbsoluteTime(PropertyListRef list, VKProperty code,
                                             QkAbsoluteTime* value) {
  return Get<QkAbsoluteTime>(ListValues{list}, code, value);
}

VKStatus NodePropertyListGetAsIconRef(PropertyListRef list, VKProperty code, IconRef* icon) {
  // Goes through Copy instead of Get, which shows on a mismatch: the icon is then null, where the
  // string getter leaves the old pointer in place.
  return Copy(ListValues{list}, code, icon);
}

VKStatus NodePropertyListCopyAsQkString(PropertyListRef list, VKProperty code,
                                        QkStringRef* string) {
  // A stored null counts as a value and gives kStatusOK with a null string, so success alone does
  // not mean there is an object.
  return Get<TRef<QkStringRef>>(ListValues{list}, code, string);
}

VKStatus NodePropertyListCopyAsQkData(PropertyListRef list, VKProperty code, QkDataRef* data) {
  return Get<TRef<QkDataRef>>(ListValues{list}, code, data);
}

VKStatus NodePropertyListCopyAsQkArray(PropertyListRef list, VKProperty code, QkArrayRef* array) {
  return Get<TRef<QkArrayRef>>(ListValues{list}, code, array);
}

VKStatus NodePropertyListCopyAsQkNumber(PropertyListRef list, VKProperty code, QkNumberRef* number,
                                        QkNumberType type) {
  return CopyNumber(ListValues{list}, code, number, type);
}

VKStatus NodePropertyListGetAsString(PropertyListRef list, VKProperty code, size_t capacity,
                                     size_t* length, uint16_t* buffer) {
  // Capacity and length count 16-bit units, not bytes. For "abc" and a capacity of 2 the answer is
  // kStatusBufferTooSmall with a length of 3.
  return GetText(ListValues{list}, code, capacity, length, buffer);
}

VKStatus NodePropertyListGetAsData(PropertyListRef list, VKProperty code, size_t capacity,
                                   size_t* size, void* buffer) {
  // Refused before the lookup, so the size cannot be asked for with no buffer. A buffer that is
  // merely too small does tell it, in bytes: "abc" needs 6.
  if (capacity == 0 || !buffer) return kStatusNoValue;
  return GetBytes(ListValues{list}, code, capacity, size, buffer);
}

// -- Setters

VKStatus NodePropertyListSetAsBool(PropertyListRef list, VKProperty code, bool value) {
  return Set(ListValues{list}, code, value);
}

VKStatus NodePropertyListSetAsBoolean(PropertyListRef list, VKProperty code, uint8_t value) {
  // The comparison turns the byte into a bool, so the value is stored as a bool and 5 counts as
  // true. Passing the byte on would store what SetAsByte stores.
  return Set(ListValues{list}, code, value != 0);
}

VKStatus NodePropertyListSetAsByte(PropertyListRef list, VKProperty code, uint8_t value) {
  return Set(ListValues{list}, code, value);
}

VKStatus NodePropertyListSetAsInt16(PropertyListRef list, VKProperty code, int16_t value) {
  return Set(ListValues{list}, code, value);
}

VKStatus NodePropertyListSetAsInt32(PropertyListRef list, VKProperty code, int32_t value) {
  return Set(ListValues{list}, code, value);
}

VKStatus NodePropertyListSetAsInt64(PropertyListRef list, VKProperty code, int64_t value) {
  return Set(ListValues{list}, code, value);
}

VKStatus NodePropertyListSetAsOSType(PropertyListRef list, VKProperty code, uint32_t value) {
  return Set(ListValues{list}, code, value);
}

VKStatus NodePropertyListSetAsQkAbsoluteTime(PropertyListRef list, VKProperty code,
                                             QkAbsoluteTime value) {
  return Set(ListValues{list}, code, value);
}

VKStatus NodePropertyListSetAsIconRef(PropertyListRef list, VKProperty code, IconRef icon) {
  return SetObjectOrNull(ListValues{list}, code, icon);
}

VKStatus NodePropertyListSetAsQkString(PropertyListRef list, VKProperty code, QkStringRef string) {
  // Null is stored as a value, but an object of another type, such as a boolean passed as a
  // string, is refused with kStatusNoValue.
  return SetObjectOrNull(ListValues{list}, code, string);
}

VKStatus NodePropertyListSetAsQkData(PropertyListRef list, VKProperty code, QkDataRef data) {
  return SetObjectOrNull(ListValues{list}, code, data);
}

VKStatus NodePropertyListSetAsQkArray(PropertyListRef list, VKProperty code, QkArrayRef array) {
  return SetObjectOrNull(ListValues{list}, code, array);
}

VKStatus NodePropertyListSetAsQkNumber(PropertyListRef list, VKProperty code, QkNumberRef number) {
  // Unlike the object setters, this one refuses null. A fraction such as 0.5 is refused too, both
  // with kStatusNoValue.
  return SetNumber(ListValues{list}, code, number);
}

VKStatus NodePropertyListSetAsString(PropertyListRef list, VKProperty code, size_t length,
                                     const uint16_t* units) {
  return SetText(ListValues{list}, code, length, units);
}

VKStatus NodePropertyListSetAsData(PropertyListRef list, VKProperty code, size_t size,
                                   const void* bytes) {
  // Null bytes are accepted when the size is 0, which stores an empty value; with a size of 1 they
  // give kStatusNoValue.
  return SetBytes(ListValues{list}, code, size, bytes);
}

VKStatus NodePropertyListRemoveValue(PropertyListRef list, VKProperty code) {
  return Entry([&] {
    if (!list) return kStatusNoValue;
    // The erase gives the number of entries removed, 0 or 1. A code that is not in the list is
    // therefore told as kStatusWrongType, not as the kStatusNoProperty a getter gives.
    return ToPropertyList(list)->fMap->erase(Property{code}) ? kStatusOK : kStatusWrongType;
  });
}
