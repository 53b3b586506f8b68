// Sizing a folder node with the sizer of fsinfo/sizing.
#pragma once

#include <atomic>
#include <memory>

#include "events/tasks/NodeTask.h"
#include "fsinfo/sizing/SizedFolder.h"

class TSizingRun final : public ISizingRun {
 public:
  // The folder is a container. Without a task the run goes on whether anybody observes it or not.
  TSizingRun(TNodePtr folder, TNodeTask::Ptr task);

  int32_t Status() const { return fStatus; }  // once it has finished

  ISizedFolder::Ptr Folder() const override { return fSizedFolder; }
  bool IsSynchingAppropriate() const override;
  bool IsCanceled() const override;
  void ContinueLater(Block rest) override;
  void Finished(int32_t status, std::optional<uint64_t> duration) override;

 private:
  bool IsUnwanted() const;

  const TNodePtr fNode;
  const TNodePtr fParentNode;  // as it was at the start
  const TNodeTask::Ptr fTask;
  const ISizedFolder::Ptr fSizedFolder;
  std::atomic<int32_t> fStatus = kStatusOK;
};

// Whether somebody shows the folder's size: an observer of its tree, or of its parent's.
bool IsSizeObserved(const TNode& folder, const TNodePtr& parent);
