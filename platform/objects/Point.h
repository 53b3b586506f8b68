// A place on the screen, as old documents and property values have it.
#pragma once

#include <cstdint>

struct Point {
  int16_t v = 0;  // down
  int16_t h = 0;  // to the right
  friend bool operator==(const Point&, const Point&) = default;
};
