// What only a few objects need, kept beside the object: weak references, the lock of
// StObjectLock and the observers of its properties.
#pragma once

#include <memory>
#include <mutex>
#include <vector>

#include "platform/objects/Object.h"

class QkString;
class ZvObserver;

// Somebody who watches a property. The calls are those of Observing.h.
struct Observation {
  TRef<const QkString*> key;
  TRef<ZvObserver*> observer;
  unsigned long options = 0;
};

class ObjectSide {
 public:
  // The side of a living object, made on first use.
  static std::shared_ptr<ObjectSide> Of(const ZvObject* object);
  // The same, but null when the object has none yet.
  static std::shared_ptr<ObjectSide> Find(const ZvObject* object);

  // The object with a reference for the caller; null once its last reference is gone.
  TRef<ZvObject*> Object();

  std::recursive_mutex fLock;

  std::mutex fObservationLock;
  std::vector<Observation> fObservations;  // guarded by fObservationLock

 private:
  friend class ZvObject;

  static void Remove(const ZvObject* object);  // the object's memory is about to go

  std::mutex fObjectLock;
  const ZvObject* fObject = nullptr;  // guarded by fObjectLock
};

// A reference that does not keep its object alive.
template <class T>
class TWeakRef {
 public:
  TWeakRef() = default;
  explicit TWeakRef(T object) : fSide(object ? ObjectSide::Of(object) : nullptr) {}

  // The object, or null when it is gone.
  TRef<T> get() const {
    if (!fSide) return nullptr;
    return TAutoRef<T>(static_cast<T>(fSide->Object().detach()));
  }

 private:
  std::shared_ptr<ObjectSide> fSide;
};

// Holds an object's own lock, which one thread may take again. The object must outlive it.
class StObjectLock {
 public:
  explicit StObjectLock(const ZvObject* object)
      : fSide(ObjectSide::Of(object)), fGuard(fSide->fLock) {}

 private:
  std::shared_ptr<ObjectSide> fSide;
  std::lock_guard<std::recursive_mutex> fGuard;
};
