// Bringing one property of a node up to date on the caller's thread. Each has its own way.
#include "events/EventBatch.h"
#include "foundation/Preferences.h"
#include "fsaccess/volumes/VolumeInfo.h"
#include "fsinfo/cloud/SablewickFlags.h"
#include "nodes/Node.h"
#include "nodes/sync/SyncOptions.h"
#include "platform/items/ResourceKeys.h"
#include "platform/objects/PersonNameComponents.h"

namespace {

// One run of a refresh. The functions below put into `changed` what they found to differ, and
// UpdatePropertySynchronous announces it after they return. The record is held for the whole run,
// so comparing and storing concern the same one even if the node is given another meanwhile.
struct Refresh {
  TNode& node;
  const TFSInfo::Ptr record;
  const Property code;
  const NodeRequestOptions options;
  const bool notifyAlways;
  PropertySet changed{};

  void NoteIf(bool differs) { NoteIf(differs, code); }
  void NoteIf(bool differs, Property other) {
    if (differs) changed.insert(other);
  }
};

// The synchronisation sends events of its own. It leaves alone what a copy is still writing.
int32_t Synchronize(Refresh& refresh) {
  if (!refresh.node.LowLevelIsLockFile()) refresh.node.HandleSync(kRefreshRecord);
  // The events are out already, so `changed` stays empty and there is nothing left to announce.
  return kStatusNothingChanged;
}

// Observers of the volume hear of each change. Who asked may know only an item on it.
int32_t SpaceOfVolume(Refresh& refresh) {
  refresh.node.RecalculateFreeSpaceAndCapacity(/*force=*/true);
  const TNode::Volume volume = refresh.node.GetVolumeInfo();
  const bool isKnown = volume && volume->SpaceAndCapacityAreUpToDate(/*withReclaimable=*/true);
  // Sent for a caller that waits, and not before the figures hold, or it would read again and
  // still find none.
  refresh.NoteIf(refresh.notifyAlways && isKnown);
  return kStatusOK;
}

int32_t Sizes(Refresh& refresh) {
  // A file's size comes with its record, a folder's from UpdateSizeInfo. A file whose record was
  // fetched before is therefore left as it is.
  if (refresh.record->Has(RecordFlag::kNeverFetched)) Synchronize(refresh);
  if (refresh.node.IsContainer()) refresh.node.UpdateSizeInfo();
  return kStatusOK;
}

int32_t AppCategories(Refresh& refresh) {
  const TRef<QkURLRef> url = refresh.record->CreateQkURLRef();
  if (!url) return kStatusOK;
  TFSInfo fresh;
  fresh.initializeWithoutFetching(url.get());
  refresh.record->SynchronizeAppCategories(fresh, refresh.changed);
  refresh.NoteIf(refresh.notifyAlways);
  return kStatusOK;
}

int32_t Versions(Refresh& refresh) {
  const TFSInfo::Ptr copy = refresh.record->CopyFSInfo();
  // The fetch runs on a copy whose flag is cleared, so the versions are read again while the
  // record keeps the old ones for the comparison.
  copy->Set(RecordFlag::kVersionsFetched, false);
  const int32_t status = copy->FetchVersionMetaData(kFetchSynchronously);
  refresh.record->SynchronizeVersionsForce(*copy, refresh.changed);
  // Reached after a failed fetch too, so whoever waits is told in any case, and the returned
  // status carries the failure.
  refresh.NoteIf(refresh.notifyAlways);
  return status;
}

int32_t ApplicationPolicy(Refresh& refresh) {
  // Taken before the fetch, which works on the same record and may replace it.
  const int8_t known = refresh.record->ApplicationHvlPolicy();
  refresh.NoteIf(refresh.record->FetchApplicationHvlPolicy() != known);
  return kStatusOK;
}

// The read fetches them, and announces a difference.
int32_t Tags(Refresh& refresh) {
  TRef<QkArrayRef> tags;
  TPropertyReference value(&tags);
  return refresh.node.GetProperty(refresh.code, value, kNoOptions);
}

int32_t Icons(Refresh& refresh) {
  refresh.record->SynchronizeIcons(*refresh.record->CopyFSInfo(), refresh.changed);
  return kStatusOK;
}

int32_t TargetOfSymlink(Refresh& refresh) {
  if (!refresh.record->IsSymlink()) return kStatusOK;
  TNodePtr target = refresh.node.GetAliasTarget();
  // A resolved target is not followed again, which keeps repeated refreshes cheap and silent.
  if (target && !target->IsUnresolved()) return kStatusOK;
  const bool ledToFolder = refresh.record->Has(RecordFlag::kTargetIsContainer);
  const int32_t status = refresh.node.FollowAlias(target, /*request=*/nullptr, kFollowDeeply);
  // Until it was followed, a broken symlink counted as leading to a folder.
  const bool leadsToFolder = refresh.record->Has(RecordFlag::kTargetIsContainer);
  // A broken link fails to follow but flips the flag from true to false, and that is news once.
  // The next time it is false before and after, the status is still a failure, and no event is
  // sent.
  refresh.NoteIf(status == kStatusOK || leadsToFolder != ledToFolder);
  return status;
}

int32_t Type(Refresh& refresh, QkStringRef key) {
  refresh.NoteIf(refresh.record->RefreshZbTypeProperty(key));
  return kStatusOK;
}

// For the values whose getter compares what it fetches with what the record had.
int32_t Read(Refresh& refresh, NodeRequestOptions options) {
  // Takes values of different types, so the codes that are read this way can share one function.
  TPropertyValue ignored;
  TPropertyReference value(&ignored);
  bool differs = false;
  const int32_t status =
      refresh.record->GetProperty(refresh.code, value, /*volume=*/nullptr, options, differs);
  refresh.NoteIf(differs);
  return status;
}
int32_t ReadAgain(Refresh& refresh) {
  // A refresh has to fetch, so the option that forbids it is taken out of the caller's.
  return Read(refresh, refresh.options & ~kCachedOnly);
}

// Who waits for the date also has to hear that the first guess holds.
int32_t LastUsedDate(Refresh& refresh) {
  const int32_t status = ReadAgain(refresh);
  // The second read looks at the cache alone and succeeds when the fetch before it has left an
  // answer. Both reads may note the code, but `changed` is a set and the observer gets one event.
  refresh.NoteIf(refresh.notifyAlways && Read(refresh, kCachedOnly) == kStatusOK);
  return status;
}

void TakeSharing(Refresh& refresh, const TFSInfo& fresh) {
  const TFSInfo& known = *refresh.record;
  const auto takePerson = [&](auto get, auto set, Property code) {
    if (TFSInfo::PersonEqual((known.*get)().get(), (fresh.*get)().get())) return;
    (known.*set)((fresh.*get)().get());
    refresh.changed.insert(code);
  };
  const auto takeMark = [&](auto get, bool CloudPart::*field, Property code) {
    if ((known.*get)() == (fresh.*get)()) return;
    known.Store(field, (fresh.*get)());
    refresh.changed.insert(code);
  };
  takePerson(&TFSInfo::CopyOstrelSharePerson, &TFSInfo::SetOstrelSharePerson, prOstrelSharePerson);
  takePerson(&TFSInfo::CopyLastShareEditor, &TFSInfo::SetLastShareEditor, prOstrelLastShareEditor);
  takeMark(&TFSInfo::IsReadOnlyShare, &CloudPart::isReadOnlyShare, prPermissions);
  takeMark(&TFSInfo::IsTopLevelSharedItem, &CloudPart::isTopLevelShared, prIsTopLevelSharedItem);
  takeMark(&TFSInfo::IsLastModifiedByMe, &CloudPart::isLastModifiedByMe, prOstrelLastChangedByMe);
  // A missing ID counts as an empty one, so going from none to "" is no change.
  refresh.NoteIf(
      known.KwHighlightID().value_or(TString()) != fresh.KwHighlightID().value_or(TString()),
      prKwHighlightID);
}

int32_t CloudState(Refresh& refresh) {
  // A provider tells of its items by itself.
  if (UseBaylineFramework() && refresh.node.GetYBItem()) return kStatusOK;
  const TRef<QkURLRef> url = refresh.record->CreateQkURLRef();
  TFSInfo fresh;
  if (!url || fresh.initialize(url.get(), XjProperties::Skip) != kStatusOK) return kStatusOK;
  fresh.FetchSablewickProperties();

  const VKSablewickFlags before = refresh.record->GetSablewickFlags();
  const VKSablewickFlags now = fresh.GetSablewickFlags();
  // Stored even if nothing but kCloudUnknown has gone. Whether that is news is decided apart: from
  // kCloudUnknown to no flags both sides are 0 after masking and do not differ, from kCloudUnknown
  // to kCloudTransferring they do.
  if (before != now) refresh.record->SetSablewickFlags(now);
  // That there is nothing to show is no news to somebody who has shown nothing so far.
  refresh.NoteIf((before & ~kCloudUnknown) != (now & ~kCloudUnknown));
  refresh.NoteIf(refresh.notifyAlways && !HasAny(before, kCloudUnknown));
  TakeSharing(refresh, fresh);
  return kStatusOK;
}

struct RefreshRow {
  Property code;
  // A plain function pointer, so a lambda in the table cannot capture anything.
  int32_t (*run)(Refresh&);
};

// The first row with the code wins, so a code belongs here once. One without a row is answered
// with kStatusNoProperty.
constexpr auto kRefreshes = std::to_array<RefreshRow>({
    {prCreationDate, Synchronize},
    {prModificationDate, Synchronize},
    {prDateAdded, Synchronize},
    {prDisplayName, Synchronize},
    {prIsExtensionHidden, Synchronize},
    {prType, Synchronize},
    {prCreator, Synchronize},
    {prWayfenFlags, Synchronize},
    {prIsStationery, Synchronize},
    {prHasCustomIcon, Synchronize},
    {prHasScriptingTerminology, Synchronize},
    {prLabel, Synchronize},
    {prOwner, Synchronize},
    {prUserGroups, Synchronize},
    {prPermissions, Synchronize},

    {prLogicalSize, Sizes},
    {prPhysicalSize, Sizes},
    {prCapacity, SpaceOfVolume},
    {prFreeSpace, SpaceOfVolume},
    {prReclaimableSpace, SpaceOfVolume},

    {prAppCategories, AppCategories},
    {prApplicationVarnholmPolicy, ApplicationPolicy},
    {prCopyrightString, Versions},
    {prShortVersion, Versions},
    {prSystemVersion, Versions},
    {prLongVersion, Versions},

    {prKindWithoutPlatform,
     [](Refresh& it) { return Type(it, kQkURLLocalizedTypeDescriptionKey); }},
    {prTypeIdentifier, [](Refresh& it) { return Type(it, kQkURLTypeIdentifierKey); }},
    {prZbType, [](Refresh& it) { return Type(it, ZvURLContentTypeKey); }},
    {prIconRef, Icons},
    {prIsFolder, TargetOfSymlink},

    {prWayfenTagAndAttrs, Tags},
    {prLastUsedDate, LastUsedDate},
    {prOriginatorInfo, ReadAgain},
    {prUbiquityStatus, CloudState},
});

}  // namespace

int32_t TNode::UpdatePropertySynchronous(Property code, NodeRequestOptions options,
                                         bool notifyAlways) {
  const auto row = std::ranges::find(kRefreshes, code, &RefreshRow::code);
  if (row == kRefreshes.end()) return kStatusNoProperty;
  Refresh refresh{*this, GetFSInfo(), code, options, notifyAlways};
  const int32_t status = row->run(refresh);

  TNodeEventPtrs events;
  // Done whatever the status is, since a refresh can fail and still have found a change, as with a
  // broken symlink.
  events.AddPropertyChanges(this, refresh.changed);
  events.SendNotifications();
  return status;
}
