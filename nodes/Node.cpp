/*
 * Keeps the current record, volume, parent and rarely needed extras of a node, and guards them
 * with one of 256 locks that all nodes share. A new record comes in through SetFSInfo or
 * ReplaceFSInfo, and both lead to TakeRecord. It notes the former state, has ExchangeRecord swap
 * the record under the parent's list lock, and only after an accepted swap adjusts paths, stores,
 * provider item and volume.
 */
#include "nodes/Node.h"

#include <array>

#include "events/Context.h"
#include "fsaccess/volumes/VolumeInfo.h"
#include "fsinfo/providers/DetachedSyncRoots.h"
#include "nodes/NodeOverflow.h"
#include "nodes/children/ChildrenList.h"
#include "nodes/children/RecordOrder.h"
#include "nodes/globals/GlobalNodes.h"
#include "nodes/objects/ObjectNodes.h"
#include "nodes/stores/StorePlaces.h"
#include "nodes/traits/RegionRestrictions.h"
#include "platform/sources/ProviderItem.h"

using enum RecordFlag;

namespace {

// One lock for all nodes gave eight threads a third of the copies that these give.
struct alignas(64) Stripe {
  UnfairLock lock;
};
// Constant initialisation makes the locks usable before any dynamic initialiser runs.
constinit std::array<Stripe, 256> gStripes;

bool IsOnAnotherVolume(const TFSInfo& newer, const TFSInfo& older, const TNode::Volume& volume) {
  if (newer.IsVirtual() || newer.Has(kNeverFetched)) return false;
  const int16_t number = newer.GetVRefNum();
  if (number == 0) return false;
  // Becoming a volume's root, or ceasing to be one, counts as a change whatever the numbers say.
  if (newer.IsVolumeRoot() != older.IsVolumeRoot()) return true;
  if (newer.Has(kMountTrigger) || older.Has(kMountTrigger))
    return newer.Has(kMountTrigger) != older.Has(kMountTrigger);
  return !volume || volume->VRefNum() != number;
}

// What a listing does not tell: the sizes of a whole tree, the version, what is observed.
void Inherit(TFSInfo& newer, const TFSInfo& older) {
  if (const auto size = older.Stored(&TFSInfoOverflow::folderSize)) {
    newer.Store(&TFSInfoOverflow::folderSize, size);
    newer.Set(kSizesWanted, older.Has(kSizesWanted));
    // A query hit's size counts as known from here on. The size of a record that was never fetched
    // is carried over, but not as known.
    newer.Set(kSizesKnown,
              !older.Has(kNeverFetched) && (older.Has(kSizesKnown) || older.IsQueryHit()));
  }
  if (older.Has(kVersionsFetched)) {
    if (const auto versions = older.Stored(&TFSInfoOverflow::versions))
      newer.Store(&TFSInfoOverflow::versions, versions);
  }
  newer.Set(kObservesChildMetadata, older.Has(kObservesChildMetadata));
  newer.ConfirmAt(older.Reading());
  // The flag is only set here, never cleared, so a late refresh cannot bring a removed node back.
  if (older.Has(kRemoved)) newer.Set(kRemoved);
  if (newer.VirtualType() == FSInfoVirtualType::Places && newer.DisplayName() == newer.Name())
    newer.SetDisplayName(older.DisplayName());
}

// A different identifier in the same node means that another folder has taken the place. Records
// that were never fetched are not compared.
bool WasReplaced(const TFSInfo& folder, const TFSInfo& newer) {
  return folder.IsContainer() && !folder.Has(kNeverFetched) && !newer.Has(kNeverFetched) &&
         folder.GetObjectIdentifier() != newer.GetObjectIdentifier();
}

bool HasMoved(const TFSInfo& folder, const TFSInfo& newer) {
  return folder.IsContainer() && newer.IsContainer() && !newer.IsVirtual() &&
         folder.Path() != newer.Path();
}

}  // namespace

// Members are initialised in the order of the class, where fVolumeInfoPtr stands before fFSInfo.
// So VolumeInfoFor still reads the record before it is moved away; keep that order.
TNode::TNode(const TNodePtr& parent, TFSInfo::Ptr record, Volume volume)
    : fVolumeInfoPtr(volume ? std::move(volume) : VolumeInfoFor(parent, *record)),
      fFSInfo(std::move(record)),
      fParent(parent) {
  if (fFSInfo->IsContainer()) fChildrenList = new TChildrenList(*this);
}

TNode::~TNode() {
  if (fOverflow) {
    // Loaded once, so that the test and the call use the same pointer.
    const auto release = TContext::sReleaseCustomNodeCallback.load();
    if (release && fOverflow->fCustomNode) release(AsNodeRef(this), fOverflow->fCustomNode);
    if (fOverflow->fAliasTarget) SetAliasTarget({}, /*notify=*/false);
  }
  if (fFSInfo->IsApplication()) TRegionRestrictionManager::UnRegisterForRegionRestrictions(this);
  delete fChildrenList.exchange(nullptr);
}

NodeRef TNode::AsNodeRef(const TNode* node) {
  return reinterpret_cast<NodeRef>(TNodePtr::ObjectOf(node));
}

TNode* TNode::NodeFromNodeRef(NodeRef handle) {
  return Weak(handle);
}

// Dividing by the node size spreads neighbours: if one address gives stripe 5, the next node-sized
// step gives 6, and 256 steps on it is 5 again. Two nodes may thus share a lock, and holding both
// would deadlock.
UnfairLock& TNode::InfoLock() const {
  return gStripes[reinterpret_cast<uintptr_t>(this) / sizeof(TNode) % gStripes.size()].lock;
}

// Made on first demand. Readers such as GetCustomNode test fOverflow instead, and so allocate
// nothing.
TNodeOverflow& TNode::Overflow() {
  if (!fOverflow) fOverflow = std::make_unique<TNodeOverflow>();
  return *fOverflow;
}

TFSInfo::Ptr TNode::GetFSInfo() const {
  const std::lock_guard guard(InfoLock());
  return fFSInfo;
}

void TNode::SetFSInfo(TFSInfo::Ptr record, bool keepProviderItem) {
  // With nothing to compare, an older reading is accepted too. A volume's root still refuses a
  // mount trigger, and the caller is not told.
  ReplaceFSInfo(/*compared=*/nullptr, std::move(record), keepProviderItem);
}

bool TNode::ReplaceFSInfo(const TFSInfo::Ptr& compared, TFSInfo::Ptr record,
                          bool keepProviderItem) {
  return TakeRecord(record, keepProviderItem,
                    [&] { return ExchangeRecordAndPlace(record, compared.get()) != nullptr; });
}

bool TNode::TakeRecord(const TFSInfo::Ptr& record, bool keepProviderItem,
                       const std::function<bool()>& exchange) {
  const TFSInfo::Ptr before = GetFSInfo();
  const TRef<YBItem*> item = keepProviderItem ? before->GetYBItem() : nullptr;
  // Asked before the exchange, because afterwards the answer may rest on the new record.
  const bool hadProvider = item && GetYBProvider();
  const bool changesVolume = IsOnAnotherVolume(*record, *before, GetVolumeInfo());

  if (!exchange()) return false;
  // The node still has its former volume here, as SetVolumeInfo comes last.
  if (WasReplaced(*before, *record)) ForgetEmptyStoreOf(*before, GetVolumeInfo());
  if (HasMoved(*before, *record)) {
    MoveRecordsBelow();
    MoveStoresAlong(*this);
  }

  if (item && !record->GetYBItem()) {
    const bool isDetachedRoot =
        !hadProvider && TDetachedSyncRoots::IsDetached(item->fileURL().get());
    // The item stays while the node has a provider, or if it had none before and is a detached
    // root. A node that has just lost its provider loses the item too.
    if (GetYBProvider() || isDetachedRoot) record->SetYBItem(item.get());
  }
  if (changesVolume) {
    Volume volume = VolumeInfoFor(GetParent(), *record);
    // A lookup that finds no volume, or one numbered 0, leaves the former volume in place.
    if (volume && volume->VRefNum() != 0) SetVolumeInfo(std::move(volume));
  }
  return true;
}

TFSInfo::Ptr TNode::ExchangeRecordAndPlace(const TFSInfo::Ptr& record, const TFSInfo* compared) {
  TFSInfo::Ptr old;
  {
    const StParentLocked parent(*this);
    // Only a record that sorts elsewhere needs ChangeChild. `old` stays null if the record is
    // refused.
    if (parent.List() && !HaveSamePlace(*GetFSInfo(), *record)) {
      parent.List()->ChangeChild(*this, [&] { old = ExchangeRecord(record, compared); });
    } else {
      old = ExchangeRecord(record, compared);
    }
  }
  // A volume is in the super root's list too, which is short.
  if (old && old->IsVolumeRoot() && !HaveSamePlace(*old, *record)) {
    // The block above has ended, so the parent's list is no longer locked when the root's is
    // touched.
    if (const TNodePtr root = TGlobalNodes::GetIfMade(GlobalNode::kRoot))
      root->GetChildrenList()->InvalidateSortOrder();
  }
  return old;
}

TFSInfo::Ptr TNode::ExchangeRecord(const TFSInfo::Ptr& record, const TFSInfo* compared) {
  const std::lock_guard guard(InfoLock());
  // The same pointer is not enough, since MoveRecordsBelow confirms records in place. If the
  // compared one now stands at 12, a record read at 11 is refused and one read at 12 is taken.
  if (compared && (fFSInfo.get() != compared || compared->Reading() > record->Reading()))
    return nullptr;
  // A late listing may still show the trigger that has mounted this volume.
  if (fFSInfo->IsVolumeRoot() && record->Has(kMountTrigger)) return nullptr;
  if (record != fFSInfo) Inherit(*record, *fFSInfo);
  // An item can become a container later. The info lock keeps two threads from both making a list.
  if (record->IsContainer() && !fChildrenList) fChildrenList = new TChildrenList(*this);
  return std::exchange(fFSInfo, record);
}

// A record reaches its item by its path, so all that is known below a folder moves with it. What
// was read or copied before has the former path, and is refused from now on as an older reading.
void TNode::MoveRecordsBelow() const {
  const uint64_t reading = GetFSInfo()->Reading();
  // Folders come before what they hold, so each has its new URL by the time its children follow
  // it.
  for (const TNodePtr& folder : RecursiveChildrenAndSelf(/*observedOnly=*/false)) {
    const TRef<QkURLRef> url = folder->GetFSInfo()->QkURL();
    if (!url) continue;
    for (const TNodePtr& child : folder->CopyChildren()) {
      const std::lock_guard guard(child->InfoLock());
      if (child->fFSInfo->IsVirtual()) continue;
      child->fFSInfo->FollowFolderTo(url.get());
      child->fFSInfo->ConfirmAt(reading);
    }
  }
}

TNode::Volume TNode::GetVolumeInfo() const {
  const std::lock_guard guard(InfoLock());
  return fVolumeInfoPtr;
}

void TNode::SetVolumeInfo(Volume volume) {
  const std::lock_guard guard(InfoLock());
  fVolumeInfoPtr.swap(volume);  // the old record goes with the argument, after the lock
}

// Asks the parent through its info lock, so it must not be called under one.
TNode::Volume TNode::VolumeInfoFor(const TNodePtr& parent, const TFSInfo& record) {
  const bool inheritsVolume = parent && !record.IsVolumeRoot();
  if (record.IsVirtual()) {
    // A real folder has no virtual volume, so what is virtual in it lies on the folder's.
    if (inheritsVolume && !parent->IsVirtual()) return parent->GetVolumeInfo();
    return TFSVolumeInfo::GetVolumeInfoFor(inheritsVolume ? parent->VirtualType()
                                                          : record.VirtualType());
  }
  if (!parent && !record.IsVolumeRoot())
    return TFSVolumeInfo::GetVolumeInfoFor(ZvURL::fileURL("/"_qk, /*isDirectory=*/true).get());
  // A trigger is not mounted yet, and its own URL names no volume.
  const bool asksParent = inheritsVolume && record.Has(kMountTrigger);
  return TFSVolumeInfo::GetVolumeInfoFor(
      (asksParent ? parent->GetFSInfo()->ItemURL() : record.ItemURL()).get());
}

TNodePtr TNode::GetParent() const {
  const std::lock_guard guard(InfoLock());
  return fParent.Lock();
}

void TNode::SetParent(const TNodePtr& parent) {
  // Declared before the guard and so destroyed after it: the former parent's reference is dropped
  // outside the lock.
  TWeakNodePtr weak(parent);
  const std::lock_guard guard(InfoLock());
  std::swap(fParent, weak);
}

bool TNode::IsRemoved() const {
  const std::lock_guard guard(InfoLock());
  return fFSInfo->Has(kRemoved);
}

// ExchangeRecord takes the same lock, so a new record is either already in place and gets the
// flag, or comes later and inherits it.
void TNode::MarkRemoved() {
  const std::lock_guard guard(InfoLock());
  fFSInfo->Set(kRemoved);
}

FSInfoVirtualType TNode::VirtualType() const {
  const std::lock_guard guard(InfoLock());
  return fFSInfo->VirtualType();
}

bool TNode::IsContainer() const {
  const std::lock_guard guard(InfoLock());
  return fFSInfo->IsContainer();
}

void* TNode::GetCustomNode() const {
  const std::lock_guard guard(InfoLock());
  return fOverflow ? fOverflow->fCustomNode : nullptr;
}

void TNode::SetCustomNode(void* data) {
  const std::lock_guard guard(InfoLock());
  // The former pointer is overwritten without a release callback.
  Overflow().fCustomNode = data;
}

// One atomic step, so of several threads setting a clear flag just one gets false. With flags 1
// and bit 4, setting gives false and leaves 5; clearing then gives true and leaves 1.
bool TNode::Set(NodeFlag flag, bool value) {
  const auto bit = static_cast<uint16_t>(flag);
  return (value ? fFlags.fetch_or(bit) : fFlags.fetch_and(static_cast<uint16_t>(~bit))) & bit;
}
