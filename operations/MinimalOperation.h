// Carries a client's questions while a file provider checks an action that the client has made.
#pragma once

#include "operations/Operation.h"

class TMinimalOperation final : public TOperation {
 public:
  static TRef<TOperation*> Make(const OperationSelector& selector) {
    return TAutoRef<TOperation*>(new TMinimalOperation(selector));
  }

 private:
  explicit TMinimalOperation(const OperationSelector& selector)
      : TOperation(selector, kOperationNoOptions) {}
  int32_t OperationSize(const TNodePtr&, const TNodePtr&, TOperationRecord&) override {
    return kStatusOK;
  }
};
