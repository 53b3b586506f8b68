// Tells how to make a file of a perfect family when a backup is restored, so that clones become
// clones again and hard links hard links. The table decides, a callback of its owner makes the
// file. One thread at a time.
//
// A family goes by the number of the backup's file through which it was met. Its members are the
// files that it had on the backed-up volume, each with one path for every hard link.
#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <optional>
#include <unordered_map>

#include "copyengine/clones/CloneFamily.h"
#include "foundation/OptionalErr.h"

class TQkURLInfo;

// With the item that the callback gets for it.
enum class ECloneRestoreAction : int32_t {
  RegularCopy = 1,  // none
  Clone = 2,        // the family's first restored file
  HardLink = 3,     // the restored file of the same member
};

class TCloneRestorationTable {
 public:
  using Ptr = std::shared_ptr<TQkURLInfo>;
  using Result = wstd::optional_err<Ptr, int>;  // the new item, or none, and a status
  using Act = std::function<Result(ECloneRestoreAction action, const Ptr& restored)>;

  // None when the family is not known.
  ECloneFamilyType CachedFamilyType(uint64_t key) const;

  // Takes up the family of a file that has been restored, unless it knows a perfect one already.
  void ImportCloneFamily(uint64_t key, const Ptr& restored,
                         const std::function<std::optional<TCloneFamily>()>& loadFamily);

  // The member that a path belongs to, until something is restored there.
  std::optional<uint64_t> SourceInodeForPartialPath(uint64_t key, const TString& partial) const;

  // Makes a later file of a known family. A status says that only a regular copy can help.
  Result RestorePreservedClone(const TString& partial, uint64_t key, const Act& act);

 private:
  struct Family {
    ECloneFamilyType type;
    Ptr first;
    // Of a family that names its members.
    std::unordered_map<TString, uint64_t> awaited;  // the member of each path
    std::unordered_map<uint64_t, Ptr> restored;     // for each member the item to link to
  };

  Result RestoreMultipleLinkPreservedClone(const TString& partial, Family& family, const Act& act);

  std::unordered_map<uint64_t, Family> fFamilies;
};

// The item's path from its volume on.
TString PreservedClonePartialPathForURLInfo(const std::shared_ptr<TQkURLInfo>& item);
