// The flags of a file information record. Each has its bit in one word.
#pragma once

#include <cstdint>

enum class RecordFlag : uint8_t {
  // -- What the item is
  kVisible = 0,
  kPackage = 1,
  kApplication = 2,
  kContainer = 5,
  kSymlink = 6,
  kVolumeRoot = 8,
  kCompressed = 9,
  kRegularFile = 10,  // also every record that was never fetched
  kAlias = 11,        // an alias file, a symlink or a virtual alias
  kMountTrigger = 15,
  kHardLinked = 24,
  kRemoved = 32,      // its node has left the graph
  kPlaceholder = 34,  // stands for an item of the cloud drive whose contents are elsewhere
  kSavedSearch = 38,
  kCloudBackupPlaceholder = 41,
  kShowsProgress = 42,  // an operation is writing it
  kResumableCopyTarget = 45,

  kExtensionHidden = 3,
  kCanHideExtension = 4,
  kUserLocked = 7,
  kSystemLocked = 16,

  // -- What the user may do
  kReadable = 12,
  kWritable = 13,
  kSearchable = 14,
  kCanAddFiles = 20,
  kCanAddFolders = 21,
  kCanDelete = 22,
  kCanAddAndDeleteChildren = 23,

  // -- What an alias or a list entry leads to
  kTargetIsContainer = 17,
  kTargetIsBurnFolder = 19,
  kTargetUnknown = 33,  // the symlink was not followed yet
  kTargetIsProvider = 39,
  kTargetIsMediaDevice = 40,

  // -- What was asked of the record. A fresher record of the item then fetches the same.
  kNeverFetched = 25,  // made of a directory entry alone
  kIconProvisional = 26,
  kSizesWanted = 27,
  kSizesKnown = 28,
  kVersionsFetched = 29,
  kLaunchPropertiesFetched = 30,
  kExtendedAccessFetched = 31,
  kObservesChildMetadata = 35,
  kPermissionsFetched = 37,
  kTagsFetched = 43,
  kCanHideExtensionWanted = 44,
  kOriginatorFetched = 46,
  kTypeConfirmed = 56,  // the stored type is no guess
  kKindConfirmed = 57,

  // The item had been quiet for a while when it was read, so its next change gets a later time.
  kSettled = 58,
};

// A set of flags, as a value.
class RecordFlags {
 public:
  constexpr RecordFlags() = default;
  constexpr RecordFlags(RecordFlag flag) : fBits(uint64_t{1} << static_cast<int>(flag)) {}
  constexpr explicit RecordFlags(uint64_t bits) : fBits(bits) {}

  constexpr uint64_t Bits() const { return fBits; }
  constexpr bool Has(RecordFlag flag) const { return HasAny(flag); }
  constexpr bool HasAny(RecordFlags flags) const { return fBits & flags.fBits; }
  constexpr void Set(RecordFlags flags, bool value = true) {
    fBits = value ? fBits | flags.fBits : fBits & ~flags.fBits;
  }

  friend constexpr bool operator==(RecordFlags, RecordFlags) = default;

 private:
  uint64_t fBits = 0;
};

constexpr RecordFlags operator|(RecordFlags a, RecordFlags b) {
  return RecordFlags(a.Bits() | b.Bits());
}
constexpr RecordFlags operator|(RecordFlag a, RecordFlag b) {
  return RecordFlags(a) | RecordFlags(b);
}
constexpr RecordFlags operator&(RecordFlags a, RecordFlags b) {
  return RecordFlags(a.Bits() & b.Bits());
}

inline constexpr RecordFlags kExtendedAccessFlags =
    RecordFlag::kCanAddFiles | RecordFlag::kCanAddFolders | RecordFlag::kCanDelete |
    RecordFlag::kCanAddAndDeleteChildren;
