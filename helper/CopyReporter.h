// Reports a copy to the client, one message for each call of the copy engine.
#pragma once

#include "copyengine/OperationReporter.h"
#include "helper/Job.h"

class TCopyReporter final : public TOperationReporter {
 public:
  // `isCloning` tells that the copy takes no time for data.
  TCopyReporter(const TJob& job, bool isCloning) : fJob(job), fIsCloning(isCloning) {}

  bool HasRoot() const { return fHasRoot; }  // once the copy has ended: its root is whole

  Counts DoneBefore() const override {
    const HelperState& done = fJob.state;
    return {done.bytesCompleted, done.visibleItemsCompleted, done.itemsCompleted};
  }
  bool WantsStatus() const override { return true; }
  void UpdateStatus(const Progress& progress) override;
  uint32_t StatusChangeInterval() const override;
  // A pause holds the copy by itself.
  bool CancelRequested() override { return fJob.client.IsCancelled(); }
  int32_t ReportError(const Error& error) override;

  Decision OperationPre(const Ptr&, const Ptr&) override { return {}; }
  Decision OperationKXKPre(const Ptr&, bool, const Ptr&) override { return {}; }
  bool WantsPost() const override { return false; }
  void OperationPost(const Ptr&, const Ptr&, NodeNodeOperationPostProcResultFlags) override {}
  // The client has fetched all contents before, since no provider serves the helper.
  int32_t OperationCoordination(const Ptr&, const Ptr&, TRef<QkURLRef>&) override {
    return kStatusNotClaimed;
  }
  void OperationCloudFault(const Ptr&, const Ptr&) override {}

  void FlushRootLock(const Ptr& target) override;

 private:
  const TJob& fJob;
  const bool fIsCloning;
  bool fHasRoot = false;
};

// The root of a copy is whole, or stays as far as it has come.
void ReportRoot(const TJob& job, const TQkURLInfo& root, bool isCancelled);
