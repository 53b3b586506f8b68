// Keeps store records with their items: they follow a new name, and go when the item has gone.
//
// Comments and positions are the user's work. None is removed on the word of the graph alone: the
// disk must say too that there is no such item.
#include "nodes/globals/GlobalNodes.h"
#include "nodes/stores/BrindaPlusPropertyStore.h"
#include "nodes/stores/RecordsInTransit.h"
#include "nodes/stores/StorePlaces.h"

bool TNode::ReconcileProperties(const TFSInfo::Ptr& fresh, TNodeEventPtrs& events,
                                bool keepProviderItem) {
  const TFSInfo::Ptr current = GetFSInfo();
  if (!CanHaveRecords(*current) || StoreNameOf(*current) == StoreNameOf(*fresh))
    return ReconcileInternalProperties(fresh, events, keepProviderItem);

  const TRecordsInTransit records(*this);
  const bool wasReplaced = ReconcileInternalProperties(fresh, events, keepProviderItem);
  if (!IsRemoved()) records.ArriveAt(*GetFSInfo());  // not `fresh`, which may have been refused
  return wasReplaced;
}

void TNode::RemoveExtendedProperties() const {
  // What a folder keeps in its own store goes with it.
  if (IsVirtual() || IsVolume()) return;
  const Store store = StoreInUse(FolderOfPosition(*this));
  if (!store) return;
  // At once: the next item with this name may come right after.
  const TString key = GetPropertyStoreKeyName();
  if (store->FolderLacks(key) && store->RemovePropertiesForName(key)) RequestFlush(*this);
}

void TNode::ScavengeProperties(bool openOnly) const {
  if (!IsContainer() || IsVirtual()) return;
  const Store store = StoreIn(this, /*create=*/true);
  if (!store) return;
  if (store->IsUnread()) store->CatchUpWithFile();  // the folder may have become readable
  if (openOnly) return;

  std::unordered_set<TString> names = store->UniqueNameList();
  names.erase(GetParentKeyName());
  if (names.empty()) return;
  for (const TNodePtr& child : CopyChildren()) names.erase(child->GetPropertyStoreKeyName());
  if (TGlobalNodes::IsApplicationsNode(this) || TGlobalNodes::Is(GlobalNode::kUtilities, this))
    std::erase_if(names, [](const TString& name) { return name.BeginsWith("/"_qk); });
  // After the children were read: a child that had its new name by then is still counted here, or
  // has its records already.
  if (TRecordsInTransit::AreAnyUnderWay()) return;

  bool hasRemoved = false;
  for (const TString& name : names)
    hasRemoved |= store->FolderLacks(name) && store->RemovePropertiesForName(name);
  if (hasRemoved) RequestFlush(*this);
}
