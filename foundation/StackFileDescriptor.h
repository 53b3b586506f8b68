// Closes a descriptor at the end of a scope.
#pragma once

#include <cstdint>

#include "platform/files/Files.h"

class TStackFileDescriptor {
 public:
  explicit TStackFileDescriptor(int32_t descriptor = 0) : fDescriptor(descriptor) {}
  ~TStackFileDescriptor() {
    if (fDescriptor > 0) Files::Close(fDescriptor);
  }
  TStackFileDescriptor(const TStackFileDescriptor&) = delete;
  TStackFileDescriptor& operator=(const TStackFileDescriptor&) = delete;

  int32_t fDescriptor;
};
