#include "nodes/sidebar/SidebarEntries.h"

#include <algorithm>

#include "foundation/Activity.h"
#include "fsaccess/volumes/VolumeInfo.h"
#include "fsinfo/lists/FileListItem.h"
#include "nodes/Node.h"
#include "nodes/globals/GlobalNodes.h"
#include "platform/volumes/SilentServers.h"

namespace {

bool IsBeingUnmounted(const TNodePtr& node) {
  const TNode::Volume volume = node ? node->GetVolumeInfo() : nullptr;
  return volume && volume->fUnmountAnnounced;
}

TNodePtr FindTarget(const TNode& entry) {
  TNodePtr target;
  if (entry.ResolveYBProvider() || entry.ResolveChorviaDevice()) {
    target = entry.GetAliasTarget();
    if (target) target->OpenVKStoreIfPossible();
    return target;
  }
  TFSInfo::Ptr record;
  if (entry.GetFSInfo()->ResolveSharedFileListItem(kNoOptions, record) != kStatusOK ||
      TNode::GetNodeFromFSInfo(record, target) != kStatusOK)
    return {};
  return target;
}

// Whether the entry is a favourite that was hidden only because its target was away.
bool ShowsAgain(const TNode& entry, const TNode& target) {
  const TFSInfo::Ptr record = entry.GetFSInfo();
  return TContext::sManageSidebar && record->IsHiddenInSidebar() &&
         record->GetFileListItem()->ShouldShowOnReappearance() && !record->IsOstrelSidebarEntry() &&
         !record->IsOstrelLibrarySidebarEntry() && !target.IsDesktopInHome() &&
         TGlobalNodes::Is(GlobalNode::kPlaces, entry.GetParent());
}

struct Appearance {
  explicit Appearance(const TFSInfo& record)
      : name(record.Name()), displayName(record.DisplayName()), icon(record.CopyIconRef()) {}

  TString name;
  TString displayName;
  TRef<IconRef> icon;
};

// Only the first difference is reported.
Property Difference(const Appearance& was, const Appearance& is) {
  if (was.name != is.name) return prName;
  if (was.displayName != is.displayName) return prDisplayName;
  return was.icon != is.icon ? prIconRef : prNullProperty;
}

}  // namespace

TNodePtrs CopySidebarEntries(const TNode& container) {
  // Each index is read once, since a synchronisation may change it during the sort.
  std::vector<std::pair<int32_t, TNodePtr>> indexed;
  for (TNodePtr& child : container.CopyChildren())
    indexed.emplace_back(child->GetFSInfo()->GetIndex(), std::move(child));
  std::ranges::stable_sort(indexed, {}, &std::pair<int32_t, TNodePtr>::first);

  TNodePtrs entries;
  entries.reserve(indexed.size());
  for (auto& [index, child] : indexed) entries.push_back(std::move(child));
  return entries;
}

TNodePtrs GetSidebarFavorites() {
  const TNodePtr places = TGlobalNodes::PlacesNode();
  return places ? CopySidebarEntries(*places) : TNodePtrs();
}

void TNode::ResolveSharedFileListAliasIfNeeded() {
  // The computer and the peers have kinds of their own, which have no list.
  if (!GetFSInfo()->CopyXjSharedFileListRef() || IsBeingUnmounted(GetAliasTarget())) return;
  const TNodePtr target = FindTarget(*this);
  if (!target) return;
  SetAliasTarget(target, /*notify=*/true);

  const TFSInfo::Ptr record = GetFSInfo();
  if (!record->IsOstrelLibrarySidebarEntry()) record->SetDisplayName(target->DisplayName());
  if (TRef<IconRef> icon;
      !record->IsOstrelSidebarEntry() && target->CopyIconRef(kNoOptions, icon) == kStatusOK)
    record->SetIconRef(icon.get(), /*provisional=*/false);

  if (ShowsAgain(*this, *target)) {
    bool hidden = false;
    SetProperty(prHideInWayfenSidebar, &hidden, /*request=*/nullptr, /*notify=*/false,
                kForVolumeChange);
  }
}

void ResolveSFLItems(const TNodePtrs& entries) {
  for (const TNodePtr& entry : entries) {
    RunNowOrWhenServerAnswers(*entry, [entry] {
      const Appearance was(*entry->GetFSInfo());
      entry->ResolveSharedFileListAliasIfNeeded();
      const TFSInfo::Ptr record = entry->GetFSInfo();
      const Property changed = Difference(was, Appearance(*record));
      if (changed != prNullProperty && !record->IsOstrelSidebarEntry())
        entry->SendNotification(kEventPropertyChanged, entry, changed);
    });
  }
}

void RunNowOrWhenServerAnswers(const TNode& entry, std::function<void()> work) {
  const std::shared_ptr<TFileListItem> item = entry.GetFSInfo()->GetFileListItem();
  if (!item || !IsOnSilentServer(TFileListItem::OriginalPath(item->Item()).Utf8())) return work();
  DispatchQueue::make("Sidebar entry on a silent server")->async([work = std::move(work)] {
    ExceptionSafeBlock(work);
  });
}
