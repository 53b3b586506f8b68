// A sorted set of records in the blocks of a storage.
//
// Initialize or Open comes first. Changes are in the storage after Flush, and in its image after
// the storage's Commit. A set and its iterators belong to one thread at a time, and after an
// exception they may only be deleted. The storage must outlive them.
#pragma once

#include "Storage/IAStorable.h"

// Hands out the records in their order. It survives changes of its set: it then goes on behind the
// record that it gave last.
class IAOrderedStorableIterator {
 public:
  virtual ~IAOrderedStorableIterator() = default;
  virtual IAOrderedStorableRef Next() = 0;  // null at the end
};

// Whether a set reads and writes through the storage's own stream or through a copy of it.
enum class StoreStream { Shared, Cloned };

// Whether pages and counts are as Put and Remove leave them. Any other tree may only be read.
enum class TreeShape { Regular, Irregular };

class IAOrderedStorableSet {
 public:
  virtual ~IAOrderedStorableSet() = default;

  // The header block is the one that leads to all others. Its id is the caller's to remember.
  virtual void Initialize(IAStorage& storage, uint32_t headerId, StoreStream stream) = 0;
  virtual void Open(IAStorage& storage, uint32_t headerId, bool writable, StoreStream stream) = 0;
  virtual void Flush() = 0;
  virtual void Purge() = 0;  // Flush, and forget what can be read again
  // Gives all blocks back to the storage. The set may only be deleted then.
  virtual void Destroy() = 0;

  // Whether it took the place of an equal record.
  virtual bool Put(IAOrderedStorableRef record) = 0;
  virtual IAOrderedStorableRef Get(const IAOrderedStorable& key) = 0;  // null when absent
  virtual bool Remove(const IAOrderedStorable& key) = 0;               // whether it was there

  virtual uint32_t Count() const = 0;
  virtual uint32_t TotalSize() const = 0;

  virtual std::unique_ptr<IAOrderedStorableIterator> MakeIterator() = 0;
  // From the first record that is not less than this one.
  virtual std::unique_ptr<IAOrderedStorableIterator> MakeIterator(IAOrderedStorableRef from) = 0;
  // Shows all records in their stored form, as the storage has them: three times as fast as an
  // iterator. Before it throws for a damaged page it has shown the records before that page.
  virtual TreeShape Scan(IAStoredRecordVisitor& visitor) = 0;

  // Roughly where among the records the key stands, from 0 to 1.
  virtual float PositionEstimate(const IAOrderedStorable& key) const = 0;
  virtual void ReportStats() const = 0;
};

std::unique_ptr<IAOrderedStorableSet> IAMakeOrderedStorableSet(
    std::unique_ptr<IAOrderedStorableReader> reader);
