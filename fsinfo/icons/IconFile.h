// The child in which a folder or a volume root keeps its custom icon, and the icon resource of a
// file. platform/icons/StoredIcon.h tells what stands where.
//
// A write that fails leaves the old icon. This is a common case: ext4 takes no resource fork above
// about 4 KB. Functions that return int32_t return a status.
#pragma once

#include "fsinfo/FSInfo.h"

// These leave the file's other resources alone. Removing one that is not there succeeds.
int32_t WriteIconResource(const TString& path, QkDataRef family);
int32_t RemoveIconResource(const TString& path);

// It belongs to one thread, and lives no longer than the record and the helper.
class IconFile {
 public:
  enum class Kind { kOfFolder, kOfVolume };

  // The helper, which may be null, creates and deletes the file where the user may not.
  IconFile(const TFSInfo& folder, Kind kind, IHelper* helper);

  TRef<QkDataRef> Read() const;  // null when there is none
  int32_t Write(QkDataRef family);
  int32_t Create();  // an empty one, under a name that is free
  int32_t Remove();  // succeeds when there is none
  // Puts back what Read gave, as far as that can be done.
  void Restore(QkDataRef old);
  const TString& Path() const { return fPath; }

 private:
  IconFile(const TFSInfo& folder, Kind kind, IHelper* helper, const TString& name);

  bool MayBeOverwritten() const;
  int32_t Overwrite(QkDataRef family) const;
  int32_t ReplaceWithDraft(QkDataRef family) const;
  int32_t ReplaceThroughHelper(QkDataRef family);
  int32_t WriteNewFile(QkDataRef family);

  const TFSInfo& fFolder;
  const Kind fKind;
  IHelper* const fHelper;
  const TString fName;
  const TString fPath;
};
