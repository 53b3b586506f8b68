// Path text: taking paths apart, joining and shortening them. Nothing here looks at the disk.
#pragma once

#include <cstdint>
#include <deque>
#include <optional>

#include "foundation/String.h"

// The components of a path, to be walked, and to be changed at either end.
class TPathName : public std::deque<TString> {
 public:
  static constexpr char16_t kPOSIXPathNameSeparator = u'/';

  // Empty components and "." are left out, and ".." takes the component before it away.
  explicit TPathName(const TString& path, char16_t separator = kPOSIXPathNameSeparator);

  // The components with the separator between them. With ":" it is the old form, which begins with
  // the name of the volume: "Disk:Users:joe". Always 0.
  int32_t FullPath(const TString& volumeName, TString& out,
                   char16_t separator = kPOSIXPathNameSeparator) const;
  int32_t AsOldStyleFullPath(const TString& volumeName, TString& out) const {
    return FullPath(volumeName, out, u':');
  }

  static TString UsersDirectory() { return "Users"_qk; }
  static TString VolumesDirectory() { return "Volumes"_qk; }
};

// What becomes of the slashes at the ends of a path. "Ensure" wins over "strip".
enum PathSeparatorOptions : uint32_t {
  kKeepSeparators = 0,
  kEnsureLeadingSeparator = 1,
  kEnsureTrailingSeparator = 2,
  kStripLeadingSeparators = 4,
  kStripTrailingSeparators = 8,
};
constexpr PathSeparatorOptions operator|(PathSeparatorOptions a, PathSeparatorOptions b) {
  return static_cast<PathSeparatorOptions>(static_cast<uint32_t>(a) | static_cast<uint32_t>(b));
}

TString ApplySeparatorOptions(PathSeparatorOptions options, const TString& path);

// Puts one slash between the two, unless the base ends with one.
TString AppendPath(const TString& base, const TString& tail);

// The path as seen from the prefix, a folder; nothing when it does not lie inside.
std::optional<TString> RemovePrefixPathOpt(const TString& prefix, const TString& path,
                                           PathSeparatorOptions options);
// The same, with the empty string for nothing.
TString RemovePrefixPath(const TString& prefix, const TString& path, PathSeparatorOptions options);

TString DropLastPathComponent(const TString& path, PathSeparatorOptions options);

// Between a name as it stands on the disk and as it is shown. Text of 1024 bytes and more is no
// name: it stays as it is.
TString SlashesToColons(const TString& name);
TString ColonsToSlashes(const TString& name);

// The extension with its dot, or the empty string.
TString FileSuffix(const TString& path);
