// A counted box that carries one of the system's counted objects where only a property value can
// go: in events, tasks and property lists. It holds one reference of its object. Any thread may
// retain, release and read a box.
#pragma once

#include <cstdint>

#include "foundation/CountedClasses.h"
#include "foundation/FourCharCode.h"
#include "foundation/RefCount.h"

// What a box holds: a four-character code.
enum class RefCountedType : uint32_t {
  Operation = "oper"_4cc,
  ErrorRecord = "errr"_4cc,
  Conflict = "cnfr"_4cc,  // an error record that describes a conflict
  ChildCreator = "chcr"_4cc,
  CreateChildAtIndex = "cian"_4cc,
  Notifier = "notf"_4cc,
};

class TReferenceCounted : public TCounted<TReferenceCounted> {
 public:
  // The object may be null. A subclass is read back as its base (an operation as TOperation), so
  // that base must stand first in it.
  template <class T>
  static TRef<TReferenceCounted*> Make(RefCountedType type, T* object) {
    return TAutoRef<TReferenceCounted*>(new TReferenceCounted(type, object));
  }

  TReferenceCounted(const TReferenceCounted&) = delete;
  TReferenceCounted& operator=(const TReferenceCounted&) = delete;

  RefCountedType Type() const { return fType; }
  void* Object() const { return fObject; }

 private:
  friend TCounted;

  template <class T>
  TReferenceCounted(RefCountedType type, T* object)
      : fType(type), fObject(object), fDeleter([](void* held) {
          if (held) TRetainReleasePolicy<T*>::Release(static_cast<T*>(held));
        }) {
    if (object) TRetainReleasePolicy<T*>::Retain(object);
  }
  ~TReferenceCounted() { fDeleter(fObject); }

  const RefCountedType fType;
  void* const fObject;
  void (*const fDeleter)(void*);  // gives back the reference of the object
};
