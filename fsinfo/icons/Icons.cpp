// The icon reference of a record: choosing, storing and comparing it.
#include "fsaccess/volumes/VolumeInfo.h"
#include "fsaccess/volumes/VolumeRegistry.h"
#include "fsinfo/FSInfo.h"
#include "fsinfo/icons/IconOptions.h"
#include "fsinfo/lists/FileListItem.h"
#include "fsinfo/lists/NWNode.h"
#include "platform/icons/ItemIcons.h"
#include "platform/types/Type.h"
#include "tamsket/PropertyCodes.h"

using enum RecordFlag;

namespace {

// What one request came to. storeChanged says whether the record's own stored icon was replaced,
// and it stays false for a request that stores nothing.
struct IconChoice {
  TRef<IconRef> icon = nullptr;
  int32_t status = kStatusOK;
  bool storeChanged = false;
};

IconRef VolumeIcon(const TFSInfo& root) {
  // The lookup only consults what is already registered. A volume nobody has registered comes back
  // null and is drawn as a file server, the same as a registered one that is not local.
  const TFSInfo::Volume volume = VolumeRegistry::GetVolumeInfoForNoSync(
      VolumeRegistry::GetMapKey(root.GetVolumeID(), root.VirtualType()));
  const bool isLocal = volume && volume->Traits().fIsLocal;
  return SystemIcon(isLocal ? kGenericHardDiskIcon : kGenericFileServerIcon);
}

// Null stands for the generic document icon.
TRef<IconRef> GenericIcon(const TFSInfo& record, bool skipTypeInformation) {
  if (record.IsVolumeRoot()) return VolumeIcon(record);
  if (record.IsApplication() && (record.IsQueryHit() || record.IsContainer()))
    return SystemIcon(kGenericApplicationIcon);
  if (record.IsContainer()) {
    // Only a folder whose name has an extension is worth asking about its type: "Tool.pkg" is,
    // "plain" goes straight to the folder icon. A search hit that is a container gets the folder
    // icon whatever its name.
    const bool goesByType = !record.IsQueryHit() && record.HasExtension();
    const TRef<IconRef> icon = goesByType ? record.CopyIconRefFromTypeInfo() : nullptr;
    return icon ? icon : SystemIcon(kGenericFolderIcon);
  }
  // Neither condition applies to a search hit, which goes by its type even when
  // skipTypeInformation is set.
  if (!record.IsQueryHit() && (skipTypeInformation || record.LowLevelIsLockFile())) return nullptr;
  return record.CopyIconRefFromTypeInfo();
}

// The item's custom icon, else that of its type.
IconChoice ReadIcon(const TFSInfo& record, QkURLRef url, NodeRequestOptions options) {
  IconChoice read;
  // Reading an item whose contents are elsewhere would download them.
  if (record.Has(kPlaceholder) || record.IsDataless()) read.icon = record.CopyIconRefFromTypeInfo();
  if (read.icon) return read;
  // Without a URL there is nothing to read. For a search hit CopyIconRef later turns this status
  // into kStatusOK, because the icon of the type is then a full answer.
  if (!url) return {.status = kStatusBadFileName};

  // ChooseAndStoreIcon does not come here for a cached-only request, so this flag matters to
  // QuickIcon alone.
  const uint32_t flags = HasAny(options, kCachedOnly) ? kIconRequestCachedOnly : 0;
  read.status = _XjGetIconRefForURL(url, flags, read.icon);
  // A cache miss is no failure: kStatusPending tells the caller that a request that may read can
  // still find a better icon.
  if (read.status == kStatusIconNotCached) read.status = kStatusPending;
  return read;
}

// Answers from the URL the record already has, where ChooseAndStoreIcon calls MakeURL, and leaves
// the stored icon and its provisional flag alone.
IconChoice QuickIcon(const TFSInfo& record, NodeRequestOptions options) {
  IconChoice choice = ReadIcon(record, record.QkURL().get(), options);
  if (!choice.icon) choice.icon = record.CopyGenericIconRef(/*skipTypeInformation=*/false);
  return choice;
}

IconChoice ChooseAndStoreIcon(const TFSInfo& record, IconRef old, NodeRequestOptions options) {
  const bool isCachedOnly = HasAny(options, kCachedOnly);
  // A final icon ends the request here, without touching the disk. A provisional one goes on, so
  // that a proper read can replace it.
  if (old && !HasAny(options, kOnlyWhatIsKnown) && !record.Has(kIconProvisional)) return {old};
  if (old && isCachedOnly) {
    return {old, kStatusPending, record.SetIconRef(old, /*provisional=*/false)};
  }

  // A file that is still being copied gets the plain document icon, stored as provisional so that
  // a later request looks again. A caller that wants the real icon passes kIconOfBusyItem, and a
  // record that shows progress skips this too.
  if (!HasAny(options, kIconOfBusyItem) && !record.Has(kShowsProgress) &&
      record.LowLevelIsLockFile()) {
    const TRef<IconRef> generic = record.CopyGenericIconRef(/*skipTypeInformation=*/false);
    return {generic, kStatusOK, record.SetIconRef(generic.get(), /*provisional=*/true)};
  }

  IconChoice choice = isCachedOnly ? IconChoice{.status = kStatusPending}
                                   : ReadIcon(record, record.MakeURL().get(), options);
  if (choice.icon) {
    choice.storeChanged = record.SetIconRef(choice.icon.get(), /*provisional=*/false);
    return choice;
  }
  if (choice.status == kStatusIOError) choice.status = kStatusNoItem;
  const TRef<IconRef> generic = record.CopyGenericIconRef(/*skipTypeInformation=*/false);
  choice.storeChanged = record.SetIconRef(generic.get(), /*provisional=*/true);
  // The icon is taken from the record, not from generic: SetIconRef leaves an icon that is already
  // there in place, be it an earlier provisional one or one that another thread has just stored.
  choice.icon = record.CopyIconRef();
  return choice;
}

// When this is false, CopyIconRef answers from the record alone and never reports kStatusPending.
bool HasItemOnDisk(const TFSInfo& record) {
  return record.IsQueryHit() ? !record.RzItem() : !record.IsVirtual() || record.QkURL();
}

}  // namespace

TRef<IconRef> TFSInfo::CopyIconRef() const {
  return Guarded(fIcon);
}

bool TFSInfo::SetIconRef(IconRef icon, bool provisional) const {
  TRef<IconRef> other = icon;  // the old icon is released outside the lock
  const std::lock_guard guard(fLock);
  Set(kIconProvisional, provisional);
  // A provisional icon only fills an empty slot and never displaces one that is there.
  if (provisional && fIcon) return false;
  std::swap(fIcon, other);
  // After the swap other holds the previous icon, so storing the same icon again returns false.
  return fIcon != other;
}

TRef<IconRef> TFSInfo::CopyGenericIconRef(bool skipTypeInformation) const {
  const TRef<IconRef> icon = GenericIcon(*this, skipTypeInformation);
  return icon ? icon : SystemIcon(kGenericDocumentIcon);
}

TRef<IconRef> TFSInfo::CopyIconRefFromTypeInfo() const {
  // A type that is guessed from the name would make a document of the folder "version 1.2".
  if (!IsVirtual() && IsContainer() && !IsPackage()) return SystemIcon(kGenericFolderIcon);

  TRef<ZbType*> type;
  GetZbType(type, kOnlyWhatIsKnown);
  if (type) return _XjBindingCreateWithZBO(type.get());

  // A folder keeps its window's rectangle where a file has these two codes.
  const uint32_t creator = IsContainer() ? 0 : GetCreator();
  const uint32_t fileType = IsContainer() ? 0 : GetType();
  const TString suffix = ActualSuffix();
  // Null leaves the fallback to the caller: GenericIcon takes the folder icon for a container,
  // CopyGenericIconRef the document icon, and ReadIcon goes on to the URL.
  if (creator == 0 && fileType == 0 && suffix.IsEmpty()) return nullptr;
  return _XjBindingCreateWithTypeInfo(creator, fileType, suffix.Held());
}

int32_t TFSInfo::CopyIconRef(NodeRequestOptions options, TRef<IconRef>& icon, bool& changed) const {
  changed = false;
  // Taken before anything is stored, since changed compares the answer with what the record had
  // when the call began.
  const TRef<IconRef> old = CopyIconRef();
  if (!HasItemOnDisk(*this)) {
    icon = old ? old : CopyGenericIconRef(/*skipTypeInformation=*/false);
    // Stored as final, as there is no item whose reading could improve on it. changed stays false
    // even though the store was empty before.
    if (!old) SetIconRef(icon.get(), /*provisional=*/false);
    return kStatusOK;
  }

  IconChoice choice = HasAny(options, kQuickIcon) ? QuickIcon(*this, options)
                                                  : ChooseAndStoreIcon(*this, old.get(), options);
  icon = std::move(choice.icon);
  // Without an old icon only a stored one counts as a change. A quick request on a new record has
  // old null and storeChanged false, so changed is false whatever icon it returns. A provisional
  // folder icon that is then read as the folder icon is equivalent, so that is no change either.
  changed = (old || choice.storeChanged) && !IconRefAreEquivalent(icon.get(), old.get());
  const bool needsNoItem =
      Has(kPlaceholder) || (IsQueryHit() && choice.status == kStatusBadFileName);
  return needsNoItem ? kStatusOK : choice.status;
}

bool TFSInfo::HasCustomIcon() const {
  // The flags of a record that was never fetched are not consulted; the answer is then false.
  return !Has(kNeverFetched) && (GetWayfenFlags() & kWayfenHasCustomIcon);
}

bool TFSInfo::SynchronizeIcons(const TFSInfo& newer, PropertySet& changed) {
  const TRef<IconRef> old = CopyIconRef();
  // Nobody has asked this record for its icon, so no one can be showing an outdated one, and
  // reading the newer icon would be wasted.
  if (!old) return false;
  bool found = false;
  const auto add = [&](Property code) {
    changed.insert(code);
    found = true;
  };

  const std::shared_ptr<TNWNode> node = GetNWNode(), newerNode = newer.GetNWNode();
  // A node's sidebar icon is compared in addition to the record's own icon, so a server can report
  // both properties.
  if (node && newerNode && node->CopySidebarIconRef() != newerNode->CopySidebarIconRef())
    add(prSidebarIconRef);

  const std::shared_ptr<TFileListItem> item = GetFileListItem();
  if (const std::shared_ptr<TFileListItem> newerItem = newer.GetFileListItem(); item && newerItem) {
    const TRef<IconRef> icon = item->CopyIconRef();
    if (icon && icon != newerItem->CopyIconRef()) add(prSidebarIconRef);
    // For list entries the entry's icon is all that counts. Returning here keeps the record's own
    // icon as it is and spares the read below.
    return found;
  }

  TRef<IconRef> icon;
  bool ignored = false;
  // This may read the disk on behalf of the newer record. The icon is then taken over here, so a
  // second comparison with the same record finds no icon change.
  newer.CopyIconRef(kNoOptions, icon, ignored);
  if (!IconRefAreEquivalent(old.get(), icon.get())) add(prIconRef);
  SetIconRef(icon.get(), /*provisional=*/false);
  return found;
}
