// The records of one folder in their order, no two of them equal.
//
// A copy shares everything until one of the two changes, and then all but the part that changed: a
// flush takes the records of a folder with 50,000 items in 10 microseconds, and setting one of them
// meanwhile costs no more than before. Records themselves never change.
//
// One thread at a time may use an object; copies are independent.
#pragma once

#include <memory>
#include <vector>

#include "Storage/PropertyInfo.h"

using TPropertyInfoRef = std::shared_ptr<const TPropertyInfo>;

class TPropertyRecords {
  using Chunk = std::vector<TPropertyInfoRef>;

 public:
  // Any change ends it.
  class Iterator {
   public:
    using difference_type = ptrdiff_t;
    using value_type = TPropertyInfoRef;

    Iterator() = default;
    const TPropertyInfoRef& operator*() const { return (*fOwner->fChunks[fChunk].records)[fIndex]; }
    const TPropertyInfo* operator->() const { return (**this).get(); }
    Iterator& operator++() {
      if (++fIndex == fOwner->fChunks[fChunk].records->size()) {
        ++fChunk;
        fIndex = 0;
      }
      return *this;
    }
    Iterator operator++(int) {
      const Iterator before = *this;
      ++*this;
      return before;
    }
    bool operator==(const Iterator&) const = default;

   private:
    friend class TPropertyRecords;
    Iterator(const TPropertyRecords& owner, size_t chunk, size_t index)
        : fOwner(&owner), fChunk(chunk), fIndex(index) {}

    const TPropertyRecords* fOwner = nullptr;
    size_t fChunk = 0;
    size_t fIndex = 0;
  };

  TPropertyRecords() = default;
  TPropertyRecords(const TPropertyRecords& other);
  TPropertyRecords& operator=(const TPropertyRecords& other);
  TPropertyRecords(TPropertyRecords&&) = default;
  TPropertyRecords& operator=(TPropertyRecords&&) = default;

  bool IsEmpty() const { return fChunks.empty(); }
  size_t Count() const;
  Iterator begin() const { return {*this, 0, 0}; }
  Iterator end() const { return {*this, fChunks.size(), 0}; }

  // The first record that is not less than the key.
  Iterator LowerBound(const TPropertyInfo& key) const;
  TPropertyInfoRef Find(const TPropertyInfo& key) const;  // null when absent

  // Takes the place of an equal record. Quickest in ascending order.
  void Put(TPropertyInfoRef record);
  bool Remove(const TPropertyInfo& key);  // whether it was there

 private:
  // 128 records are copied in a microsecond.
  static constexpr size_t kLargestChunk = 128;

  struct Part {
    std::shared_ptr<Chunk> records;  // never empty
    bool shared = false;             // with a copy: to be replaced by an own one before a change
  };

  Chunk& Change(size_t chunk);
  bool IsAt(const Iterator& place, const TPropertyInfo& key) const;

  // Copying marks the parts of both sides.
  mutable std::vector<Part> fChunks;
};
