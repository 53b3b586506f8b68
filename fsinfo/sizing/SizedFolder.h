// What sizing needs of the graph, which stands in a higher folder. Any thread may call.
#pragma once

#include <cstdint>
#include <memory>
#include <optional>

#include "fsinfo/FSInfo.h"
#include "platform/threads/Dispatch.h"

// The node of a folder, from the moment when the walk met it.
class ISizedFolder {
 public:
  using Ptr = std::shared_ptr<ISizedFolder>;

  virtual ~ISizedFolder() = default;

  virtual TFSInfo::Ptr Record() const = 0;
  // Null when the child has no node. With `create` it gets one.
  virtual Ptr Child(const TString& name, bool create) const = 0;
  // A folder at any depth below, which gets a node if it has none. Null when it is gone.
  virtual Ptr Descendant(QkURLRef url) const = 0;

  // The totals that were recorded, while they can be trusted.
  virtual std::optional<TFolderSizeRecord> KnownTotals() const = 0;
  // Of a package that has not changed since its sizes were stored. It counts as one item.
  virtual std::optional<TFolderSizeRecord> CachedPackageTotals() const = 0;

  enum class Overtaken {
    kDrop,     // when other totals were recorded since the walk met the folder, they stay
    kReplace,  // these are recorded in any case
  };
  virtual void RecordTotals(const TFolderSizeRecord& totals, bool containsDatalessFolders,
                            Overtaken overtaken) = 0;
};

// One run of the sizer.
class ISizingRun {
 public:
  virtual ~ISizingRun() = default;

  virtual ISizedFolder::Ptr Folder() const = 0;
  virtual bool IsSynchingAppropriate() const = 0;  // else the subfolders' nodes are left alone
  virtual bool IsCanceled() const = 0;             // asked after each item

  // The time limit has passed: runs the rest in the background.
  virtual void ContinueLater(Block rest) = 0;
  // Called once for each run. The duration is in microseconds, and none when no totals were found.
  virtual void Finished(int32_t status, std::optional<uint64_t> duration) = 0;
};
