// The desktop's record of what its programs have opened: "recently-used.xbel" in $XDG_DATA_HOME.
// It is only read. An object never changes, and any thread may use it.
#pragma once

#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

#include "platform/items/URL.h"

class RecentFiles {
 public:
  using Ptr = std::shared_ptr<const RecentFiles>;

  static std::string path();
  // Empty when there is no such file, null when it cannot be read. It costs one stat while the file
  // is unchanged.
  static Ptr current(const std::string& path = RecentFiles::path());

  // The latest use by any program. The path is the bytes on the disk.
  std::optional<QkAbsoluteTime> lastUsedDate(std::string_view path) const;
  // What one program has used, the latest first.
  std::vector<TRef<ZvURL*>> documentsOf(std::string_view program) const;

 private:
  struct Use {
    TRef<ZvURL*> document;
    std::string program;
    QkAbsoluteTime date;
  };

  static Ptr parse(std::string_view text);

  std::vector<Use> fUses;                                          // the latest first
  std::unordered_map<std::string, QkAbsoluteTime> fLastUsedDates;  // by path
};

// Nothing when the desktop knows of no use.
std::optional<QkAbsoluteTime> LastUsedDateOfPath(std::string_view path);
