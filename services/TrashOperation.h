// Deletes what is in trash folders, of which the client gives one a record.
#pragma once

#include "services/HelperOperation.h"

class TTamsketHelperTrashOperation final : public TVKHelperOperation {
 public:
  TTamsketHelperTrashOperation(const OperationSelector& selector, const TString& prompt,
                               OperationOptions options);

  int32_t TransformOperations() override;
  TString LogOperationName(const Record&) const override { return "TRASH"; }

 private:
  bool NeedsAuthentication(const Record&) const override { return true; }
  int32_t PerformOperation(const Record& record) override;
  int32_t Empty(const TNode& trash, const TString& path, bool deleteLocked);
  void Cleanup(const Record& record) override;

  void HandleMsgFromHelper(const VrelMessage& message) override;
  void HandleStatus(const VrelMessage& message);
  void HandleError(const VrelMessage& message);
};
