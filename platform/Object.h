// The root class of the platform layer's objects, and the calls that work on every object.
//
// An object counts its references; any thread may retain and release it. Immutable objects may be
// read from any thread, mutable ones belong to their caller. The root class stands at offset 0 of
// every object: classes derive from one class only, so that a `const void*` is enough to name one.
//
// Most classes exist under two names, `QkName` and `ZvName`, which are one object: QkName carries
// the data and what reads it, ZvName derives from it and is what is really made. `QkNameRef` points
// to the first. A static_cast leads from one to the other.
#pragma once

#include <atomic>
#include <cstddef>
#include <cstdint>
#include <string>
#include <string_view>

#include "platform/Ref.h"

class ZvObject;
using QkTypeRef = const ZvObject*;

// What a core object is. `qk_cast` in the foundation compares these.
enum class QkTypeID : uint8_t {
  Object,  // no core type: compared and cast by class
  Null,
  String,
  Boolean,
  Number,
  Data,
  Date,
  UUID,
  Array,
  Dictionary,
  Set,
  URL,
  Error,
  FileSecurity,
  Locale,
  Bundle,
};

class ZvObject {
 public:
  ZvObject(const ZvObject&) = delete;
  ZvObject& operator=(const ZvObject&) = delete;

  virtual QkTypeID typeID() const;

  // Equality of content where a class has content, else identity. Equal objects have equal hashes.
  virtual bool isEqual(QkTypeRef other) const;
  virtual size_t hash() const;

  // What "%@" prints, as UTF-8.
  virtual std::string description() const;

  // An immutable and a mutable copy; null when the class offers none.
  virtual TRef<ZvObject*> copy() const;
  virtual TRef<ZvObject*> mutableCopy() const;

  // The value of an observable property, null when it has none or the class does not know the key.
  virtual TRef<ZvObject*> valueForKey(std::string_view key) const;

 protected:
  // Objects made at compile time are never freed, and counting them writes nothing: an object that
  // every thread uses would otherwise be where all of them wait.
  enum class Lifetime { Counted, Endless };

  constexpr explicit ZvObject(Lifetime lifetime = Lifetime::Counted)
      : fCount(lifetime == Lifetime::Endless ? kEndless : kOneReference) {}
  virtual ~ZvObject();

 private:
  friend void QkRetain(const void*);
  friend void QkRelease(const void*);
  friend class ObjectSide;

  // The references stand above the lowest bit, which tells that the object has an ObjectSide.
  static constexpr int64_t kHasSide = 1;
  static constexpr int64_t kOneReference = 2;
  static constexpr int64_t kEndless = int64_t{1} << 62;
  static constexpr int64_t kGoing = kEndless + kEndless / 2;  // its destructor runs

  mutable std::atomic<int64_t> fCount;
};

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
  StAutoreleaseScope();
  ~StAutoreleaseScope();
  StAutoreleaseScope(const StAutoreleaseScope&) = delete;
  StAutoreleaseScope& operator=(const StAutoreleaseScope&) = delete;

 private:
  size_t fStart;
};

// Equality of two objects that may be null; two nulls are equal.
bool QkEqual(QkTypeRef a, QkTypeRef b);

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
  static constexpr QkTypeID kTypeID = QkTypeID::Null;
  constexpr ZvNull() : ZvObject(Lifetime::Endless) {}
  QkTypeID typeID() const override;
  std::string description() const override;
  TRef<ZvObject*> copy() const override;
};
extern ZvNull* const kQkNull;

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
