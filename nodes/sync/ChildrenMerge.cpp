// Brings a container's children in step with one listing.
//
// The list is not locked while the disk is read, and the listing is never begun again. Three rules
// keep it from undoing what others did meanwhile:
//  1. A child is removed only if it joined, and was last read, before the listing began.
//  2. When the list has changed since then, a new item is looked for once more.
//  3. An older reading of an item never replaces a newer one (Reconcile.cpp).
#include <algorithm>
#include <unordered_map>
#include <unordered_set>

#include "events/EventBatch.h"
#include "events/tasks/TaskKinds.h"
#include "foundation/Activity.h"
#include "foundation/Log.h"
#include "foundation/Time.h"
#include "fsaccess/volumes/VolumeInfo.h"
#include "fsinfo/providers/ProviderDomains.h"
#include "nodes/children/ChildrenList.h"
#include "nodes/globals/GlobalNodes.h"
#include "nodes/properties/RunningQuery.h"
#include "nodes/providers/CloudObservers.h"
#include "nodes/sidebar/SidebarEntries.h"
#include "nodes/sync/ChildrenMatch.h"
#include "nodes/sync/DepartedChildren.h"
#include "nodes/sync/Listing.h"
#include "nodes/sync/SyncOptions.h"
#include "nodes/sync/VirtualChildren.h"
#include "platform/files/Files.h"
#include "platform/threads/RunLoop.h"

using enum RecordFlag;

namespace {

using Kind = FSInfoVirtualType;

// Moving one renamed child costs a walk of the list. For more, one sort is quicker.
constexpr ptrdiff_t kMostChildrenToMove = 256;

// New results of a search take the place of the old ones, without a word about each.
bool ReplacesChildren(NodeRequestOptions options) {
  return HasAny(options, kSyncQueryResults) &&
         (!HasAny(options, kSyncPopulate) || HasAny(options, kSyncReportCompletion));
}

bool IsMountedVolume(const TFSInfo& record) {
  return record.IsVolumeRoot() && !record.IsVirtual();
}

bool IsGoneFromDisk(const TFSInfo& record) {
  FileStatus status;
  return !record.IsVirtual() && Files::Status(record.Path().Str(), status) == kENOENT;
}

// The fresh record with all that the child's has, or null when that cannot be read.
TFSInfo::Ptr Completed(TFSInfo::Ptr fresh, const TNode& child) {
  const TFSInfo::Ptr current = child.GetFSInfo();
  if (current->Has(kNeverFetched) || !current->QkURL()) return fresh;
  if (fresh->Has(kNeverFetched)) {
    const TRef<ZvURL*> url = QkURLCreateFilePathURL(fresh->QkURL().get());
    const uint64_t listedAt = fresh->Reading();
    fresh = std::make_shared<TFSInfo>();
    if (fresh->initialize(url.get(), XjProperties::Fetch) != kStatusOK) return nullptr;
    fresh->SetReading(listedAt);  // its name is that old: the child may have another by now
  }
  child.FetchAdditionalPropertiesForSync(fresh, /*withProvider=*/true);
  return fresh;
}

class ChildrenMerge {
 public:
  ChildrenMerge(TNode& container, NodeRequestOptions options, TNodeEventPtrs& events)
      : fContainer(&container),
        fList(*container.GetChildrenList()),
        fKind(container.VirtualType()),
        fVolume(container.GetVolumeInfo()),
        fOptions(options),
        fEvents(events) {}

  bool Run();  // false when the listing failed

 private:
  struct Update {
    TNodePtr child;
    TFSInfo::Ptr fresh;
    bool isRenamed;
  };

  void Match();
  void MatchWith(const TNodePtrs& children, const std::vector<TFSInfo::Ptr>& records);
  TNodePtrs MakeNodes();
  TNode::Volume VolumeOf(const TFSInfo& record) const;
  void Apply(const TNodePtrs& candidates);
  void ReconcileUpdates();
  void AddMountedVolume(const TFSInfo::Ptr& record);
  bool AnnouncesNewMembers() const;
  void ReportMembers();
  void ResolveListEntries();
  void OpenStores() const;

  bool IsQuiet() const { return HasAny(fOptions, kSyncReportCompletion | kSyncForce); }

  const TNodePtr fContainer;
  TChildrenList& fList;
  const Kind fKind;
  const TNode::Volume fVolume;
  const NodeRequestOptions fOptions;
  TNodeEventPtrs& fEvents;

  uint32_t fListedAt = 0;  // the generation of the list before the listing
  TListing fListing;
  size_t fFormerCount = 0;
  bool fStartsAfresh = false;  // no child is kept, or there was none

  std::vector<Update> fUpdates;
  std::vector<TFSInfo::Ptr> fNewRecords;
  std::vector<TFSInfo::Ptr> fMountedVolumes;
  TNodePtrs fVanished;

  TNodePtrs fAdded;
  TNodePtrs fRemoved;
  TNodePtrs fListEntries;  // new and changed ones, which have to find their targets
  bool fHasReplacedItems = false;
  TString fMobileDocumentsPath;
};

bool ChildrenMerge::Run() {
  const uint64_t start = TTime::MicrosecondsSinceStartup();
  const uint32_t listingNumber = ++fList.fListingCount;
  fListedAt = fList.GenerationCount();
  std::optional<TListing> listing =
      ListChildren(*fContainer, ReplacesChildren(fOptions) ? TNodePtrs() : fList.CopyChildren());
  if (!listing) return false;
  fListing = std::move(*listing);

  Match();
  const TNodePtrs candidates = MakeNodes();
  // Once a listing that began later is merged, this one could only bring back what is gone.
  if (fList.LastSyncStartTime() > start && !ReplacesChildren(fOptions)) {
    TNode::DiscardCandidates(candidates);
    return true;
  }
  Apply(candidates);
  // One that is still under way could not remove what this one has added only now.
  if (!fAdded.empty() && fList.fListingCount != listingNumber)
    fContainer->RequestSynchronize(kSyncChildrenOnly);

  const TRef<QkURLRef> url = fKind == Kind::None ? fContainer->GetFSInfo()->QkURL() : nullptr;
  if (url && URLMightBeInBayline(url.get())) fContainer->UpdateYBItemsMetadata(fAdded);
  ReconcileUpdates();
  for (const TFSInfo::Ptr& record : fMountedVolumes) AddMountedVolume(record);
  ReportMembers();
  ResolveListEntries();
  OpenStores();

  fList.SetLastSyncTime(start);
  fList.SetLastSyncDuration(TTime::MicrosecondsSinceStartup() - start);
  if (const auto observer = fList.OstrelStatusObserver();
      observer && (fStartsAfresh || !fAdded.empty()))
    observer->UpdateNodesFromResults();
  TellSourceOfMerge(*fContainer);
  return true;
}

// -- Matching

void ChildrenMerge::Match() {
  // LATER(searches): a query of the search index starts afresh only when the list is empty, and
  // its hits are not removed by a listing.
  fFormerCount = fList.ChildrenCount();
  fStartsAfresh = fFormerCount == 0 || ReplacesChildren(fOptions);

  TNodePtrs children;
  std::vector<TFSInfo::Ptr> records;
  for (TNodePtr& child : fStartsAfresh ? TNodePtrs() : fList.CopySortedChildren()) {
    TFSInfo::Ptr record = child->GetFSInfo();
    if (record->Has(kRemoved) || record->Reading() == fListing.reading) continue;
    children.push_back(std::move(child));
    records.push_back(std::move(record));
  }
  MatchWith(children, records);
}

void ChildrenMerge::MatchWith(const TNodePtrs& children, const std::vector<TFSInfo::Ptr>& records) {
  std::vector<TFSInfo::Ptr>& listed = fListing.records;
  const bool isReal = fKind == Kind::None;
  const Renames renames = fContainer->IsHome() ? Renames::kOfFilesOnly : Renames::kOfAllItems;
  const TMatch match =
      isReal ? MatchItems(records, listed, renames) : MatchEntries(records, listed);

  for (const TMatch::Pair& pair : match.pairs) {
    if (!records[pair.child]->IsQueryHit())
      fUpdates.push_back({children[pair.child], std::move(listed[pair.listed]), pair.isRenamed});
  }

  // A volume that is new in a folder with children gets its node from the task that adds it.
  fNewRecords.reserve(match.added.size());
  for (const size_t position : match.added) {
    TFSInfo::Ptr& record = listed[position];
    const bool isVolume = IsMountedVolume(*record);
    if (isVolume && !(fStartsAfresh && record->Has(kMountTrigger)))
      fMountedVolumes.push_back(record);
    if (!isVolume || fStartsAfresh) fNewRecords.push_back(std::move(record));
  }

  const std::unordered_set<TString> unread(fListing.unreadNames.begin(),
                                           fListing.unreadNames.end());
  for (const size_t position : match.vanished) {
    const TFSInfo& record = *records[position];
    if (isReal && (record.Reading() > fListing.reading || unread.contains(record.Name()))) continue;
    fVanished.push_back(children[position]);
  }
}

// -- Changing the list

TNodePtrs ChildrenMerge::MakeNodes() {
  const bool hasListChanged = fList.GenerationCount() != fListedAt;
  TNodePtrs nodes;
  nodes.reserve(fNewRecords.size());
  for (TFSInfo::Ptr& record : fNewRecords) {
    if (hasListChanged && IsGoneFromDisk(*record)) continue;
    const bool isLibrary = record->VirtualType() == Kind::CloudLibrary;
    TNode::Volume volume = VolumeOf(*record);
    TNodePtr node = TNode::CreateNode(fContainer, std::move(record), std::move(volume));
    if (isLibrary) {
      node->ResolveQXContainer(fMobileDocumentsPath);
      const TNodePtr target = node->GetAliasTarget();
      if (!target) continue;
      if (fStartsAfresh) target->SetShouldSyncUbiquityAttributes(true);
    }
    nodes.push_back(std::move(node));
  }
  return nodes;
}

// Null when the node has to look it up, which takes longer than all else that makes a node.
TNode::Volume ChildrenMerge::VolumeOf(const TFSInfo& record) const {
  if (fListing.isPartial) return fVolume;
  if (record.IsVirtual() || !fVolume) return nullptr;
  if (!record.IsContainer()) return fVolume;
  return !record.IsVolumeRoot() && record.GetVRefNum() == fVolume->VRefNum() ? fVolume : nullptr;
}

void ChildrenMerge::Apply(const TNodePtrs& candidates) {
  if (ReplacesChildren(fOptions)) {
    // LATER(searches): without kSyncPopulate and kSyncReportCompletion, the query adds its filtered
    // results. Afterwards its generation is incremented.
    fContainer->ReplaceChildrenWith(candidates, /*sorted=*/false);
    fAdded = fList.CopyChildren();
    return;
  }

  TChildrenList::Change change = fList.Apply(fVanished, candidates, fListedAt);
  TNode::DiscardCandidates(change.refused);
  fAdded = std::move(change.added);
  fRemoved = std::move(change.removed);
  // Asked only now: another listing may be the first, whose end tells of all children at once. And
  // if this is the first, a client may have iterated the children already.
  const bool isQuiet = HasAny(fOptions, kSyncForce) || !fContainer->IsPopulated();
  for (const TNodePtr& child : isQuiet ? TNodePtrs() : fAdded) {
    if (child->GetParent() == fContainer) fEvents.AddEvent(fContainer, kEventChildAdded, child);
  }
  FinishRemovalOf(fRemoved, fContainer, fEvents);
}

// -- Children that stay

void ChildrenMerge::ReconcileUpdates() {
  if (std::ranges::count(fUpdates, true, &Update::isRenamed) > kMostChildrenToMove)
    fList.InvalidateSortOrder();

  for (auto& [child, listed, isRenamed] : fUpdates) {
    if (child->GetParent() != fContainer) continue;  // it was moved or removed meanwhile
    const TFSInfo::Ptr fresh = Completed(std::move(listed), *child);
    if (!fresh) continue;
    fHasReplacedItems |= child->ReconcileProperties(fresh, fEvents, /*keepProviderItem=*/true);
    // The child has read something else under its old name meanwhile, so the item has no node yet.
    if (isRenamed && child->Name() != fresh->Name())
      fContainer->RequestSynchronize(kSyncChildrenOnly);

    const Kind kind = fresh->VirtualType();
    if (kind == Kind::CloudLibrary && !child->GetAliasTarget())
      child->ResolveQXContainer(fMobileDocumentsPath);
    const bool hasTarget = kind == Kind::Devices || kind == Kind::Places || kind == Kind::Tag ||
                           kind == Kind::CloudDrive;
    if (hasTarget && child->GetFSInfo()->GetFileListItem()) fListEntries.push_back(child);
  }
}

void ChildrenMerge::AddMountedVolume(const TFSInfo::Ptr& record) {
  const TRef<QkURLRef> url = record->ItemURL();
  const TNode::Volume volume = TFSVolumeInfo::GetVolumeInfoFor(url.get());
  if (!volume || volume->VRefNum() == 0) return;

  // What the automounter brings is shown only where it is, in the node of its trigger.
  const TNodePtr child =
      volume->Traits().fIsAutomounted
          ? fContainer->FindChild(record->Name(), /*resync=*/false, /*doNotProbe=*/false)
          : TNodePtr();
  if (!child) {
    TGlobalNodes::RootNode()->RequestInternalTask(kTaskAddVolume, TPropertyValue(url.get()));
    return;
  }
  child->SetVolumeInfo(volume);
  if (child->GetFSInfo() == record) return;
  if (const TFSInfo::Ptr fresh = Completed(record, *child))
    child->ReconcileProperties(fresh, fEvents, /*keepProviderItem=*/true);
}

// -- Afterwards

// Where entries have yet to find their targets, observers hear of each one then.
bool ChildrenMerge::AnnouncesNewMembers() const {
  if (fKind == Kind::None || fKind == Kind::MediaDevices || fKind == Kind::AllCloudAccounts ||
      HoldsCloudLibraries(fKind))
    return false;
  if (fStartsAfresh) return !IsQuiet() && !fAdded.empty() && fKind != Kind::ProviderDomains;

  const auto query = RunningQueryOf(*fContainer);
  if ((fAdded.empty() && fRemoved.empty()) || (query && query->IsCancelled())) return false;
  return fKind == Kind::AllTags || fListEntries.empty();
}

void ChildrenMerge::ReportMembers() {
  if (fKind != Kind::None) {
    std::ranges::copy_if(fAdded, std::back_inserter(fListEntries), [&](const TNodePtr& child) {
      const TFSInfo::Ptr record = child->GetFSInfo();
      return record->GetFileListItem() && (fStartsAfresh || !record->IsTag());
    });
  }
  if (AnnouncesNewMembers()) fEvents.AddEvent(fContainer, kEventListUpdated, fContainer);

  const bool hasOtherMembers = !fStartsAfresh && !(fAdded.empty() && fRemoved.empty());
  const bool hasOtherCount = fStartsAfresh && fAdded.size() != fFormerCount;
  if (!IsQuiet() && (hasOtherMembers || hasOtherCount))
    fEvents.AddEvent(fContainer, kEventPropertyChanged, fContainer, prChildCount);
  if ((hasOtherMembers || fHasReplacedItems) && fContainer->SyncGlimmarkAttributes())
    fContainer->RequestGlimmarkAttributeSynchronize();
}

// A target may lie on a slow volume, so the caller does not wait for it. Devices are shown only
// with their targets.
void ChildrenMerge::ResolveListEntries() {
  if (fListEntries.empty()) return;
  const dispatch_queue_t queue = fVolume ? fVolume->GetSynchingRuvoQueue() : nullptr;
  if (fKind == Kind::Devices || fKind == Kind::MediaDevices || !queue) {
    ResolveSFLItems(fListEntries);
    return;
  }
  queue->async([entries = std::move(fListEntries)] {
    ExceptionSafeBlock([&] { ResolveSFLItems(entries); });
  });
}

// A client that shows the children asks for their positions next, perhaps on the main thread.
void ChildrenMerge::OpenStores() const {
  if (IsMainThread() || (fKind != Kind::None && fKind != Kind::ProviderDomain)) return;
  std::unordered_map<TFSInfo::Ptr, TNode::Store> stores;
  bool hasSeenFile = false;  // all files have the same store; a folder may have its own
  for (const TNodePtr& child : fAdded) {
    if (!child->GetChildrenList() && std::exchange(hasSeenFile, true)) continue;
    // A server that does not answer must not hold up the folder that it is mounted in.
    if (child->IsVolume() && !child->IsLocalVolume()) continue;
    const auto [entry, isNew] = stores.try_emplace(child->GetParentForStore());
    if (isNew)
      entry->second = child->GetExtendedPropertyStore(/*create=*/true, /*forIconPosition=*/false);
  }
  fContainer->RecalculateFreeSpaceAndCapacity(/*force=*/false);
}

void ResolveEntriesOfMediaDevices() {
  const TNodePtr devices = TGlobalNodes::DevicesNode();
  for (const TNodePtr& entry : devices ? devices->CopyChildren() : TNodePtrs()) {
    if (entry->NodeIs(kNodeIsOfMediaDevice)) entry->ResolveSharedFileListAliasIfNeeded();
  }
}

}  // namespace

void TNode::SynchronizeChildren(NodeRequestOptions options, TNodeEventPtrs& events) {
  // The volumes come and go by their own notices. A listing of the computer would find none.
  if (!GetChildrenList() || TGlobalNodes::Is(GlobalNode::kRoot, this)) return;
  const bool holdsMediaDevices = VirtualType() == Kind::MediaDevices;
  if (holdsMediaDevices && LogWithVantlogEnabled())
    LogMessage(TLogCategory::Chorvia, QkLogLevel::Default, "Synching Chorvia device list");
  if (const Volume volume = IsVolume() ? GetVolumeInfo() : nullptr) volume->ReadHiddenListFile();

  if (HasAny(options, kSyncQueryResults | kSyncPopulate | kSyncReportCompletion | kSyncForce) ||
      NeedsChildReconcile()) {
    if (HasAny(options, kSyncPrefetch)) SetPrefetchPropertiesOnSync();
    const bool isListed = ChildrenMerge(*this, options, events).Run();
    Set(NodeFlag::kListingFailed, !isListed);
    if (!isListed) return;
  }
  if (holdsMediaDevices) ResolveEntriesOfMediaDevices();
}

bool TNode::NeedsChildReconcile() const {
  const TChildrenList* const list = GetChildrenList();
  if (ChildRegistrationCount() == 0 && (!list || list->RegisteredChildrenCount() == 0))
    return false;
  Permissions permissions = kPermissionBrowse;
  GetPermissions(permissions);
  return permissions & kPermissionBrowse;
}

void TNode::ReplaceChildrenWith(const TNodePtrs& children, bool sorted) {
  TNodePtrs former;
  {
    const StPopulating guard(this);
    TChildrenList* const list = guard.List();
    if (!list) return;
    former = VirtualType() == Kind::QueryHits && list->ChildrenCount() > 0
                 ? list->MergeChildren(children)
                 : list->ReplaceChildrenWith(children, sorted);
    for (const TNodePtr& child : list->CopyChildren()) child->SetParent(this);
  }
  // An alias and its target hold each other until one of them is removed.
  std::erase_if(former, [&](const TNodePtr& child) { return child->GetParent() == this; });
  DiscardCandidates(former);
  // LATER(searches): note the accepted invitations among the children.
}
