// The records of one folder in their order, no two of them equal.
//
// A copy shares everything until one of the two changes, and then all but the part that changed: a
// flush takes the records of a folder with 50,000 items in 10 microseconds, and setting one of them
// meanwhile costs no more than before. Records themselves never change.
//
// Records from a file stay in their stored form until one near them is asked for: most are never,
// and making them takes twice as long as reading the file.
//
// One thread at a time may use an object, also to read; copies are independent.
#pragma once

#include <memory>
#include <vector>

#include "Storage/StoredRecord.h"

// Records in their order and in their stored form.
struct TStoredRun {
  std::vector<uint8_t> bytes;
  size_t count = 0;
  TPropertyInfoRef last;
};

class TPropertyRecords {
  using Chunk = std::vector<TPropertyInfoRef>;

 public:
  // 128 records are copied in a microsecond, and made of their stored form in twenty.
  static constexpr size_t kLargestChunk = 128;

  // Any change ends it.
  class Iterator {
   public:
    using difference_type = ptrdiff_t;
    using value_type = TPropertyInfoRef;

    Iterator() = default;
    const TPropertyInfoRef& operator*() const { return fOwner->fChunks[fChunk].Records()[fIndex]; }
    const TPropertyInfo* operator->() const { return (**this).get(); }
    Iterator& operator++() {
      if (++fIndex == fOwner->fChunks[fChunk].Count()) {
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
  // They follow all that are here, and are no more than a chunk holds.
  void Append(TStoredRun run);

 private:
  // Never empty. It has one of the two forms.
  struct Part {
    std::shared_ptr<Chunk> records = nullptr;
    std::shared_ptr<const TStoredRun> stored = nullptr;
    bool shared = false;  // with a copy: to be replaced by an own one before a change

    size_t Count() const { return records ? records->size() : stored->count; }
    const TPropertyInfo& Last() const { return records ? *records->back() : *stored->last; }
    const Chunk& Records();
  };

  Chunk& Change(size_t chunk);
  bool IsAt(const Iterator& place, const TPropertyInfo& key) const;

  // Copying marks the parts of both sides, and reading makes their records.
  mutable std::vector<Part> fChunks;
};
