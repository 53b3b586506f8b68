// Inserting, moving and removing the entries of a sidebar container. Each changes the container's
// list, whose notice then brings the children in step.
#include "foundation/Log.h"
#include "foundation/Redaction.h"
#include "foundation/StatusTranslation.h"
#include "nodes/Node.h"
#include "nodes/sidebar/SidebarLists.h"
#include "platform/lists/SharedFileList.h"

namespace {

using Item = TRef<XjSharedFileListItemRef>;

// Places are counted in the list itself: the container's children follow it only later, and a
// client inserts several entries in a row.
std::vector<Item> ItemsOf(XjSharedFileListRef list) {
  return XjSharedFileListCopySnapshot(list).value_or(XjSharedFileListSnapshot()).items;
}

// The item behind which an entry goes to have that index among the others.
Item AnchorFor(const std::vector<Item>& others, uint32_t index) {
  if (index == 0) return kXjSharedFileListItemBeforeFirst;
  return index < others.size() ? others[index - 1] : kXjSharedFileListItemLast;
}

// What a client says of a new entry. A value that is absent or of another type is empty or false.
class Wishes {
 public:
  explicit Wishes(const PropertyMap* map) : fMap(map) {}

  bool Has(Property code) const { return fMap && fMap->contains(code); }
  TString Text(Property code) const {
    return Has(code) ? fMap->at(code).As<TString>(TString()).value : TString();
  }
  bool Flag(Property code) const { return Has(code) && fMap->at(code).As<bool>(false).value; }

 private:
  const PropertyMap* const fMap;
};

struct NewEntry {
  TRef<QkURLRef> url;
  TString name;  // empty: that of the target
  TRef<QkDictionaryRef> properties = nullptr;
};

TRef<QkURLRef> FileURLOf(const TNode& target) {
  const TRef<QkURLRef> url = target.CopyURL();
  if (TRef<QkURLRef> pathURL = QkURLCreateFilePathURL(url.get())) return pathURL;
  if (TRef<QkURLRef> pathURL = ZvURL::fileURL(target.Path().Held(), target.IsContainer()))
    return pathURL;
  return url;
}

// Of several special identifiers the last one stays.
TRef<QkDictionaryRef> PropertiesOfEntry(const TNode& target, const Wishes& wishes) {
  const TRef<ZvMutableDictionary*> properties = ZvMutableDictionary::withCapacity(0);
  const auto mark = [&](QkStringRef key, ZvString* specialIdentifier) {
    if (key) properties->setObject(kQkBooleanTrue, key);
    if (specialIdentifier)
      properties->setObject(specialIdentifier, kXjSharedFileListSpecialItemIdentifier);
  };
  if (target.VirtualType() == FSInfoVirtualType::AllCloudLibraries ||
      wishes.Flag(prIsOstrelInSidebar))
    mark(kXjSharedFileListItemUserIsOstrel, kXjSharedFileListItemIsOstrelDrive);
  if (wishes.Flag(prIsOstrelLibraryInSidebar)) mark(kXjSharedFileListItemIsOstrelLibrary, nullptr);
  if (const TString bundleID = wishes.Text(prObjectIdentifier); !bundleID.IsEmpty())
    properties->setObject(bundleID.Held(), kXjSharedFileListItemBundleID);
  if (wishes.Flag(prIsDataSeparatedOstrelInSidebar))
    mark(kXjSharedFileListItemUserIsDataSeparatedOstrel, kXjSharedFileListSpecialDataSeparated);
  if (wishes.Flag(prIsBaylineInSidebar))
    mark(kXjSharedFileListItemIsBayline, kXjSharedFileListSpecialBayline);
  if (target.VirtualType() == FSInfoVirtualType::PeerSharing)
    mark(nullptr, kXjSharedFileListItemIsMeetingRoom);
  return properties;
}

NewEntry EntryFor(const TNode& target, const Wishes& wishes) {
  if (wishes.Has(prKind))
    return {ZvURL::withString(wishes.Text(prKind).Held()), wishes.Text(prName)};
  if (target.GetFSInfo()->GetDruvDevice())
    return {ZvURL::withString(target.CopyVirtualURLStringForNode().Held()), target.DisplayName()};

  TString name = wishes.Text(prName);
  if (name.IsEmpty() && target.VirtualType() == FSInfoVirtualType::AllCloudLibraries)
    name = "Ostrel"_qk;
  return {FileURLOf(target), name, PropertiesOfEntry(target, wishes)};
}

int32_t StatusOf(ErrorNumber error) {
  return TranslatePOSIXError(error, /*path=*/nullptr);
}

}  // namespace

int32_t TNode::CreateNewVirtualChildProxy(const TNodePtr& target, uint32_t index, TNodePtr& proxy,
                                          const std::shared_ptr<PropertyMap>& properties) {
  const TRef<XjSharedFileListRef> list = IsContainer() ? OpenSidebarList(VirtualType()) : nullptr;
  if (!target || !list) return kStatusNoItem;

  const NewEntry entry = EntryFor(*target, Wishes(properties.get()));
  const Item item =
      XjSharedFileListInsertItemURL(list.get(), AnchorFor(ItemsOf(list.get()), index).get(),
                                    entry.name.Held(), entry.url.get(), entry.properties.get());
  if (!item) return kStatusNoItem;

  const auto record = std::make_shared<TFSInfo>(VirtualType(), item.get());
  record->SetIndex(static_cast<int32_t>(index));
  // The synchronisation that the insertion causes may be quicker. It then announces its child.
  bool isNew = false;
  const TNodePtr child =
      AddNewChild(CreateNode(this, record), isNew,
                  /*syncMetadataAttributes=*/false, /*createProviderItem=*/false);
  if (!child) return kStatusNoItem;
  child->SetAliasTarget(target, /*notify=*/true);
  child->OpenVKStoreIfPossible();
  if (isNew) SendNotification(kEventChildAdded, child);
  SendNotification(kEventListUpdated, this);
  proxy = child;
  return kStatusOK;
}

int32_t TNode::RemoveVirtualNode() {
  const TFSInfo::Ptr record = GetFSInfo();
  const TNodePtr parent = GetParent();
  if (!record->IsVirtual() || !parent) return kStatusNoItem;
  if (record->IsLockedInSidebar() || parent->VirtualType() == FSInfoVirtualType::NetworkSidebar)
    return kStatusNotRemovable;

  const Item item = record->CopyXjSharedFileListItemRef();
  if (record->IsTag()) {
    if (!item) return kStatusNoItem;
    return StatusOf(XjSharedFileListItemSetProperties(
        item.get(), {{kXjSharedFileListItemHidden, kQkBooleanTrue},
                     {kXjSharedTagFileListItemUserPinned, kQkBooleanFalse}}));
  }

  const TRef<XjSharedFileListRef> list = parent->GetFSInfo()->CopyXjSharedFileListRef();
  if (!list) return kStatusOK;
  if (!item) return kStatusNoItem;
  if (LogWithVantlogEnabled()) {
    LogMessage(TLogCategory::General, QkLogLevel::Default, "Removing from sidebar %{public}@",
               SanitizedStr(record->Name()));
  }
  return StatusOf(XjSharedFileListItemRemove(list.get(), item.get()));
}

int32_t TNode::SetIndex(uint32_t index) {
  const TFSInfo::Ptr record = GetFSInfo();
  const TNodePtr parent = GetParent();
  if (!record->IsVirtual() || !parent) return kStatusNoItem;
  const TRef<XjSharedFileListRef> list = parent->GetFSInfo()->CopyXjSharedFileListRef();
  if (!list) return kStatusOK;

  const Item item = record->CopyXjSharedFileListItemRef();
  std::vector<Item> items = ItemsOf(list.get());
  if (index < items.size() && items[index] == item) return kStatusOK;
  std::erase(items, item);
  return StatusOf(XjSharedFileListItemMove(list.get(), item.get(), AnchorFor(items, index).get()));
}

TRef<XjSharedFileListItemRef> TNode::CopyXjSharedFileListItemRef() const {
  return GetFSInfo()->CopyXjSharedFileListItemRef();
}
