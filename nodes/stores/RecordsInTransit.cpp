#include "nodes/stores/RecordsInTransit.h"

#include <algorithm>
#include <atomic>
#include <mutex>
#include <unordered_map>

#include "nodes/stores/BrindaPlusPropertyStore.h"
#include "nodes/stores/StorePlaces.h"

namespace {

struct Transits {
  struct OfNode {
    TString key;  // under which the records stand now
    int count = 0;
  };

  // Held while records are moved or edited in memory. Only leaf locks are taken under it.
  std::recursive_mutex lock;
  std::unordered_map<const TNode*, OfNode> byNode;  // guarded by the lock
  std::atomic<int> count = 0;                       // changed under the lock
};

Transits& AllTransits() {
  static auto& transits = *new Transits;
  return transits;
}

// Many editors save by renaming "a" to "a~" and writing a new "a". A listing may come in between,
// so a backup only gets a copy of the records.
int32_t CarryOver(TBrindaPlusPropertyStore& store, const TString& from, const TString& to,
                  bool& hadComment, TString& comment) {
  if (to != from + "~") return store.RenameProperties(from, to, hadComment, comment);
  std::vector<TPropertyInfo> records =
      store.CopyPropertiesForName(from, /*skipIconPositions=*/false);
  return store.CopyProperties(records, to, hadComment, comment);
}

}  // namespace

TRecordsInTransit::TRecordsInTransit(const TNode& node)
    : fNode(&node),
      fFolder(node.IsVolume() ? TNodePtr() : FolderOfPosition(node)),
      fKeptOwnRecords(FolderOfRecords(node) == fNode) {
  Transits& all = AllTransits();
  const std::lock_guard guard(all.lock);
  Transits::OfNode& transit = all.byNode[&node];
  if (transit.count++ == 0) transit.key = node.GetPropertyStoreKeyName();
  ++all.count;
}

TRecordsInTransit::~TRecordsInTransit() {
  Transits& all = AllTransits();
  const std::lock_guard guard(all.lock);
  if (--all.byNode[fNode.get()].count == 0) all.byNode.erase(fNode.get());
  --all.count;
}

bool TRecordsInTransit::AreAnyUnderWay() {
  return AllTransits().count > 0;
}

TString TRecordsInTransit::KeyOf(const TNode& node) {
  if (!AreAnyUnderWay()) return node.GetPropertyStoreKeyName();
  Transits& all = AllTransits();
  const std::lock_guard guard(all.lock);
  const auto transit = all.byNode.find(&node);
  return transit == all.byNode.end() ? node.GetPropertyStoreKeyName() : transit->second.key;
}

int32_t TRecordsInTransit::Edit(const TNode& node, const TString& key,
                                const std::function<int32_t(const TString& key)>& edit) {
  const std::lock_guard guard(AllTransits().lock);
  return edit(key == TNode::GetParentKeyName() ? key : KeyOf(node));
}

void TRecordsInTransit::ArriveAt(const TFSInfo& renamed) const {
  const TNode::Store store = StoreIn(fFolder, /*create=*/true);
  if (!store) return;
  store->CatchUpWithFile();  // or what another process has noted would stay under the old name

  bool hasMoved = false;
  bool hadComment = false;
  TString comment;
  {
    Transits& all = AllTransits();
    const std::lock_guard guard(all.lock);
    TString& key = all.byNode[fNode.get()].key;
    const TString name = StoreNameOf(fNode->IsRemoved() ? renamed : *fNode->GetFSInfo());
    const TString old = std::exchange(key, key.BeginsWith("/"_qk) ? TString("/"_qk) + name : name);
    if (key == old) return;
    hasMoved = CarryOver(*store, old, key, hadComment, comment) == kStatusOK;
  }
  if (hasMoved) {
    // Until the file says so too, the next cleaning would take the records for those of nobody.
    RequestFlush(*fFolder);
    if (hadComment)
      renamed.SetPwAttributeIfAppropriate(prWayfenComment,
                                          comment.IsEmpty() ? nullptr : comment.Held());
  }
  if (fKeptOwnRecords != (FolderOfRecords(*fNode) == fNode)) CopyBetweenStores();
}

// The name makes a burn folder, which keeps its records in its own store. The old ones stay, since
// the other store may not be writable.
void TRecordsInTransit::CopyBetweenStores() const {
  const TNode::Store own = StoreIn(fNode, /*create=*/true);
  const TNode::Store ofParent = StoreIn(fFolder, /*create=*/true);
  if (!own || !ofParent) return;
  const TNode::Store& from = fKeptOwnRecords ? own : ofParent;
  const TString key = fKeptOwnRecords ? TNode::GetParentKeyName() : KeyOf(*fNode);
  std::vector<TPropertyInfo> records = from->CopyPropertiesForName(key, /*skipIconPositions=*/true);
  // A comment that the user has removed must not come back with the old records.
  if (std::ranges::count(records, prWayfenComment, &TPropertyInfo::Code) == 0)
    fNode->RemoveProperty(prWayfenComment);
  fNode->CopyProperties(std::move(records), fKeptOwnRecords ? ofParent : own);
}
