/*
 * Finds an item again by holding folders as descriptors, from the anchor down, and compares what
 * it holds with the identity noted earlier. `below` and `above` derive routes to neighbours
 * without asking the disk, by counting names and handing on the anchor. `reachPlace` holds the
 * folder, and `reach`, `reachAsFolder` or the caller then opens the item in it. Checks are made on
 * the open descriptor, so what was checked is also what gets used.
 */
#include "platform/items/ItemRoute.h"

#include "platform/items/ItemReader.h"
#include "platform/volumes/Mounts.h"

namespace {

// The result belongs to the table, so the caller must hold on to that for as long as it uses the
// mount.
const Mount& MountOf(const FileStatus& status, const MountTable& mounts) {
  const Mount* const mount = mounts.mountOf(status);
  return mount ? *mount : mounts.root();
}

// "/a/b" gives "/a"; "/a" and "/" both give "/", because at least one character is kept.
std::string_view FolderOf(std::string_view path) {
  return path.substr(0, std::max<size_t>(path.rfind('/'), 1));
}

// A folder on the way that has become something else no longer holds the item.
ErrorNumber OnTheWay(ErrorNumber error) {
  return error == kELOOP || error == kENOTDIR ? kENOENT : error;
}

}  // namespace

ErrorNumber ReachBelow(int start, const std::string& path, ReachedItem& reached) {
  // "a/b/c" gives the name "c" in "a/b". A lone "c" finds no slash, npos + 1 is 0, and its folder
  // is the start itself, opened again so that `reached` has a descriptor of its own.
  const size_t slash = path.rfind('/');
  reached.name = path.substr(slash + 1);
  return slash == std::string::npos
             ? Files::Reopen(start, reached.folder)
             : Files::HoldFolderBelow(start, path.substr(0, slash), reached.folder);
}

bool ItemRoute::Identity::matches(const FileStatus& status, std::string_view path) const {
  if (status.kind != kind) return false;
  const MountTable::Ptr mounts = MountTable::current();
  const Mount& mount = MountOf(status, *mounts);
  // Mounted on the item since, as by an automounter. The path of a mount holds no symlink.
  if (status.isMountPoint && mount.path == path) return true;
  if (mount.volume != volume) return false;
  // A different identifier still passes where identifiers do not last or the volume is not local.
  // Kind and volume have matched by then.
  return ItemIdentifier(status, mount) == identifier || !mount.keepsIdentities() ||
         !mount.isLocal();
}

// -- Making routes

void ItemRoute::noteItem(const ItemNumbers& item) {
  // Numbers without a volume leave the route unknown, and a later call can still fill it.
  if (!fItem) fItem = {item.identifier, item.volume, item.kind};
}

void ItemRoute::noteNewItem(const FileStatus& item) {
  const MountTable::Ptr mounts = MountTable::current();
  const Mount& mount = MountOf(item, *mounts);
  // Replaces what was noted before, which was about an earlier item at the path.
  fItem = {ItemIdentifier(item, mount), mount.volume, item.kind};
}

ItemRoute ItemRoute::below(size_t names) const {
  if (names == 0) return *this;
  ItemRoute route;
  // At depth 0 this item is the anchor for what lies below; deeper down the old anchor is passed
  // on. From "/a", two names further give "/a/b/c" at depth 2. The new route's own item is unknown
  // until noted.
  route.fAnchor = fDepth == 0 ? fItem : fAnchor;
  route.fDepth = fDepth + static_cast<uint32_t>(names);
  return route;
}

ItemRoute ItemRoute::above() const {
  ItemRoute route;
  // Nothing is known of what lies around an anchor, so the route is empty.
  if (fDepth == 0) return route;
  route.fDepth = fDepth - 1;
  (route.fDepth == 0 ? route.fItem : route.fAnchor) = fAnchor;
  return route;
}

// -- Following them

ErrorNumber ItemRoute::holdAnchor(const Identity& anchor, const std::string& path,
                                  OpenFile& folder) {
  // Who names a symlink as a folder means the folder that it leads to.
  if (!anchor || anchor.kind == ItemKind::Link)
    return Files::HoldFolder(path, Files::Links::Follow, folder);
  if (anchor.kind != ItemKind::Folder) return kENOTDIR;
  // Held here first, so the caller's `folder` changes only after the check.
  OpenFile held;
  FileStatus status;
  if (const ErrorNumber error = Files::HoldFolder(path, Files::Links::RefuseLast, held))
    return OnTheWay(error);
  if (const ErrorNumber error = Files::Status(held.descriptor(), status)) return error;
  if (!anchor.matches(status, path)) return kENOENT;
  folder = std::move(held);
  return kNoError;
}

ErrorNumber ItemRoute::reachPlace(std::string_view path, ReachedItem& reached) const {
  reached = {};
  reached.name = path.substr(path.rfind('/') + 1);
  if (!Files::IsItemName(reached.name)) {
    reached.name = path;
    return kNoError;
  }
  const std::string_view folder = FolderOf(path);
  std::string_view anchor = folder;
  // For "/a/b/c/d" at depth 3 the folder is "/a/b/c", and two steps up lead to the anchor "/a". At
  // depths 0 and 1 the folder itself is the anchor.
  for (uint32_t depth = 1; depth < fDepth; ++depth) anchor = FolderOf(anchor);
  if (const ErrorNumber error = holdAnchor(fAnchor, std::string(anchor), reached.folder))
    return error;
  if (anchor.size() == folder.size()) return kNoError;
  // Cuts "/a/b/c" after "/a/" to "b/c". An anchor of "/" already ends in the slash, so only one
  // character goes.
  const std::string between(folder.substr(anchor == "/" ? 1 : anchor.size() + 1));
  return OnTheWay(Files::HoldFolderBelow(reached.folder.descriptor(), between, reached.folder));
}

ErrorNumber ItemRoute::reachPlaceQuickly(std::string_view path, ReachedItem& reached) const {
  reached.name = path.substr(path.rfind('/') + 1);
  // An unknown item could not be recognised by checkOpened, so it takes the strict way. So does an
  // anchor, whose path may hold symlinks, and so does any failure here.
  if (fItem && fDepth > 0 &&
      Files::HoldFolder(std::string(FolderOf(path)), Files::Links::RefuseAny, reached.folder) ==
          kNoError)
    return kNoError;
  return reachPlace(path, reached);
}

ErrorNumber ItemRoute::checkOpened(std::string_view path, int descriptor) const {
  // An item that was never looked at has nothing to be compared with. The way down is then the
  // only check.
  if (!fItem) return kNoError;
  FileStatus status;
  if (const ErrorNumber error = Files::Status(descriptor, status)) return error;
  return fItem.matches(status, path) ? kNoError : kENOENT;
}

ErrorNumber ItemRoute::reach(std::string_view path, ReachedItem& reached) const {
  ErrorNumber error = reachPlace(path, reached);
  if (!error) error = Files::Open(reached.place(), {.access = Files::Access::Watch}, reached.item);
  // Read from the descriptor and not by name, so status and item belong together.
  if (!error) error = Files::Status(reached.item.descriptor(), reached.status);
  if (error) return error;
  return !fItem || fItem.matches(reached.status, path) ? kNoError : kENOENT;
}

ErrorNumber ItemRoute::reachAsFolder(std::string_view path, OpenFile& folder) const {
  // The item is its own anchor here, so it may be a symlink to a folder. Further down, RefuseLast
  // forbids that.
  if (fDepth == 0) return holdAnchor(fItem, std::string(path), folder);
  ReachedItem reached;
  ErrorNumber error = reachPlace(path, reached);
  if (!error) error = Files::HoldFolder(reached.place(), Files::Links::RefuseLast, reached.item);
  if (!error) error = checkOpened(path, reached.item.descriptor());
  if (!error) folder = std::move(reached.item);
  return error;
}
