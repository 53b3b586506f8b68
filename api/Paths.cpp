#include "tamsket/Paths.h"

#include <algorithm>

#include "api/Entry.h"
#include "foundation/LegacyReferences.h"
#include "foundation/StatusTranslation.h"
#include "fsinfo/lists/FileListItem.h"
#include "platform/items/Bookmark.h"

namespace {

TRef<QkStringRef> StringOf(const TString& text) {
  return text.Held();
}

bool IsAmongVolumes(const TNodePtr& node) {
  if (!node->IsVolume()) return false;
  const TNodePtrs volumes = TNode::GetSuperRootNode()->CopyChildren();
  return std::ranges::find(volumes, node) != volumes.end();
}

// Of a virtual node, only an entry of the sidebar has a path: that of the item it stands for.
VKStatus CopyPath(const TNode& node, bool isPOSIX, VKStatus withoutPath, QkStringRef* path) {
  if (node.IsVirtual()) {
    const auto entry = node.CopyXjSharedFileListItemRef();
    const TString original = entry ? TFileListItem::OriginalPath(entry.get()) : TString();
    if (original.IsEmpty()) return withoutPath;
    *path = HandOver(StringOf(original));
    return kStatusOK;
  }
  const auto [found, status] = isPOSIX ? node.GetPath() : node.GetOldStylePath();
  if (status == kStatusOK) *path = HandOver(StringOf(found));
  return status;
}

TRef<QkURLRef> URLOfEntry(XjSharedFileListItemRef entry) {
  const TRef<QkURLRef> url = TFileListItem::BookmarkURL(entry);
  if (url && !_QkURLIsFileURL(url.get())) return url;
  const TString path = TFileListItem::OriginalPath(entry);
  return path.IsEmpty() ? nullptr : ZvURL::fileURL(path.Held(), /*isDirectory=*/false);
}

// Whether something with a URL stands behind a node that is not on the disk.
bool LeadsSomewhere(const TNode& node, const TFSInfo& record) {
  if (record.IsQueryHit()) return !record.RzItem();
  return !record.IsVirtual() || record.GetHqNode() || node.GetYBProvider();
}

}  // namespace

// -- Parents

NodeRef NodeCopyParentNode(NodeRef node) {
  return Entry([&]() -> TNodePtr {
    const TNodePtr item = Valid(node);
    if (!item) return {};
    return IsAmongVolumes(item) ? TNode::GetSuperRootNode() : item->GetParent();
  });
}

NodeRef NodeCopyPhysicalParentNode(NodeRef node) {
  return Entry([&]() -> TNodePtr {
    const TNode* const item = Valid(node);
    const TNodePtr parent = item ? item->GetParent() : TNodePtr();
    const bool isTopOfVolume = parent && !parent->IsVirtual() && parent->IsVolume();
    return isTopOfVolume ? TNodePtr() : parent;
  });
}

// -- Paths

VKStatus NodeCopyAsPathName(NodeRef node, bool isPOSIX, QkStringRef* path, bool* isVirtual) {
  if (!path) return kStatusNoValue;
  *path = nullptr;
  return Entry([&] {
    const TNode* const item = Valid(node);
    if (!item) return kStatusNoItem;
    if (isVirtual) *isVirtual = item->IsVirtual();
    return CopyPath(*item, isPOSIX, /*withoutPath=*/kStatusOK, path);
  });
}

VKStatus NodeCopyPathName(NodeRef node, bool isPOSIX, uint8_t /*reserved*/, QkStringRef* path) {
  if (!path) return kStatusNoValue;
  *path = nullptr;
  return Entry([&] {
    const TNode* const item = Valid(node);
    return item ? CopyPath(*item, isPOSIX, /*withoutPath=*/kStatusNoValue, path) : kStatusNoItem;
  });
}

VKStatus NodeCopyOriginalPath(NodeRef alias, QkStringRef* path) {
  if (!path) return kStatusNoValue;
  *path = nullptr;
  return Entry([&] {
    const TNode* const item = Weak(alias);
    if (!item) return kStatusNoItem;
    TString original;
    const VKStatus status = item->CopyOriginalPath(original);
    if (status == kStatusOK) *path = HandOver(StringOf(original));
    return status;
  });
}

// -- URLs and bookmarks

VKStatus NodeCopyAsURL(NodeRef node, QkURLRef* url, bool* isVirtual) {
  if (!url) return kStatusNoValue;
  *url = nullptr;
  return Entry([&] {
    const TNode* const item = Valid(node);
    if (!item) return kStatusNoItem;
    const TFSInfo::Ptr record = item->GetFSInfo();
    if (isVirtual) *isVirtual = record->IsVirtual();

    if (const auto entry = record->CopyXjSharedFileListItemRef()) {
      *url = HandOver(URLOfEntry(entry.get()));
      return *url ? kStatusOK : kStatusNoValue;
    }
    if (!LeadsSomewhere(*item, *record)) return isVirtual ? kStatusNoValue : kStatusOK;
    *url = HandOver(item->CopyURL());
    return *url ? kStatusOK : kStatusNoPath;
  });
}

VKStatus NodeCopyBookmarkData(NodeRef node, QkDataRef* bookmark, NodeRequestRef request) {
  if (!bookmark) return kStatusNoValue;
  *bookmark = nullptr;
  return Entry([&] {
    TNode* const item = Valid(node);
    if (!item) return kStatusNoItem;
    TRef<QkDataRef> data;
    const VKStatus status = item->CopyBookmarkDataTo(data, request);
    *bookmark = HandOver(std::move(data));
    return status;
  });
}

QkStringRef NodeCopyVirtualURLStringForNode(NodeRef node) {
  return Entry([&] {
    const TNode* const item = Weak(node);
    return item ? StringOf(item->CopyVirtualURLStringForNode()) : nullptr;
  });
}

VKStatus NodeCopyNodeFromVirtualURLString(QkStringRef text, NodeRef* node) {
  if (node) *node = nullptr;
  return Entry([&] {
    if (!node || !qk_cast<QkStringRef>(text)) return kStatusBadParameter;
    if (!TNode::IsContextOpen()) return kStatusNoItem;
    TNodePtr found;
    const VKStatus status = TNode::GetNodeFromVirtualURLString(text, found);
    *node = HandOver(found);
    return status;
  });
}

// -- Forms of older programs

VKStatus NodeAsFSRef(NodeRef node, FSRef* reference, bool* isVirtual) {
  return Entry([&] {
    const TNode* const item = Valid(node);
    if (!reference || !item) return kStatusNoItem;
    if (isVirtual) *isVirtual = item->IsVirtual();
    const TRef<QkURLRef> url = item->QkURL();
    return url && FSRefFromQkURL(url.get(), reference) ? kStatusOK : kStatusNoPath;
  });
}

VKStatus NodeCopyAliasHandle(NodeRef node, QkDataRef* alias) {
  if (!alias) return kStatusNoValue;
  *alias = nullptr;
  return Entry([&] {
    const TNode* const item = Valid(node);
    const TRef<QkURLRef> url = item ? item->QkURL() : nullptr;
    if (!url || !QkURLResourceIsReachable(url.get())) return kStatusNoItem;
    TRef<ZvData*> data;
    const TRef<QkErrorRef> error = QkURLCreateBookmarkData(url.get(), /*relativeTo=*/nullptr, data);
    if (error) return TranslateQkError(error.get());
    *alias = HandOver(std::move(data));
    return kStatusOK;
  });
}

VKStatus NodeGetVRefNum(NodeRef node, int16_t* volume) {
  if (!volume) return kStatusNoValue;
  *volume = 0;
  return Entry([&] {
    const TNode* const item = Weak(node);
    if (item) *volume = item->GetVRefNum();
    return TNode::WeakValidate(item);
  });
}

// -- Aliases, symlinks and entries of the sidebar

VKStatus NodeFollowAlias(NodeRef alias, uint8_t mayInteract, NodeRef* target) {
  return NodeCopyFromAlias(alias, mayInteract, /*deeply=*/true, target, /*request=*/nullptr,
                           kNoOptions);
}

VKStatus NodeCopyFromAlias(NodeRef alias, uint8_t mayInteract, uint8_t deeply, NodeRef* target,
                           NodeRequestRef request, NodeRequestOptions options) {
  if (!target) return kStatusNoValue;
  *target = nullptr;
  return Entry([&] {
    const TNode* const item = WhileOpen(alias);
    if (!item) return kStatusNoItem;
    NodeRequestOptions wanted = options;
    if (mayInteract) wanted = wanted | kMayInteract;
    if (deeply) wanted = wanted | kFollowDeeply;
    const TFSInfo::Ptr record = item->GetFSInfo();
    if (!record->IsQueryHit()) wanted = wanted | kRefuseTrashedTarget;
    // A share is on no local volume. Give its mounted folder, if there is one.
    if (!request && HasAny(wanted, kLocalVolumesOnly) && record->IsSharePoint())
      wanted = (wanted & ~kLocalVolumesOnly) | kKnownTargetOnly;

    TNodePtr found;
    const VKStatus status = item->FollowAlias(found, request, wanted);
    *target = HandOver(found);
    return status;
  });
}

VKStatus NodeAliasSetTarget(NodeRef alias, NodeRef target, NodeRequestRef request) {
  return Entry([&] {
    TNode* const item = Valid(alias);
    TNode* const newTarget = Valid(target);
    if (!item || !newTarget) return kStatusNoItem;
    if (!request) return item->SetNewAliasTarget(newTarget);
    item->RequestTask(kTaskSetAliasTarget, prNullProperty,
                      TPropertyValue(TNodePtr::ObjectOf(newTarget)), request, kNoOptions);
    return kStatusOK;
  });
}
