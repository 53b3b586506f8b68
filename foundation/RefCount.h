// Counting references inside the counted object: the one place where such counters change.
//
// A live object's counter is positive. Zero says that the object is being destroyed, a negative
// value that the memory is no object. Retain and release refuse both, so that no object comes back
// from the dead or is freed twice. Any thread may call them; the one whose Release returns true is
// the only one to destroy the object. Misuse is logged, with the calls that led to it.
#pragma once

#include <atomic>
#include <cstdint>
#include <limits>
#include <type_traits>

class TRefCount {
 public:
  // Adds one reference; false when the object is already gone.
  template <class T>
  static bool Retain(std::atomic<T>& count);

  // Drops one reference; true when it was the last and the caller must destroy the object.
  template <class T>
  static bool Release(std::atomic<T>& count);

 private:
  static void LogMisuse(const char* operation, const char* problem, long count);
};

// The base of a class whose objects live as long as somebody holds a reference. A new object has
// one. Name this as a friend when the destructor is private.
template <class T>
class TCounted {
 public:
  bool AddPtrReference() { return TRefCount::Retain(fRefCount); }  // false when it is going already
  void RemovePtrReference() {
    if (TRefCount::Release(fRefCount)) delete static_cast<T*>(this);
  }

 protected:
  TCounted() = default;
  ~TCounted() = default;

 private:
  std::atomic<int32_t> fRefCount = 1;
};

// -- Implementation

template <class T>
bool TRefCount::Retain(std::atomic<T>& count) {
  using Bits = std::make_unsigned_t<T>;
  T value = count.load();
  while (value > 0) {
    const T next = static_cast<T>(static_cast<Bits>(value) + Bits{1});
    if (!count.compare_exchange_weak(value, next)) continue;
    if (sizeof(T) == sizeof(short) && next < 0) LogMisuse("Retain", "overflowed", next);
    return true;
  }
  if (value < 0) LogMisuse("Retain", "on bad object.", value);
  return false;
}

template <class T>
bool TRefCount::Release(std::atomic<T>& count) {
  T value = count.load();
  while (value > 0) {
    if (count.compare_exchange_weak(value, static_cast<T>(value - 1))) return value == 1;
  }
  LogMisuse("Release", "overrelease", value);
  return false;
}
