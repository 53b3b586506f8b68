// UTF-16 text as plain memory: a view of a string, and a buffer that receives one.
#pragma once

#include <cstdint>
#include <vector>

#include "platform/objects/String.h"

// The units of a string. It must not outlive the string, nor a change of it.
class UniCharSpan {
 public:
  explicit UniCharSpan(QkStringRef string);
  UniCharSpan(const UniCharSpan&) = delete;
  UniCharSpan& operator=(const UniCharSpan&) = delete;

  const char16_t* data() const { return fDirect ? fDirect : fCopy.data(); }  // never null
  size_t size() const { return fLength; }
  const char16_t* begin() const { return data(); }
  const char16_t* end() const { return data() + fLength; }

 private:
  std::vector<char16_t> fCopy;
  const char16_t* fDirect;  // null for strings that are not kept as UTF-16
  size_t fLength;
};

// A buffer of the caller's that receives units.
struct UniString {
  uint64_t capacity = 0;
  int64_t length = 0;  // written, or needed
  char16_t* buffer = nullptr;
};
