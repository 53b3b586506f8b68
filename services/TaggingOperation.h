// Writes tags and labels. It starts the helper only for an item that the user may not change.
#pragma once

#include "services/RequestOperation.h"

class TTamsketHelperTaggingOperation final : public TRequestOperation {
 public:
  using TRequestOperation::TRequestOperation;

  TString LogOperationName(const Record&) const override { return "TAGGING"; }

 private:
  int32_t ResolveConflicts() override;
  int32_t ResolveConflict(const Record& record) override;
  int32_t SetTags(const TNodePtr& node, TRef<QkArrayRef> tagsAndLabel);
  int32_t SetTagsThroughHelper(const TNode& node, const TFSInfo& item, QkArrayRef tagsAndLabel);
};
