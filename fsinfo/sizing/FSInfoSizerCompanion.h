// Rides along in the walk that sizes a folder. It records the totals of the subfolders on their
// nodes, and keeps the walk out of those whose totals are known. One thread at a time.
#pragma once

#include <vector>

#include "fsaccess/walking/OperationSizer.h"
#include "fsinfo/sizing/SizedFolder.h"

class TFSInfoSizerCompanion final : public TQkURLIteratorCompanion {
 public:
  // The totals are the walk's, and outlive the companion.
  TFSInfoSizerCompanion(ISizedFolder::Ptr root, TOperationSizer::Totals& runningTotals)
      : fRootNode(std::move(root)), fRunningTotals(runningTotals) {}

  bool NewIteration(TQkURLInfo& folder) override;
  void FinishIteration() override;
  void SetContainsDatalessFolders() override;

 private:
  struct TFolderStatistics {
    ISizedFolder::Ptr node;  // null when the folder has none
    TRef<QkURLRef> url;
    TOperationSizer::Totals atEntry;
    bool isKnown = false;  // its node has the totals already
    bool containsDatalessFolders = false;
  };

  const ISizedFolder::Ptr fRootNode;
  TOperationSizer::Totals& fRunningTotals;
  std::vector<TFolderStatistics> fStack;  // the open folders, the sized one first
};

// What the walk has counted between two moments.
TFolderSizeRecord TotalsSince(const TOperationSizer::Totals& now,
                              const TOperationSizer::Totals& before = {});
