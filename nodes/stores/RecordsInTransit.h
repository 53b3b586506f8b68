// Carries a node's store records over to its new name.
//
// Make one before the name changes. While it exists, no store is cleaned: for a moment the records
// stand under a name that neither a child nor the disk has, and are read and written there. Several
// threads may each have one for the same node.
#pragma once

#include <functional>

#include "nodes/Node.h"

class TRecordsInTransit {
 public:
  explicit TRecordsInTransit(const TNode& node);
  ~TRecordsInTransit();
  TRecordsInTransit(const TRecordsInTransit&) = delete;
  TRecordsInTransit& operator=(const TRecordsInTransit&) = delete;

  // The records go to the name that the node has now. When it has left the graph meanwhile, they go
  // to that of `renamed`, the item's record under its new name.
  void ArriveAt(const TFSInfo& renamed) const;

  static bool AreAnyUnderWay();
  // The name that the node's records stand under in its parent's store.
  static TString KeyOf(const TNode& node);
  // Lets no records move while `edit` runs, so that must not wait for the disk. It is given `key`,
  // or the name that the node's records have gone to since.
  static int32_t Edit(const TNode& node, const TString& key,
                      const std::function<int32_t(const TString& key)>& edit);

 private:
  void CopyBetweenStores() const;

  const TNodePtr fNode;
  const TNodePtr fFolder;  // whose store has records under the name; empty when none has
  const bool fKeptOwnRecords;
};
