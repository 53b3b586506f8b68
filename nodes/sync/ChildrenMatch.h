// Which of the records of a listing stand for which children. It changes nothing.
#pragma once

#include <span>
#include <vector>

#include "fsinfo/FSInfo.h"

// Positions among the children and in the listing, each in ascending order of the listing's.
struct TMatch {
  struct Pair {
    size_t child;
    size_t listed;
    bool isRenamed;
  };
  std::vector<Pair> pairs;
  std::vector<size_t> added;     // records that no child stands for
  std::vector<size_t> vanished;  // children that no record stands for
};

// The folders of the home folder are known by their names, so one with a new name is a new one.
enum class Renames { kOfAllItems, kOfFilesOnly };

// All names are matched first, so that a new hard link does not take the node of the old one. What
// is left over then is matched by identity. Only that asks the disk, about records that were never
// fetched.
TMatch MatchItems(std::span<const TFSInfo::Ptr> children, std::span<const TFSInfo::Ptr> listed,
                  Renames renames);

// For a virtual container, by what its source knows the entries by. The children are sorted.
TMatch MatchEntries(std::span<const TFSInfo::Ptr> children, std::span<const TFSInfo::Ptr> listed);
