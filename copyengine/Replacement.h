// Puts something new in the place of an item, which stays until the new one is whole.
//
// A file or link takes the place of a file or link in one step: it is made under a draft name and
// then renamed. Anything else is renamed aside first, under a name that users see, since the
// process may be killed at any time.
#pragma once

#include <memory>
#include <string>

#include "platform/files/FileStatus.h"
#include "platform/files/Files.h"

class Replacement {
 public:
  // The folder's descriptor outlives this. EPERM for a locked item, EBUSY for a mounted volume.
  static ErrorNumber Begin(int folder, const std::string& name, ItemKind kindOfNew,
                           std::unique_ptr<Replacement>& replacement);
  // Brings the old item back, unless the new one has taken its place.
  ~Replacement();

  // Where the new one is to be made.
  const std::string& NameOfNew() const { return fUsesDraft ? fOtherName : fName; }

  // Waits until the new item is on the disk: its descriptor, or -1 for a link.
  ErrorNumber SyncNew(int item) const;
  // The new item takes the place, and the old one goes. -8081 when some of that stays, under the
  // other name.
  int32_t Commit();

 private:
  Replacement(int folder, std::string name, const FileStatus& old, bool usesDraft)
      : fFolder(folder), fName(std::move(name)), fOld(old), fUsesDraft(usesDraft) {}
  ErrorNumber MoveAside();

  const int fFolder;
  const std::string fName;
  const FileStatus fOld;
  const bool fUsesDraft;
  std::string fOtherName;  // of the draft, or of the old item
  bool fIsOver = false;
};
