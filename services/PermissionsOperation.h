// Changes the owners, the modes or the access lists of all that a folder encloses.
#pragma once

#include "services/RequestOperation.h"

class TPermissionsOperation final : public TRequestOperation {
 public:
  using TRequestOperation::TRequestOperation;

  TString LogOperationName(const Record&) const override { return "PERMISSIONS"; }

 private:
  // So that the user is asked before the first request, not in the middle of it.
  bool NeedsAuthentication(const Record&) const override { return true; }
  int32_t ResolveConflict(const Record& record) override;
  int32_t SetPermissions(TNode& folder);
  void HandleMsgFromHelper(const VrelMessage& message) override;
};
