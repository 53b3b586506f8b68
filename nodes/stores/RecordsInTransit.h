// Carries a node's store records over to its new name.
//
// Make one before the name changes. While it exists, no store is cleaned: for a moment the records
// stand under a name that neither a child nor the disk has.
#pragma once

#include "nodes/Node.h"

class TRecordsInTransit {
 public:
  explicit TRecordsInTransit(const TNode& node);
  ~TRecordsInTransit();
  TRecordsInTransit(const TRecordsInTransit&) = delete;
  TRecordsInTransit& operator=(const TRecordsInTransit&) = delete;

  // `renamed` is the item's record under its new name. The node may have left the graph meanwhile.
  void ArriveAt(const TFSInfo& renamed) const;

  static bool AreAnyUnderWay();

 private:
  void CopyBetweenStores(const TString& name) const;

  const TNodePtr fNode;
  const TNodePtr fFolder;  // whose store has records under the name; empty when none has
  const TString fName;
  const TString fKey;  // the name, perhaps with a prefix
  const bool fKeptOwnRecords;
};
