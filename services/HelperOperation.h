// TVKHelperOperation is the base of the operations that clients start. The helper program does what
// takes long or needs other rights; what it reports while it works becomes the operation's own
// reports.
//
// The operation runs on its task's queue. The program's messages come on another thread, meanwhile.
#pragma once

#include "operations/Operation.h"
#include "services/HelperContext.h"

class TVKHelperOperation : public TOperation, protected TVKHelperContext {
 public:
  TVKHelperOperation(const OperationSelector& selector, const TString& prompt,
                     OperationOptions options)
      : TOperation(selector, options), TVKHelperContext(options, prompt) {}

  void Cancel() override;
  void Pause() override { PauseHelper(); }
  void Resume() override { ResumeHelper(); }
  void KillHelper() override { Quit(); }
  void Finalize() override { Quit(); }

  IHelper* Helper() override { return this; }
  int32_t Deleting(const TFSInfo& item, OperationResolution resolution, bool deleteBusy,
                   bool reportProgress) override;

 protected:
  int32_t OperationSize(const TNodePtr& source, const TNodePtr& destination,
                        TOperationRecord& record) override;
  void HandleMsgFromHelper(const VrelMessage& message) override;

  // What the client has answered to the last error of the current request, or 0.
  int32_t TakeResult() { return fResult.exchange(kStatusOK); }

 private:
  void UpdateSpaceNeeds(const VrelMessage& sizes);
  void HandleStatus(const VrelMessage& message);
  void HandleFlushRootLock(const VrelMessage& message);
  void HandleError(const VrelMessage& message);

  std::atomic<int32_t> fResult = kStatusOK;
};
