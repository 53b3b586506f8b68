// One-pointer holders of reference-counted objects, for clients in C++20.
//
// TRef<T> owns one reference of the object that it holds, T being a pointer type (TRef<ZvObject*>,
// TRef<QkStringRef>). TAutoRef<T> is the same holder, made from a pointer that already carries a
// reference for it: what a create or copy call returned. How a type is retained and released is
// said by TRetainReleasePolicy; classes that count in their own way specialise it.
//
// A holder is a plain value: one holder belongs to one thread at a time, while holders of the same
// object may live on different threads.
#pragma once

#include <concepts>
#include <cstddef>
#include <type_traits>
#include <utility>

#include "tamsket/Core.h"

// Counts any object, also under a pointer type that says nothing of its class.
struct QkRetainReleasePolicy {
  static void Retain(const void* ref) { QkRetain(ref); }
  static void Release(const void* ref) { QkRelease(ref); }
};

template <class T>
struct TRetainReleasePolicy {
  static void Retain(T ref) {
    static_assert(
        !requires { ref->AddPtrReference(); },
        "a class that counts its references itself needs a policy of its own");
    QkRetain(ref);
  }
  static void Release(T ref) { QkRelease(ref); }
};

template <class T, class Policy = TRetainReleasePolicy<T>>
class TRef {
 public:
  TRef() = default;
  TRef(std::nullptr_t) {}
  TRef(T ref) : fRef(ref) {
    if (fRef) Policy::Retain(fRef);
  }
  TRef(const TRef& other) : TRef(other.fRef) {}
  TRef(TRef&& other) noexcept : fRef(other.detach()) {}

  template <class U, class P>
  requires(std::convertible_to<U, T> && !std::same_as<U, T>) TRef(const TRef<U, P>& other)
      : TRef(static_cast<T>(other.get())) {}
  template <class U, class P>
  requires(std::convertible_to<U, T> && !std::same_as<U, T>) TRef(TRef<U, P>&& other)
  noexcept : fRef(other.detach()) {}

  ~TRef() {
    if (fRef) Policy::Release(fRef);
  }

  // Retains before it releases, so that the object already held may be assigned.
  TRef& operator=(T ref) {
    if (ref) Policy::Retain(ref);
    if (T old = std::exchange(fRef, ref)) Policy::Release(old);
    return *this;
  }
  TRef& operator=(const TRef& other) { return *this = other.fRef; }
  TRef& operator=(TRef&& other) noexcept {
    if (this != &other) {
      if (T old = std::exchange(fRef, other.detach())) Policy::Release(old);
    }
    return *this;
  }

  T get() const { return fRef; }
  T operator->() const { return fRef; }
  decltype(auto) operator*() const requires(!std::is_void_v<std::remove_pointer_t<T>>) {
    return *fRef;
  }
  explicit operator bool() const { return fRef != nullptr; }

  // Gives up the reference to the caller and leaves the holder empty.
  [[nodiscard]] T detach() { return std::exchange(fRef, nullptr); }

  friend bool operator==(const TRef& a, const TRef& b) { return a.fRef == b.fRef; }
  friend bool operator==(const TRef& a, T b) { return a.fRef == b; }
  friend bool operator==(const TRef& a, std::nullptr_t) { return a.fRef == nullptr; }

 protected:
  struct Adopt {};
  TRef(Adopt, T ref) : fRef(ref) {}

  T fRef = nullptr;
};

template <class T, class Policy = TRetainReleasePolicy<T>>
class TAutoRef : public TRef<T, Policy> {
  using Base = TRef<T, Policy>;

 public:
  TAutoRef() = default;
  explicit TAutoRef(T adopted) : Base(typename Base::Adopt{}, adopted) {}
};
