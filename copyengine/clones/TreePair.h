// A folder of a backup and the folder that it is restored to. A file has the same path below both.
//
// The paths come from attributes that anybody may have written, so every file is reached through
// real folders only, never through a symlink. The pair knows the files that it has made by their
// identity: it opens, links and removes no others in the restored folder. Folders there keep their
// dates.
//
// One thread at a time. The rules of platform/files/Files.h hold.
#pragma once

#include <string>
#include <unordered_map>
#include <vector>

#include "foundation/String.h"
#include "platform/files/FileStatus.h"
#include "platform/items/ItemRoute.h"

class TreePair {
 public:
  ErrorNumber Open(const TString& backup, const TString& restored);

  // The file of the backup, with its folder held. EINVAL when the place holds no regular file.
  ErrorNumber ReachSource(const std::string& path, ReachedItem& source) const;

  // Makes the file, which is empty and open to nobody else. EEXIST when the place is taken.
  ErrorNumber Make(const std::string& path, OpenFile& file);
  // Makes a hard link to a file that was made.
  ErrorNumber Link(const std::string& made, const std::string& path);

  bool HasMade(const std::string& path) const { return fMade.contains(path); }
  // ENOENT when it has gone from its place.
  ErrorNumber OpenMade(const std::string& path, Files::Access access, OpenFile& file) const;

  // Decides on what was made since the last of these calls.
  void Keep() { fNew.clear(); }
  void Remove();

 private:
  ErrorNumber CheckMade(const std::string& path, const FileStatus& found) const;

  OpenFile fBackup;
  OpenFile fRestored;
  std::unordered_map<std::string, FileStatus> fMade;  // by path
  std::vector<std::string> fNew;                      // the paths of those that may be removed
};
