// Which C++ type belongs to which kind of property value.
#pragma once

#include <concepts>
#include <type_traits>

#include "foundation/Blob.h"
#include "foundation/OptionSets.h"
#include "foundation/Property.h"
#include "foundation/PropertyKind.h"
#include "foundation/String.h"
#include "platform/files/FileSecurity.h"
#include "platform/icons/Icon.h"
#include "platform/items/URL.h"
#include "platform/objects/Collections.h"
#include "platform/objects/DateConversion.h"
#include "platform/objects/Point.h"
#include "platform/objects/ServiceHandles.h"
#include "platform/objects/Values.h"

class TReferenceCounted;

template <class... T>
struct PropertyTypeList {
  template <class U>
  static constexpr bool kHas = (std::same_as<U, T> || ...);

  // The place of the type itself, else that of the last pointer it converts to: a ZvString* is a
  // string before it is just an object. Else 0.
  template <class U>
  static consteval uint32_t PlaceOf() {
    uint32_t place = 0;
    uint32_t next = 0;
    const auto test = [&](bool fits) {
      if (fits) place = next;
      ++next;
    };
    if constexpr (kHas<U>) {
      (test(std::same_as<U, T>), ...);
    } else if constexpr (std::is_pointer_v<U>) {
      (test(std::is_pointer_v<T> && std::convertible_to<U, T>), ...);
    }
    return place;
  }
};

// In the order of the kinds. An object is named by its pointer, held or not.
using PropertyTypes =
    PropertyTypeList<void, bool, uint8_t, int16_t, int32_t, int64_t, uint32_t, QkAbsoluteTime,
                     Point, UTCDateTime, IconRef, Blob, ZvObject*, TString, QkStringRef,
                     QkNumberRef, QkDataRef, QkDictionaryRef, QkURLRef, QkArrayRef,
                     QkFileSecurityRef, TReferenceCounted*, NodeNotificationOptions, Property,
                     NodeRequestOptions, NodeVKStoreStatus, VKSablewickFlags>;

// The type without its holder.
template <class T>
struct HeldType {
  using type = T;
};
template <class T>
struct HeldType<TRef<T>> {
  using type = T;
};
template <class T>
struct HeldType<TAutoRef<T>> {
  using type = T;
};
template <>
struct HeldType<long long> {  // the other name of 64 bits
  using type = int64_t;
};

template <class T>
inline constexpr auto kPropertyKindOf =
    static_cast<PropertyKind>(PropertyTypes::PlaceOf<typename HeldType<T>::type>());

// What a value can be made of.
template <class T>
concept PropertyType = (kPropertyKindOf<T> != PropertyKind::Empty);

// What a value can be read as, and have written into it. Boxes and blobs have functions of their
// own.
template <class T>
concept ConvertiblePropertyType =
    PropertyType<T> && !std::same_as<T, Blob> && (kPropertyKindOf<T> != PropertyKind::Box);

// Those of them with a natural "none": null, or the empty string.
template <class T>
concept ObjectPropertyType = ConvertiblePropertyType<T> &&
                             kPointerKinds.contains(kPropertyKindOf<T>);

// What reading a T gives. Core objects and icons are lent, and held when a TRef is asked for; an
// object of a framework class is always held.
template <class T>
using PropertyResult =
    std::conditional_t<std::is_pointer_v<T> && kPropertyKindOf<T> == PropertyKind::Object, TRef<T>,
                       T>;
