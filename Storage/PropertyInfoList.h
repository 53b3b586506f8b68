// The live records of one folder's store, which many threads read and change, and which of them
// were changed since they last agreed with the folder's file.
//
// Other processes, and other stores of this one, write the same file. So a flush never writes the
// records as they are over a file that somebody else has changed: it reads that file and repeats
// the edits on it. Nobody waits for a flush: it takes a snapshot, works on that, and brings back
// what came of it.
#pragma once

#include <functional>
#include <mutex>
#include <vector>

#include "Storage/PropertySnapshot.h"
#include "Storage/VKPropertyType.h"

class TPropertyInfoList {
 public:
  bool IsEmpty() const;
  TPropertyRecords Records() const;                       // as they are now
  TPropertyInfoRef Find(const TPropertyInfo& key) const;  // null when absent
  std::vector<TPropertyInfoRef> RecordsOf(const TString& name) const;

  // Whether anything changed: setting the value that a record has changes nothing.
  bool Set(TPropertyInfo record);
  bool Remove(const TPropertyInfo& key);
  bool RemoveRecordsOf(const TString& name);

  // Calls the block for each record in order, with the bytes of its value and the status of making
  // them, until it returns false. The pointers last as long as the call.
  using EnumerateBlock = std::function<bool(const char* name, Property code, VKPropertyType type,
                                            int32_t status, uint32_t length, const void* bytes)>;
  void EnumerateProperties(const EnumerateBlock& block) const;

  // -- For the folder's file

  StoreFileVersion Seen() const;
  // Everything with the edits, which then count as written. What becomes of them is told by the
  // next three.
  TPropertySnapshot TakeSnapshot();
  void PutBack(TPropertyEdits edits);
  // The file now holds these records. Edits made since the snapshot stand above them.
  void Agree(TPropertyRecords records, const StoreFileVersion& version);
  // The file now holds the records of the snapshot.
  void Agree(const StoreFileVersion& version);

 private:
  std::vector<TPropertyInfoRef> RecordsOfLocked(const TString& name) const;

  mutable std::mutex fLock;
  // All of these are guarded by the lock. It is never held while a client, a disk or a value's own
  // code is called.
  TPropertyRecords fRecords;
  TPropertyEdits fEdits;
  StoreFileVersion fSeen;
};
