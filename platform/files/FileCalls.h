// How the sources of Files.h make a system call. No other source includes this.
#pragma once

#include <cerrno>

#include "platform/objects/ErrorNumbers.h"

namespace Files {

// Repeats a call that a signal interrupted. Never for close, which has closed even then.
template <class Call>
auto Repeated(Call call) {
  auto result = call();
  while (result < 0 && errno == EINTR) result = call();
  return result;
}

template <class Call>
ErrorNumber Done(Call call) {
  return Repeated(call) < 0 ? LastErrorNumber() : kNoError;
}

}  // namespace Files
