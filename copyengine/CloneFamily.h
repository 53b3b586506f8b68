// Files of a backup that shared their data where they came from, as their attributes tell. A family
// is a plain value.
#pragma once

#include <cstdint>
#include <optional>
#include <vector>

#include "foundation/OptionalErr.h"
#include "foundation/String.h"
#include "platform/objects/Values.h"

enum class ECloneFamilyType : int32_t {
  PerfectMarker = 1,  // all data is shared, with whom is not told
  Perfect = 2,
  Partial = 3,        // some extents are shared
  PartialByPath = 4,  // the same, but the members have no numbers of their own
};

// One member. The paths come from the disk as they are.
struct TCloneRecord {
  uint64_t identifier = 0;
  std::vector<TString> partialPaths;  // of its copies, from the backed-up volume's folder on
};

class TCloneFamily {
 public:
  TCloneFamily() = default;
  TCloneFamily(std::vector<TCloneRecord> records, ECloneFamilyType type)
      : fType(type), fRecords(std::move(records)) {}

  // -1427 when the file tells of no usable family.
  static wstd::optional_err<TCloneFamily, int> CloneFamilyAtPreservedClonePath(const TString& path);
  static std::optional<TCloneFamily> PerfectCloneFamilyFromData(const QkData& data);
  static std::optional<TCloneFamily> PartialCloneFamilyFromData(const QkData& data);

  ECloneFamilyType FamilyType() const { return fType; }
  const std::vector<TCloneRecord>& Records() const { return fRecords; }  // by their identifiers

 private:
  ECloneFamilyType fType = ECloneFamilyType::PerfectMarker;
  std::vector<TCloneRecord> fRecords;
};
