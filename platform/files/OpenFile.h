// Owns the descriptor of an open file or folder and closes it at the end of a scope. One owner at a
// time; the descriptor itself may be used from any thread.
#pragma once

#include <utility>

#include "platform/objects/ErrorNumbers.h"

class OpenFile {
 public:
  OpenFile() = default;
  explicit OpenFile(int descriptor) : fDescriptor(descriptor) {}
  OpenFile(OpenFile&& other) noexcept : fDescriptor(other.release()) {}
  OpenFile& operator=(OpenFile&& other) noexcept {
    if (this != &other) {
      close();
      fDescriptor = other.release();
    }
    return *this;
  }
  ~OpenFile() { close(); }

  explicit operator bool() const { return fDescriptor >= 0; }
  int descriptor() const { return fDescriptor; }

  // Gives the descriptor up to the caller.
  [[nodiscard]] int release() { return std::exchange(fDescriptor, -1); }

  // The error, if any, is about data written before: the file is closed in every case.
  ErrorNumber close();

 private:
  int fDescriptor = -1;
};
