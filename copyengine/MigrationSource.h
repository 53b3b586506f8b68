// What a mobile backup hands over for migration. Only the service that has made the backup knows
// which items belong to it.
//
// This system has no such service, so folders cannot be migrated. Whoever brings one sets
// gNewMigrationSource. One thread at a time uses a source.
#pragma once

#include <functional>
#include <memory>

#include "fsaccess/items/URLInfo.h"

class IMigrationSource {
 public:
  virtual ~IMigrationSource() = default;

  // The next item, a folder before its contents. `isTold` says that the service itself has told of
  // the item; the record is then complete. kStatusFolderFinished after the last item of a folder,
  // and kStatusEndOfWalk at the end. After any other error no more comes.
  virtual int32_t Next(const TQkURLInfo::Ptr& item, bool& isTold) = 0;
  virtual void
  SkipDescendants() = 0;  // of the folder that came last, whose end is told all the same
  virtual TQkURLInfo::Ptr Package() const = 0;  // around the last item, or null
};

inline std::function<std::unique_ptr<IMigrationSource>(const TQkURLInfo& root)> gNewMigrationSource;
