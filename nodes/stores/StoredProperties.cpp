// Reading, writing and removing the properties that a node has in its folder's store.
#include "fsaccess/volumes/VolumeInfo.h"
#include "nodes/stores/BrindaPlusPropertyStore.h"
#include "nodes/stores/RecordsInTransit.h"
#include "nodes/stores/StorePlaces.h"
#include "nodes/sync/SyncOptions.h"
#include "tamsket/PropertyStore.h"

namespace {

// Both limits are inclusive: 1500 bytes pass and 1501 do not. A text of 750 units takes the same
// 1500 bytes in UTF-16, and a character outside the basic plane counts as two units.
constexpr uint32_t kLongestBlob = 1500;  // bytes
constexpr int64_t kLongestText = 750;    // UTF-16 units

// Such a value would not fit into a page of the file, and be gone when the store is next read.
bool IsTooLarge(const TPropertyReference& value) {
  if (value.DataType() == RulesOf(PropertyKind::Blob).dataType) {
    Blob size;
    value.AsBlob(size, /*grow=*/{});  // without a buffer, this only tells the length
    return size.length > kLongestBlob;
  }
  return value.As<TString>().value.Length() > kLongestText;
}

// Looks only for a store that is there already, so asking does not open one. Without a store the
// answer is 0, not an error. Changes count only on a volume whose stores are persistent.
int32_t GetStoreStatus(const TNode& node, TPropertyReference& value) {
  int32_t bits = 0;
  if (const auto store =
          node.GetExtendedPropertyStore(/*create=*/false, /*forIconPosition=*/false)) {
    const TNode::Volume volume = node.GetVolumeInfo();
    if (store->IsOpen()) bits |= kVKStoreIsLoaded;
    if (store->HasChangesToWrite() && volume && volume->HasPersistentStores())
      bits |= kVKStoreHasChanges;
  }
  return value.SetAs(NodeVKStoreStatus(bits));
}

// Only the bit for changes has an effect, and only on a store that has none to write. The other
// bits are ignored, and a set bit cannot be cleared this way.
int32_t SetStoreStatus(const TNode& node, TBrindaPlusPropertyStore& store,
                       const TPropertyReference& value) {
  const auto [bits, status] = value.As<int64_t>(0);
  if ((bits & kVKStoreHasChanges) && !store.HasChangesToWrite()) {
    store.SetDirty();
    RequestFlush(node);
  }
  return status;
}

// Searches find a comment in the item's metadata. Null removes it there.
void CopyCommentToMetadata(const TNode& node, QkStringRef comment) {
  node.GetFSInfo()->SetPwAttributeIfAppropriate(prWayfenComment, comment);
}

}  // namespace

// The status is about the store itself and is answered before a store is looked up. Without `load`
// only a store that exists already is asked, so kStatusNoStore can also mean that none has been
// opened yet.
int32_t TNode::GetExtendedProperty(Property code, TPropertyReference& value, bool load) const {
  if (code == prVKStoreStatus) return GetStoreStatus(*this, value);
  TString key;
  const Store store = GetExtendedPropertyStoreAndKeyForProperty(/*create=*/load, code, key);
  return store ? store->GetProperty(key, code, value, load) : kStatusNoStore;
}

int32_t TNode::SetExtendedProperty(Property code, const TPropertyReference& value,
                                   NodeRequestOptions options) {
  TString key;
  // Setting the status must not bring a store into being.
  const Store store =
      GetExtendedPropertyStoreAndKeyForProperty(/*create=*/code != prVKStoreStatus, code, key);
  if (!store) return kStatusNoStore;
  if (code == prVKStoreStatus) return SetStoreStatus(*this, *store, value);
  if (IsTooLarge(value)) return kStatusValueTooLarge;

  const bool dontMarkDirty = HasAny(options, kDontMarkStoreDirty);
  // The name comes from Edit and may differ from `key`: amid a rename the records still stand
  // under the old one.
  const auto set = [&](const TString& name) {
    return store->SetProperty(name, code, value, dontMarkDirty);
  };
  // Any status but zero ends the call, so a write that failed or changed nothing asks for no flush
  // and leaves the metadata alone.
  if (const int32_t status = TRecordsInTransit::Edit(*this, key, set)) return status;
  RequestFlush(*this);
  if (code == prWayfenComment) {
    const auto [comment, status] = value.As<TString>();
    if (status == kStatusOK) CopyCommentToMetadata(*this, comment.Held());
  }
  return kStatusOK;
}

// The originator information is kept with the item and needs no store. For the rest,
// kStatusNothingChanged is handed on as it is, so that RemovePropertyValue can tell a real removal
// from an idle one.
int32_t TNode::RemoveProperty(Property code) {
  if (code == prOriginatorInfo) return GetFSInfo()->RemoveOriginatorInfo();
  TString key;
  const Store store = GetExtendedPropertyStoreAndKeyForProperty(/*create=*/true, code, key);
  if (!store) return kStatusNoStore;
  const auto remove = [&](const TString& name) { return store->RemoveProperty(name, code); };
  if (const int32_t status = TRecordsInTransit::Edit(*this, key, remove)) return status;
  RequestFlush(*this);
  if (code == prWayfenComment) CopyCommentToMetadata(*this, nullptr);
  return kStatusOK;
}

// To remove what is not there counts as success, but only a real removal is announced.
int32_t TNode::RemovePropertyValue(Property code) {
  const int32_t status = RemoveProperty(code);
  if (status == kStatusOK) SendNotification(kEventPropertyChanged, this, code);
  return status == kStatusNothingChanged ? kStatusOK : status;
}

// Folders that keep their own records take them under the parent key, other nodes under their name
// in the given store. If the store refuses the records, neither a flush nor a change of metadata
// follows, and the caller is not told. Without a comment among the records, the one in the
// metadata stays.
void TNode::CopyProperties(std::vector<TPropertyInfo> records, const Store& store) {
  if (!store || IsVirtual()) return;
  const TString key =
      FolderOfRecords(*this) == this ? GetParentKeyName() : GetPropertyStoreKeyName();
  bool hadComment = false;
  TString comment;
  if (store->CopyProperties(records, key, hadComment, comment) != kStatusOK) return;
  RequestFlush(*this);
  if (hadComment) CopyCommentToMetadata(*this, comment.Held());
}
