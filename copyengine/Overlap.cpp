/*
 * Climbs from an open folder towards "/" and compares the identity of each folder on the way with
 * the item in question. FindOverlap does so twice at most: from the source's folder, to see
 * whether what stands at the destination is around it, and from the destination folder, to see
 * whether the source is around that. When the second climb finds nothing, the paths inside the
 * volume are compared as well, since another mount can hide the folders around.
 */
#include "copyengine/Overlap.h"

#include <algorithm>

#include "platform/files/RealPath.h"
#include "platform/items/ItemRoute.h"
#include "platform/volumes/Mounts.h"

namespace {

// Where an item lies in its file system, whichever mount leads to it.
struct InnerPath {
  uint64_t device = 0;
  std::string text;
};

std::optional<InnerPath> FindInnerPath(int folder) {
  FileStatus status;
  std::string path;
  if (Files::Status(folder, status) != kNoError ||
      Files::RealPath(Files::DescriptorPath(folder), path) != kNoError)
    return std::nullopt;
  const MountTable::Ptr mounts = MountTable::current();
  const Mount* const mount = mounts->mountOf(status);
  if (!mount || !path.starts_with(mount->path)) return std::nullopt;
  // The part below the mount point goes behind the mount's root: root "/sub", mount point "/mnt"
  // and path "/mnt/a" give "/sub//a/", and "/sub/a/" once double slashes are gone. The slash at
  // the end keeps "/sub/a" from matching "/sub/ab" in the prefix test.
  std::string text = mount->root + "/" + path.substr(mount->path.size()) + "/";
  text.erase(
      std::unique(text.begin(), text.end(), [](char a, char b) { return a == '/' && b == '/'; }),
      text.end());
  return InnerPath{mount->device, std::move(text)};
}

// The way up from a folder that is mounted a second time misses the folders around its first place.
bool IsInByOtherMount(int folder, const Files::Place& item) {
  const auto inner = FindInnerPath(folder);
  const auto around = FindInnerPath(item.folder());
  return inner && around && inner->device == around->device &&
         inner->text.starts_with(around->text + item.path() + "/");
}

// Whether an open folder is the item, or lies in it.
ErrorNumber IsIn(int folder, const FileStatus& item, const Files::Place& place, bool& isIn) {
  FileStatus status;
  if (const ErrorNumber error = Files::Status(folder, status)) return error;
  OpenFile current;
  if (const ErrorNumber error = Files::Reopen(folder, current)) return error;
  while (true) {
    isIn = status.IsSameItem(item);
    if (isIn) return kNoError;
    OpenFile around;
    FileStatus next;
    ErrorNumber error = Files::HoldFolderAround(current.descriptor(), around);
    if (!error) error = Files::Status(around.descriptor(), next);
    if (error) return error;
    // The root is its own parent, so the climb ends when a step leads nowhere. The mount has to be
    // the same too: a folder that is bound onto its own child meets itself on the way up, with
    // more above it.
    if (next.IsSameItem(status) && next.mount == status.mount) {  // "/"
      isIn = place.isInFolder() && IsInByOtherMount(folder, place);
      return kNoError;
    }
    current = std::move(around);
    status = next;
  }
}

}  // namespace

ErrorNumber FindOverlap(const ReachedItem& source, int folder, const std::string& name,
                        Overlap& overlap, std::optional<FileStatus>& existing) {
  overlap = Overlap::None;
  existing.reset();
  FileStatus there;
  const ErrorNumber found = Files::Status({folder, name}, there);
  if (found != kNoError && found != kENOENT) return found;
  bool isIn = false;
  if (found == kNoError) {
    existing = there;
    if (there.IsSameItem(source.status)) {
      overlap = Overlap::IsSource;
      return kNoError;
    }
    if (there.kind == ItemKind::Folder && source.folder) {
      if (const ErrorNumber error = IsIn(source.folder.descriptor(), there, {folder, name}, isIn))
        return error;
      if (isIn) {
        overlap = Overlap::HoldsSource;
        return kNoError;
      }
    }
  }
  // Only a folder can have the destination inside it.
  if (source.status.kind != ItemKind::Folder) return kNoError;
  const ErrorNumber error = IsIn(folder, source.status, source.place(), isIn);
  if (isIn) overlap = Overlap::LiesInsideSource;
  return error;
}
