// A value together with an error, for calls that may have no value to return:
//
//   const auto [path, status] = node.GetPath();
//   const TString shown = node.GetPath().value_or(name);
//
// An error of 0 (or null) says that the value is good. Otherwise the value is what the producer
// left there: a typed read leaves its caller's default.
#pragma once

#include <utility>

#include "tamsket/objects/Ref.h"

class ZvError;

namespace wstd {

// The error of a result that has been given nothing yet.
template <class E>
E unset_error();
template <>
inline int unset_error<int>() {
  return -1;
}
template <>
TRef<ZvError*> unset_error<TRef<ZvError*>>();  // code -1 of the OSStatus domain

template <class T, class E>
class optional_err {
 public:
  optional_err() : value(), error(unset_error<E>()) {}
  optional_err(const T& v, E e = E()) : value(v), error(std::move(e)) {}
  optional_err(T&& v, E e = E()) : value(std::move(v)), error(std::move(e)) {}

  optional_err(const optional_err&) = default;
  optional_err& operator=(const optional_err&) = default;

  // Moving takes the value and leaves the error, so that the source does not turn into a success.
  optional_err(optional_err&& other) noexcept : value(std::move(other.value)), error(other.error) {}
  optional_err& operator=(optional_err&& other) noexcept {
    if (this != &other) value = std::move(other.value);
    error = other.error;
    return *this;
  }

  template <class U>
  T value_or(U&& fallback) && {
    return error == E() ? std::move(value) : static_cast<T>(std::forward<U>(fallback));
  }

  T value;
  E error;
};

}  // namespace wstd
