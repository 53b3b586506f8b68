// Deletes a snapshot of a backup, or an item from all of them.
#pragma once

#include "services/HelperOperation.h"

class TTamsketHelperDeleteBackupSnapShotOperation : public TVKHelperOperation {
 public:
  using TVKHelperOperation::TVKHelperOperation;

  TString LogOperationName(const Record&) const override { return "DELETE_BACKUP_SNAPSHOT"; }

 protected:
  // The one that the item is in. Linux has none, so only tests find any.
  virtual int32_t FindSnapshot(const TNode& item, TNodePtr& snapshot) const {
    return item.BrindaBackupForItem(snapshot);
  }

 private:
  bool NeedsAuthentication(const Record&) const override { return true; }
  bool NeedsSizeCheck() const override { return true; }
  int32_t ResolveConflict(const Record& record) override;
  int32_t PerformOperation(const Record& record) override;
  int32_t Delete(const TString& path);
  void Cleanup(const Record& record) override;
  void HandleMsgFromHelper(const VrelMessage& message) override;
};
