// The base of the operations that go on until their client ends them: it asks for one thing after
// the other (TSuboperationRequest), and each is done for every record.
#pragma once

#include "operations/SuboperationRequest.h"
#include "services/HelperOperation.h"

class TRequestOperation : public TVKHelperOperation {
 public:
  using TVKHelperOperation::TVKHelperOperation;

  void SetRequest(const std::shared_ptr<TSuboperationRequest>& request) override {
    fRequest = request;
  }
  NodeSuboperation GetSuboperation() const override { return fRequest ? fRequest->kind : 0; }
  int32_t TransformOperations() override { return kStatusOK; }

 protected:
  // Says what was done for the record, and to the item of that name. Gives the status for the run.
  int32_t FinishRecord(TOperationRecord& record, OperationType completed, const TString& item,
                       int32_t status);

  std::shared_ptr<TSuboperationRequest> fRequest;
};
