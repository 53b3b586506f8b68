// Renames items, and makes new folders and aliases. The node does it as the user, and asks this
// operation for the helper when the user is refused.
#pragma once

#include "nodes/properties/RenameOperation.h"
#include "services/RequestOperation.h"

class TTamsketHelperNewFileSystemObjectOperation final : public TRequestOperation,
                                                         private IRenameOperation {
 public:
  using TRequestOperation::TRequestOperation;

  int32_t Perform() override;
  TString LogOperationName(const Record&) const override { return "NEWFILESYSTEMOBJECT"; }

 private:
  int32_t ResolveConflict(const Record& record) override;
  // Each gives the item that it has renamed or made.
  int32_t CarryOut(const TOperationRecord& record, TNodePtr& item);
  int32_t RenameSource(const TOperationRecord& record, TNodePtr& item);
  int32_t MakeFolder(const TOperationRecord& record, TNodePtr& item);
  int32_t MakeAlias(const TOperationRecord& record, TNodePtr& item);
  int32_t Rename(const TNodePtr& node, const TString& name, bool setExtensionHidden,
                 bool extensionHidden) override;

  std::vector<TNodePtr> fItems;  // one a record; the client hears of them after the last
};
