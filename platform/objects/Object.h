// What the library itself needs of every object. The root class is in tamsket/objects/Object.h.
//
// Most classes exist under two names, `QkName` and `ZvName`, which are one object: QkName carries
// the data and what reads it, ZvName derives from it and is what is really made. `QkNameRef` points
// to the first. A static_cast leads from one to the other.
#pragma once

#include <cstddef>

#include "tamsket/objects/Object.h"

// Holds an object that lives as long as the process and needs no start-up code.
template <class T>
union EndlessObject {
  T value;
  template <class... Args>
  constexpr explicit EndlessObject(Args... args) : value(args...) {}
  constexpr ~EndlessObject() {}
};

// Takes over one reference and gives it back when the current autorelease scope ends. Returns the
// object. Without a scope the object lives until the thread ends.
template <class T>
T QkAutorelease(TRef<T> object);

// Ends the life of everything autoreleased on this thread since it was made. Every block on a
// queue and every turn of the main loop runs in a scope of its own.
class StAutoreleaseScope {
 public:
  StAutoreleaseScope() : fStart(Begin()) {}
  ~StAutoreleaseScope() { End(fStart); }
  StAutoreleaseScope(const StAutoreleaseScope&) = delete;
  StAutoreleaseScope& operator=(const StAutoreleaseScope&) = delete;

  // The same for a client in C, which has no destructors.
  static size_t Begin();
  static void End(size_t start);

  static bool IsOpen();  // on this thread

 private:
  size_t fStart;
};

// Hash and equality of objects by content, for the standard containers.
struct ObjectHash {
  using is_transparent = void;
  size_t operator()(QkTypeRef object) const { return object ? object->hash() : 0; }
  template <class T>
  size_t operator()(const TRef<T>& object) const {
    return (*this)(object.get());
  }
};
struct ObjectEqual {
  using is_transparent = void;
  bool operator()(QkTypeRef a, QkTypeRef b) const { return QkEqual(a, b); }
  template <class T>
  bool operator()(const TRef<T>& a, QkTypeRef b) const {
    return QkEqual(a.get(), b);
  }
  template <class T>
  bool operator()(QkTypeRef a, const TRef<T>& b) const {
    return QkEqual(a, b.get());
  }
  template <class T, class U>
  bool operator()(const TRef<T>& a, const TRef<U>& b) const {
    return QkEqual(a.get(), b.get());
  }
};

// The object that stands for "nothing" where a collection needs an object.
class ZvNull final : public ZvObject {
 public:
  static constexpr QkTypeID kTypeID = kQkTypeNull;
  constexpr ZvNull() : ZvObject(Lifetime::Endless) {}
  QkTypeID typeID() const override;
  std::string description() const override;
  TRef<ZvObject*> copy() const override;
};

// -- Implementation

namespace detail {
void Autorelease(const ZvObject* owned);
}

template <class T>
T QkAutorelease(TRef<T> object) {
  T result = object.detach();
  if (result) detail::Autorelease(result);
  return result;
}
