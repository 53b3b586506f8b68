// What the standard containers and algorithms leave to write at each call.
#pragma once

#include <algorithm>
#include <iterator>
#include <optional>
#include <vector>

#include "platform/objects/Collections.h"

namespace wayfen_algorithm_extras {

// Appends the elements of `a` that are not in `b`, in their order. Both are sorted by `compare`.
template <class Set, class T, class Compare>
void set_difference(const Set& a, const Set& b, std::vector<T>& out, Compare compare) {
  std::set_difference(a.begin(), a.end(), b.begin(), b.end(), std::back_inserter(out), compare);
}

template <class T, class U>
bool contains(const std::vector<T>& vector, const U& element) {
  return std::find(vector.begin(), vector.end(), element) != vector.end();
}

// A copy of the value under the key.
template <class Map>
std::optional<typename Map::mapped_type> value_for(const Map& map,
                                                   const typename Map::key_type& key) {
  const auto found = map.find(key);
  if (found == map.end()) return std::nullopt;
  return found->second;
}

}  // namespace wayfen_algorithm_extras

namespace wayfen_type_traits_extras {

// Makes the empty container that a conversion to `Container` fills.
template <class Container>
struct CopyAsHelper {
  static Container MakeWithCapacity(size_t capacity) {
    Container container;
    container.reserve(capacity);
    return container;
  }
};
template <>
struct CopyAsHelper<ZvArray*> {
  static TRef<ZvMutableArray*> MakeWithCapacity(size_t capacity) {
    return ZvMutableArray::withCapacity(capacity);
  }
};

}  // namespace wayfen_type_traits_extras
