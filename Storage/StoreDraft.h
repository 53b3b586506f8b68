// The new store file of a folder while it is written, and the right to write in that folder.
//
// The draft has a fixed name and a lock. Whoever holds the lock is the only one to write the
// folder's store, in this process or another; a draft that nobody holds was left by a process that
// was killed. The file goes with the object, unless it has taken the store file's place.
#pragma once

#include "Storage/StoreContent.h"
#include "platform/files/Files.h"

class TStoreDraft {
 public:
  TStoreDraft() = default;
  ~TStoreDraft();
  TStoreDraft(const TStoreDraft&) = delete;
  TStoreDraft& operator=(const TStoreDraft&) = delete;

  // Makes an empty file. Waits for others who write, but not for ever: EAGAIN. EEXIST when the name
  // stays taken, by a folder or by a file of another user. The folder must stay open as long as the
  // object lives.
  ErrorNumber Create(int folder, mode_t permissions);
  // Whether there is a file; without one, the store can be written in place only.
  explicit operator bool() const { return static_cast<bool>(fFile); }
  int Descriptor() const { return fFile.descriptor(); }

  // Puts the file in the place of the folder's store file.
  ErrorNumber BecomeStoreFile();
  // Lets the file stay when the object goes: it holds what the store file should.
  void Keep() { fIsKept = true; }

  // The draft that a killed writer has left in a folder. The records change only when it is sound;
  // Foreign also when there is none that this user may read.
  static StoreContent ReadLeftover(int folder, TPropertyRecords& records);
  // For a leftover that could not be removed, once the store file has moved on: after the next
  // damage its old records would be taken for the newest.
  static void EmptyLeftover(int folder);

 private:
  ErrorNumber CreateLocked(const Files::Place& place, mode_t permissions);
  ErrorNumber ClearAway(const Files::Place& place);
  ErrorNumber RemoveOrRestore(const Files::Place& leftover);

  int fFolder = -1;
  OpenFile fFile;
  bool fIsKept = false;
};
