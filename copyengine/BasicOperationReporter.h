// Reports a copy to the callbacks that its client gave to _NodeOperationV5 or _NodeKXKMigrate.
#pragma once

#include "copyengine/OperationReporter.h"
#include "foundation/ClientBlock.h"

struct CopyClient {
  const void* reference;
  _NodeOperationCopyCallbacksV5 callbacks;
  // Of a migration, which has no other callback before an item.
  decltype(_NodeKXKMigrateCallbacks::preprocess) migrate;
  THeldClientContext context;
  uint32_t statusInterval;
  TString requestedName;  // empty: the target bears the name of the source

  void* Info() const { return context.fContext.info; }
  TString TargetName(const TQkURLInfo& source) const;
  void ReportStatus(const TQkURLInfo* item, int64_t bytes, int64_t visibleItems, int64_t items,
                    int64_t throughput, OperationStage stage) const;
};

class TBasicOperationReporter final : public TOperationReporter {
 public:
  // Cancelling also ends the claims of the operation that wait.
  TBasicOperationReporter(const CopyClient& client, int32_t operationID)
      : fClient(client), fOperationID(operationID) {}

  bool WantsStatus() const override { return fClient.callbacks.status; }
  void UpdateStatus(const Progress& progress) override;
  uint32_t StatusChangeInterval() const override { return fClient.statusInterval; }
  bool CancelRequested() override;
  int32_t ReportError(const Error& error) override;
  Decision OperationPre(const Ptr& source, const Ptr& destination) override;
  // About the whole copy, before anything is done. Only the first of the callbacks hears of that.
  Decision RootPre(const Ptr& source, const Ptr& destination);
  Decision OperationKXKPre(const Ptr& source, bool flag, const Ptr& destination) override;
  bool WantsPost() const override { return fClient.callbacks.postprocess; }
  void OperationPost(const Ptr& source, const Ptr& destination,
                     NodeNodeOperationPostProcResultFlags flags) override;
  int32_t OperationCoordination(const Ptr& source, const Ptr& destination,
                                TRef<QkURLRef>& url) override;
  void OperationCloudFault(const Ptr& source, const Ptr& destination) override;
  void FlushRootLock(const Ptr&) override { fHasRoot = true; }
  bool HasRoot() const { return fHasRoot; }  // once the copy has ended

 private:
  const CopyClient& fClient;
  const int32_t fOperationID;
  bool fHasRoot = false;  // the root's copy is whole
};
