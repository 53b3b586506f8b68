// Casts between the types of one platform object: from `const void*` and from the root class to
// what the object is, and between its core name (QkURLRef) and its framework name (ZvURL*).
//
// A plain pointer gives a plain pointer, valid as long as its object; a holder gives a holder.
#pragma once

#include "platform/system/Class.h"

class QkArray;
class QkDictionary;
class QkString;
class QkURL;
class YBExtensionCollection;
class YqCollaborationHighlight;
class ZvArray;
class ZvDictionary;
class ZvString;
class ZvURL;

// The object as T (QkStringRef, QkURLRef ...) when that is its core type, else null. The null
// object is nothing too.
template <class T>
T qk_cast(const void* object) {
  const auto* typed = static_cast<QkTypeRef>(object);
  if (!typed || typed->typeID() != std::remove_pointer_t<T>::kTypeID) return nullptr;
  return static_cast<T>(object);
}

// The object as T, whatever it is; null for the null object.
template <class T>
T static_qk_cast(const void* object) {
  return object == kQkNull ? nullptr : static_cast<T>(const_cast<void*>(object));
}

// The object as T without a test; null for the null object.
template <class T>
T* static_obix_cast(const void* object) {
  return static_qk_cast<T*>(object);
}

// The classes of services that may be missing. They are looked up by name.
template <class T>
inline constexpr const char* kNameOfLoadedClass = nullptr;
template <>
inline constexpr const char* kNameOfLoadedClass<YBExtensionCollection> = "YBExtensionCollection";
template <>
inline constexpr const char* kNameOfLoadedClass<YqCollaborationHighlight> =
    "YqCollaborationHighlight";

// The object when it is of class T or of a subclass, else null.
template <class T>
T* obix_cast(const void* object) {
  auto* const root = const_cast<ZvObject*>(static_cast<QkTypeRef>(object));
  if constexpr (kNameOfLoadedClass<T> != nullptr) {
    const ZvClass* const loaded = ZvClassFromString(kNameOfLoadedClass<T>);
    return loaded && loaded->isKindOf(root) ? static_obix_cast<T>(root) : nullptr;
  } else {
    return dynamic_cast<T*>(root);
  }
}
template <class T, class U, class P>
TRef<T*> obix_cast(const TRef<U, P>& object) {
  return obix_cast<T>(object.get());
}

// The framework name of a core class; the other classes have one name only.
template <class T>
struct FrameworkClass {
  using type = T;
};
template <>
struct FrameworkClass<QkArray> {
  using type = ZvArray;
};
template <>
struct FrameworkClass<QkDictionary> {
  using type = ZvDictionary;
};
template <>
struct FrameworkClass<QkString> {
  using type = ZvString;
};
template <>
struct FrameworkClass<QkURL> {
  using type = ZvURL;
};

template <class T>
auto as_zv(T* object) {
  using Core = std::remove_const_t<T>;
  return static_cast<typename FrameworkClass<Core>::type*>(const_cast<Core*>(object));
}
template <class T, class P>
auto as_zv(const TRef<T, P>& object) {
  return TRef(as_zv(object.get()));
}

// A holder of the object under another of its types.
template <class T, class U>
TRef<T> make_ref(U* object) {
  return TRef<T>(object);
}

// The held object with one more reference, which the caller owns.
template <class T, class P>
[[nodiscard]] T RetainQk(const TRef<T, P>& object) {
  return TRef<T, P>(object).detach();
}
