// Walks the objects of a platform array as objects of one class:
//
//   for (ZvURL* url : IDContainerIteratorAdaptor<ZvURL>(urls)) ...
//
// The iterators keep the array. When it was changed meanwhile, the next step throws a ZvException.
#pragma once

#include <algorithm>
#include <iterator>
#include <ranges>

#include "platform/objects/Collections.h"
#include "platform/objects/Exception.h"

template <class T = ZvObject>
class IDContainerIteratorAdaptor {
 public:
  class ZvForwardIterator;

  // Null is an empty array.
  explicit IDContainerIteratorAdaptor(ZvArray* array) : fArray(array) {}

  ZvForwardIterator begin() const { return {fArray, 0}; }
  ZvForwardIterator end() const { return {fArray, size()}; }
  size_t size() const { return fArray ? fArray->count() : 0; }

 private:
  TRef<ZvArray*> fArray;
};

template <class T>
class IDContainerIteratorAdaptor<T>::ZvForwardIterator {
 public:
  using iterator_concept = std::forward_iterator_tag;
  using iterator_category = std::input_iterator_tag;  // no reference leads to an element
  using value_type = T*;
  using difference_type = ptrdiff_t;
  using pointer = void;
  using reference = T*;

  ZvForwardIterator() = default;
  ZvForwardIterator(TRef<ZvArray*> array, size_t position)
      : fArray(std::move(array)),
        fMutations(fArray ? fArray->mutations() : 0),
        fPosition(position) {}

  T* operator*() const { return static_cast<T*>(fArray->objectAtIndex(fPosition)); }
  ZvForwardIterator& operator++() {
    if (fArray->mutations() != fMutations)
      throw ZvException("an array was changed while it was enumerated");
    ++fPosition;
    return *this;
  }
  ZvForwardIterator operator++(int) {
    ZvForwardIterator before = *this;
    ++*this;
    return before;
  }
  bool operator==(const ZvForwardIterator& other) const { return fPosition == other.fPosition; }

 private:
  TRef<ZvArray*> fArray;
  unsigned long fMutations = 0;  // of the array, when the walk began
  size_t fPosition = 0;
};

// The array without its first objects.
template <class T = ZvObject>
auto make_drop_range(ZvArray* array, size_t count) {
  const IDContainerIteratorAdaptor<T> all(array);
  const size_t first = std::min(count, all.size());
  return std::ranges::subrange(
      typename IDContainerIteratorAdaptor<T>::ZvForwardIterator(array, first), all.end());
}
