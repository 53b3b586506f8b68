// What the layer throws when its objects are used against their rules. A copy may be kept and
// thrown again later, on another thread.
#pragma once

#include <stdexcept>

class ZvException final : public std::runtime_error {
 public:
  using std::runtime_error::runtime_error;
};
