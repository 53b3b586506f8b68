// Restores families of files that share their data, so that the copies share it too.
//
// The first file is copied in full. Each later one becomes a clone of an earlier one, and gets from
// its own source what differs. Where the volume cannot clone, or two files have nothing in common,
// the file is copied in full. One thread at a time.
#pragma once

#include <cstdint>
#include <functional>
#include <vector>

#include "copyengine/clones/CloneFamily.h"
#include "copyengine/clones/CloningOrder.h"
#include "copyengine/clones/TreePair.h"

struct FamilyCopyParams {
  TString backupRoot = {};       // the backed-up volume's folder in the backup
  TString relativeRoot = {};     // the folder that is restored, as seen from there; empty for all
  TString destinationRoot = {};  // its copy, in which all folders stand already
  // Gives a finished copy what else its source has: attributes, security and dates.
  std::function<int32_t(const Files::Place& source, int copy)> copyMetadata;
  std::function<bool()> isCancelled = [] { return false; };
  // Asked about each file that fails, by its path in the backup. Without it a failure ends all.
  std::function<bool(const TString& source, int32_t status)> goesOnWithout = nullptr;
};

class FamilyCopier {
 public:
  explicit FamilyCopier(FamilyCopyParams params) : fParams(std::move(params)) {}

  // Makes every file that the families name inside the restored folder. A family that fails, also
  // because a place is taken, is removed again, and its files are copied one by one if
  // `goesOnWithout` is set. A file that belongs to several families is made with the first.
  int32_t CopyCloneFamilies(const std::vector<TCloneFamily>& families);

 private:
  using BlockMaps = std::unordered_map<uint64_t, std::vector<TExtent>>;

  struct Member {
    const std::string& path() const { return paths.front(); }

    std::vector<std::string> paths;  // of its hard links
    uint64_t size = 0;
    std::vector<TExtent> map;   // of the source
    std::vector<TExtent> held;  // the data that the copy has at the moment, as the maps tell of it
    bool isComplete = false;
    bool isFromEarlierFamily = false;  // and so finished
  };

  int32_t CopyOneByOne(const TCloneFamily& family);
  int32_t CopyFamily(TCloneFamily family);
  std::vector<std::string> Paths(const TCloneRecord& record) const;
  CloningOrder FindOrder(const TCloneFamily& family, const BlockMaps& maps) const;
  static Member* Closest(std::vector<Member>& members, size_t position);
  ErrorNumber Load(const TCloneRecord& record, const std::vector<TExtent>& map,
                   Member& member) const;

  ErrorNumber Make(Member& member, Member* base);
  ErrorNumber CloneFrom(Member& base, Member& member, int copy);
  int32_t Finish(Member& member);

  ErrorNumber Complete(Member& member, int copy);
  ErrorNumber CopyRanges(const Member& member, int copy, const std::vector<TExtent>& ranges);
  ErrorNumber CopyData(int from, int to, const TExtent& range);

  const FamilyCopyParams fParams;
  TreePair fTrees;
};
