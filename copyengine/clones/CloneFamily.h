// Files of a backup that shared their data where they came from, as their attributes tell. A family
// is a plain value.
#pragma once

#include <cstdint>
#include <functional>
#include <optional>
#include <unordered_map>
#include <vector>

#include "foundation/OptionalErr.h"
#include "foundation/String.h"
#include "fsaccess/items/CopyKinds.h"
#include "platform/objects/Values.h"

enum class ECloneFamilyType : int32_t {
  None = 0,
  PerfectMarker = 1,  // all data is shared, with whom is not told
  Perfect = 2,
  Partial = 3,        // some extents are shared
  PartialByPath = 4,  // the same, but the members have no numbers of their own
};

// One member. The paths come from the disk as they are.
struct TCloneRecord {
  uint64_t identifier = 0;
  std::vector<TString> partialPaths;  // of its copies, from the backed-up volume's folder on

  // Where the data of the first copy lay when it was backed up, in the order of the file. Empty
  // when that is not told, or told in a way that cannot be.
  std::vector<TExtent> LoadBlockMap(const TString& root) const;

  friend bool operator==(const TCloneRecord&, const TCloneRecord&) = default;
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

  bool Empty() const { return fRecords.empty(); }
  ECloneFamilyType FamilyType() const { return fType; }
  const std::vector<TCloneRecord>& Records() const { return fRecords; }  // by their identifiers
  std::vector<uint64_t> CloneKeys() const;
  std::unordered_map<uint64_t, TCloneRecord> RecordsOrderedByKey() const;

  // The member that has a copy at exactly this path.
  std::optional<uint64_t> SourceInodeForPartialPath(const TString& partial) const;
  bool ReferencesPartialPath(const TString& partial) const {
    return SourceInodeForPartialPath(partial).has_value();
  }

  // By the members' identifiers. `root` is the backed-up volume's folder in the backup.
  std::unordered_map<uint64_t, std::vector<TExtent>> GetBlockMaps(const TString& root) const;

  // Forget the other copies, and the members that have none left: those that do not lie inside the
  // folder `keep`, those whose own attributes do not name the member, and what a caller chooses.
  void PrunePartialPathsOutsideOfPath(const TString& root, const TString& keep);
  void PruneUnidirectionalPartialPaths(const TString& root);
  void KeepPartialPaths(const std::function<bool(uint64_t member, const TString& partial)>& keeps);

  friend bool operator==(const TCloneFamily&, const TCloneFamily&) = default;

 private:
  ECloneFamilyType fType = ECloneFamilyType::PerfectMarker;
  std::vector<TCloneRecord> fRecords;
};
