#include "nodes/stores/RecordsInTransit.h"

#include <atomic>

#include "nodes/stores/BrindaPlusPropertyStore.h"
#include "nodes/stores/StorePlaces.h"

namespace {

std::atomic<int> gRecordsInTransit = 0;

}  // namespace

TRecordsInTransit::TRecordsInTransit(const TNode& node)
    : fNode(&node),
      fFolder(node.IsVolume() ? TNodePtr() : FolderOfPosition(node)),
      fName(StoreNameOf(*node.GetFSInfo())),
      fKey(node.GetPropertyStoreKeyName()),
      fKeptOwnRecords(FolderOfRecords(node) == fNode) {
  ++gRecordsInTransit;
}

TRecordsInTransit::~TRecordsInTransit() {
  --gRecordsInTransit;
}

bool TRecordsInTransit::AreAnyUnderWay() {
  return gRecordsInTransit > 0;
}

void TRecordsInTransit::ArriveAt(const TFSInfo& renamed) const {
  const TString name = StoreNameOf(renamed);
  const TNode::Store store = name != fName ? StoreIn(fFolder, /*create=*/true) : nullptr;
  if (!store) return;

  const TString key = fKey.BeginsWith("/"_qk) ? TString("/"_qk) + name : name;
  bool hadComment = false;
  TString comment;
  if (store->RenameProperties(fKey, key, hadComment, comment) == kStatusOK) {
    // Until the file says so too, the next cleaning would take the records for those of nobody.
    RequestFlush(*fFolder);
    if (hadComment)
      renamed.SetPwAttributeIfAppropriate(prWayfenComment,
                                          comment.IsEmpty() ? nullptr : comment.Held());
  }
  if (fKeptOwnRecords != (FolderOfRecords(*fNode) == fNode)) CopyBetweenStores(key);
}

// The name makes a burn folder, which keeps its records in its own store. The old ones stay, since
// the other store may not be writable.
void TRecordsInTransit::CopyBetweenStores(const TString& name) const {
  const TNode::Store own = StoreIn(fNode, /*create=*/true);
  const TNode::Store ofParent = StoreIn(fFolder, /*create=*/true);
  if (!own || !ofParent) return;
  const TNode::Store& from = fKeptOwnRecords ? own : ofParent;
  const TString& key = fKeptOwnRecords ? TNode::GetParentKeyName() : name;
  fNode->CopyProperties(from->CopyPropertiesForName(key, /*skipIconPositions=*/true),
                        fKeptOwnRecords ? ofParent : own);
}
