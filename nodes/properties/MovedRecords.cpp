#include "nodes/properties/MovedRecords.h"

#include "nodes/properties/PropertyOptions.h"

TFSInfo::Ptr CurrentRecordOf(TNode& node) {
  node.Set(NodeFlag::kMoved, false);
  TFSInfo::Ptr record = node.GetFSInfo();
  if (record->IsVirtual()) return record;
  const TString path = node.Path();
  if (path.IsEmpty() || path == record->Path()) return record;

  // A node is refreshed as the child of its parent's record.
  if (const TNodePtr parent = node.GetParent()) CurrentRecordOf(*parent);
  node.HandleSync(kRefreshRecord);
  return node.GetFSInfo();
}
