// What stands around the body of an exported function: no exception may reach a caller in C.
#pragma once

#include <exception>

// Hands the object that `make` returns in a holder over to the client; null when memory ran out.
template <class Make>
auto Created(Make make) noexcept -> decltype(make().get()) try {
  return make().detach();
} catch (const std::exception&) {
  return nullptr;
}
