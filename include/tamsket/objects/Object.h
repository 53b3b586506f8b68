// The root class of all objects, for clients in C++20.
//
// An object counts its references; any thread may retain and release it. Immutable objects may be
// read from any thread, mutable ones belong to their caller. The root class stands at offset 0 of
// every object: classes derive from one class only, so that a `const void*` is enough to name one.
#pragma once

#include <atomic>
#include <cstddef>
#include <cstdint>
#include <string>
#include <string_view>

#include "tamsket/Core.h"
#include "tamsket/objects/Ref.h"

class ZvObject;
using QkTypeRef = const ZvObject*;

// A new object has one reference, which its maker owns: TAutoRef adopts it.
class VK_EXPORT ZvObject {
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
