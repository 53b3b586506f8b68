// Where a node is and what it is called.
#include <algorithm>

#include "foundation/Cast.h"
#include "foundation/PathName.h"
#include "fsaccess/items/URLInfo.h"
#include "fsaccess/volumes/VolumeInfo.h"
#include "fsinfo/metadata/TagOrder.h"
#include "nodes/Node.h"
#include "nodes/globals/GlobalNodes.h"
#include "platform/files/FileStatus.h"
#include "platform/metadata/MetadataItem.h"
#include "platform/network/BrowserNode.h"

namespace {

using PathOrStatus = wstd::optional_err<TString, int>;

// A hit is no child of the folder that its item lies in, so its path comes from the record and not
// from the walk up in GetPath. A hit from the index gives no path and ends as kStatusNotFound.
PathOrStatus PathOfHit(const TFSInfo& hit) {
  const TString path = hit.RzItem() ? TString() : hit.InitializeAndGetPath();
  return {path, path.IsEmpty() ? kStatusNotFound : kStatusOK};
}

// The folders above a mount point can be renamed, and no mount notice tells of that. So the way up
// ends only at a volume that is in no folder of the graph.
bool IsTopmostVolume(const TNode& node, const TFSInfo& record) {
  if (!record.IsVolumeRoot()) return false;
  const TNodePtr parent = node.GetParent();
  return !parent || parent->IsVirtual();
}

// Empty when it is not known.
TString MountPointOf(const TNode& root) {
  if (TGlobalNodes::Is(GlobalNode::kBoot, &root)) return "/"_qk;
  const TNode::Volume volume = root.GetVolumeInfo();
  // Without volume information the record's own path has to do. Otherwise an unset mount point is
  // filled in on first need, and if it stays empty GetPath reports kStatusNoItem.
  if (!volume) return root.GetFSInfo()->Path();
  if (volume->GetMountPoint().IsEmpty()) volume->SetMountPoint();
  return volume->GetMountPoint();
}

// The names stand from the last to the first.
TString Join(const TString& top, std::vector<TString> names) {
  if (names.empty()) return top;
  // A top of "/" goes in as an empty name, or the path would begin with two slashes: {"c", "b"}
  // with "/" becomes {"", "b", "c"} and then "/b/c".
  names.push_back(top == "/" ? TString() : top);
  std::ranges::reverse(names);
  return TString::ConcatWithSeparator(names, "/"_qk);
}

}  // namespace

// -- Paths

PathOrStatus TNode::GetPath() const {
  const TFSInfo::Ptr own = GetFSInfo();
  if (own->IsQueryHit()) return PathOfHit(*own);

  std::vector<TString> names;
  for (TNodePtr node = this; node; node = node->GetParent()) {
    const TFSInfo::Ptr record = node->GetFSInfo();
    if (record->Has(RecordFlag::kRemoved)) return {TString(), kStatusNoItem};
    if (record->IsVirtual()) {
      // A real item that meets a virtual node has found no topmost volume on its way and fails
      // below. A virtual item climbs on, up to a virtual volume root or the computer, neither of
      // which adds its name.
      if (!own->IsVirtual() || record->IsVolumeRoot()) break;
      if (record->VirtualType() == FSInfoVirtualType::Computer) break;
    } else if (IsTopmostVolume(*node, *record)) {
      const TString mountPoint = MountPointOf(*node);
      if (mountPoint.IsEmpty()) return {TString(), kStatusNoItem};
      return Join(mountPoint, std::move(names));
    }
    // A name may hold a slash, which in a path would part it in two. It is written as a colon
    // instead: "a/b" becomes "a:b".
    names.push_back(SlashesToColons(record->Name()));
    if (names.back().IsEmpty()) return {TString(), kStatusNoItem};
  }
  // The names of a real item that was cut off would lead to another item, at the top of the disk.
  if (!own->IsVirtual()) return {TString(), kStatusNoItem};
  return Join(TString(), std::move(names));
}

PathOrStatus TNode::GetOldStylePath() const {
  PathOrStatus path = GetPath();
  if (path.error != kStatusOK) return path;
  const TNodePtr boot = TGlobalNodes::BootNode();
  path.error =
      TPathName(path.value).AsOldStyleFullPath(boot ? boot->DisplayName() : TString(), path.value);
  return path;
}

// The buffer must have room for the terminating null too: a path of 10 bytes needs a size of 11. A
// smaller one gives kStatusNoPath.
int32_t TNode::CopyPathToCBuffer(char* buffer, size_t size) const {
  const auto [path, status] = GetPath();
  if (status != kStatusOK) return status;
  return path.GetCString(buffer, size) ? kStatusOK : kStatusNoPath;
}

// -- URLs

TRef<QkURLRef> TNode::CopyPathURL() const {
  return ZvURL::fileURL(Path().Held(), IsContainer());
}

TRef<QkURLRef> TNode::CopyURL() const {
  const TFSInfo::Ptr record = GetFSInfo();
  if (const HqNodeRef server = record->GetHqNode()) return HqNodeCopyURL(server);
  if (!record->IsQueryHit()) return record->MakeURL();
  // A hit has the URL of its metadata item; without such an item there is none to give.
  const TRef<PwItemRef> item = record->CachedPwItem();
  return item ? TRef<QkURLRef>(_PwItemCopyRealQkURL(item.get())) : nullptr;
}

int32_t TNode::CopyURL(TRef<QkURLRef>& url) const {
  url = CopyURL();
  return url ? kStatusOK : kStatusNoPath;
}

bool TNode::ValidateURL() const {
  const TRef<QkURLRef> url = CopyURL();
  // Without a URL there is nothing that could be wrong, so the node counts as valid.
  if (!url) return true;
  const TRef<ZvString*> path = FileSystemPathOf(url.get());
  if (!path || path->utf8().size() >= kQkPathLimit) return false;
  // The URL of a path outlives its item. One that may not be looked at is still there.
  FileStatus item;
  const ErrorNumber error = Files::Status(*path, item);
  return error != kENOENT && error != kENOTDIR;
}

// -- Names

TString TNode::CanonicalName() const {
  return SlashesToColons(Name());
}

TString TNode::DisplayNameWithoutDirectionalFormatting() const {
  const TFSInfo::Ptr record = GetFSInfo();
  const TRef<QkURLRef> url = record->MakeURL();
  TRef<ZvObject*> value;
  QkURLCopyResourcePropertyForKey(url.get(), _kQkURLLocalizedNameComponentsKey, value);
  const QkArrayRef parts = qk_cast<QkArrayRef>(value.get());
  const auto part = [&](size_t index) {
    if (!parts || index >= parts->count()) return TString();
    return TString(qk_cast<QkStringRef>(parts->begin()[index].get()));
  };
  // The base name and the extension come apart: {"c", "txt"} becomes "c.txt", while an empty
  // extension adds no dot. With no parts at all the record's display name is used.
  const TString name = part(1).IsEmpty() ? part(0) : part(0) + "."_qk + part(1);
  return name.IsEmpty() ? record->DisplayName() : name;
}

int TNode::Compare(const TString& name) const {
  const TFSInfo::Ptr record = GetFSInfo();
  // A removed node equals no name, not even its own.
  if (record->Has(RecordFlag::kRemoved)) return -1;
  if (record->IsTag()) return GlimmarkStringCompare(record->Name().Held(), name.Held());
  const bool goesByDisplayName = record->IsVirtual() || record->IsBootVolume();
  return (goesByDisplayName ? record->DisplayName() : record->Name()).StringCompare(name);
}

// -- Relations

bool TNode::NodesOnSameVolume(const TNodePtr& a, const TNodePtr& b) {
  return a && b && a->GetVRefNum() == b->GetVRefNum();
}

bool TNode::IsChildOf(const TNodePtr& ancestor) const {
  // The walk starts at the parent, so no node counts as its own child.
  for (TNodePtr node = GetParent(); node; node = node->GetParent()) {
    if (node == ancestor) return true;
  }
  return false;
}
