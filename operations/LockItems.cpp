// Placeholders: the items that a copy puts at its destination before the contents arrive.
#include "events/EventBatch.h"
#include "foundation/PathName.h"
#include "fsaccess/items/URLInfo.h"
#include "nodes/children/Namesake.h"
#include "nodes/stores/BrindaPlusPropertyStore.h"
#include "nodes/stores/StorePlaces.h"
#include "operations/Operation.h"

namespace {

bool HoldsItems(const TNode& folder) {
  return folder.IsContainer() || folder.AliasIsContainer();
}

// What the stores keep of it, but for the place of its icon.
std::vector<TPropertyInfo> StoreRecordsOf(const TNode& source) {
  TString key;
  const TNode::Store store =
      source.GetExtendedPropertyStoreAndKeyForProperty(/*create=*/true, prWayfenComment, key);
  if (!store) return {};
  return store->CopyPropertiesForName(key, /*skipIconPositions=*/true);
}

}  // namespace

int32_t TOperation::CreateNewChildLockItem(const TNodePtr& folder, TOperationRecord& record,
                                           const TString& name, const TNodePtr& source,
                                           TNodePtr& child) {
  child = {};
  if (name.IsEmpty()) return kStatusBadName;
  if (!HoldsItems(*folder)) return kStatusNoContainer;
  if (IsMigration(record)) record.SetNeedsAuthentication(true);

  ForgetFormerRecords(folder, SlashesToColons(name));
  const uint64_t reading = TFSInfo::NextReading();
  bool isFinished = false;
  if (const int32_t status =
          CreateNewLockItem(record, SlashesToColons(name), folder, child, isFinished))
    return status;
  const TNodePtr made = child;
  TNodeEventPtrs events;
  RemoveNamesake(folder, made->Name(), reading, /*owner=*/nullptr, events);
  events.SendNotifications();
  const std::vector<TPropertyInfo> records = StoreRecordsOf(*source);
  folder->AddChild(child, records, record.GetPropertyList());
  if (!child) {  // the folder has left the graph meanwhile
    DeleteLockItem(record, folder, made);
    return kStatusNoItem;
  }
  if (child != made) {  // a listing was quicker, and its node has no records yet
    child->CopyProperties(records, child->GetExtendedPropertyStore(/*create=*/true,
                                                                   /*forIconPosition=*/false));
  }
  if (isFinished) {
    UpdateStatusThroughput(0, /*itemMode=*/true);
    ReportStatus(/*force=*/false);
  } else {
    fPlaceholders.insert(child);
    child->AddTemporaryProperties(source);
  }
  return kStatusOK;
}

// A new file of the user's may look like a placeholder, so only this operation's own are deleted.
int32_t TOperation::DeleteChildLockItem(const TNodePtr& folder, TOperationRecord& record,
                                        const TNodePtr& child, bool alsoBusyFolders) {
  const bool isPlaceholder = (alsoBusyFolders && child->LowLevelIsLockFile()) ||
                             child->GetFSInfo()->GetType() == TQkURLInfo::kLockFileType;
  int32_t status = kStatusNoItem;
  if (fPlaceholders.contains(child) && isPlaceholder) {
    if (IsMigration(record)) record.SetNeedsAuthentication(true);
    status = HoldsItems(*folder) ? DeleteLockItem(record, folder, child) : kStatusNoContainer;
  }
  child->RemoveTemporaryProperties();
  if (status != kStatusOK) return status;
  fPlaceholders.erase(child);
  TNodeEventPtrs events;
  child->Remove(/*removeStoreProperties=*/true, &events);
  events.SendNotifications();
  return kStatusOK;
}
