/*
 * Turns the return addresses of the calling thread into text, at most 64 frames deep.
 */
#include "platform/objects/CallStack.h"

#include <execinfo.h>

#include <array>
#include <cstdlib>
#include <memory>

std::string CallStackText() {
  std::array<void*, 64> frames;
  const int count = backtrace(frames.data(), frames.size());
  // The names lie in one malloc block, so a single free releases them. Null on failure, which
  // gives an empty text.
  const std::unique_ptr<char*, decltype(&std::free)> names(backtrace_symbols(frames.data(), count),
                                                           &std::free);
  std::string text;
  // Without this function.
  for (int i = 1; names && i < count; ++i) text.append(names.get()[i]).push_back('\n');
  return text;
}
