/*
 * Keeps one table of the living references, by inode, so that callers who mean the same name of an
 * item get the same object. Making one works upwards from a path to the root of its volume, and
 * leaves a chain of folders from which paths are put together again. Asking for a path tries the
 * remembered place, then the folder's own path, and at last searches the folder's listing. The
 * table's lock also guards the identity, folder and name of every reference, and is let go before
 * the disk is asked.
 */
#include "platform/items/ItemReference.h"

#include <algorithm>
#include <mutex>
#include <unordered_map>

#include "platform/files/FileStatus.h"
#include "platform/files/FolderReader.h"
#include "platform/files/Processes.h"
#include "platform/items/ItemReader.h"
#include "platform/volumes/Mounts.h"

// No reference may be let go under the lock: the last holder takes it out of the table.
struct ItemReference::Table {
  // Not recursive: a thread that holds it and drops the last Ptr to a reference would wait for
  // itself in the destructor.
  std::mutex lock;
  // The pointers do not own. Hard links and items of different volumes may share a key, so finders
  // must compare the rest. The inode of a reference never changes, so a move leaves its entry
  // where it is.
  std::unordered_multimap<uint64_t, ItemReference*> byInode;  // guarded by lock

  // Never destroyed: other threads may hold references while the process ends.
  static Table& shared() {
    static auto& table = *new Table;
    return table;
  }
};

namespace {

// "/" and "a" give "/a", not "//a"; "/b" and "a" give "/b/a".
std::string Joined(const std::string& folder, const std::string& name) {
  return folder == "/" ? folder + name : folder + "/" + name;
}

}  // namespace

// Only findOrAdd may call this, because it also makes the table entry that the destructor expects.
ItemReference::ItemReference(const Identity& identity, Ptr folder, std::string name)
    : fIdentity(identity), fFolder(std::move(folder)), fName(std::move(name)) {}

// Until this has the lock, others can still find the entry, but their weak_from_this().lock()
// gives null and they pass over it. The folder is let go after the body, when the lock is free
// again, so its own destructor can take it.
ItemReference::~ItemReference() {
  Table& table = Table::shared();
  const std::lock_guard guard(table.lock);
  const auto [first, end] = table.byInode.equal_range(fIdentity.inode);
  table.byInode.erase(std::find_if(first, end, [&](auto& entry) { return entry.second == this; }));
}

// -- Making

ErrorNumber ItemReference::to(const std::string& path, Ptr& reference) {
  FileStatus status;
  if (const ErrorNumber error = Files::Status(path, status)) return error;
  const Identity identity = identityOf(status);
  const std::shared_ptr<const MountTable> mounts = MountTable::current();
  const Mount* const mount = mounts->mountOf(status);
  if (!mount) return kENOENT;
  // The root of a volume ends the climb from folder to folder. It comes before the question about
  // identities, so a root gets a reference on any volume.
  if (path == "/" || (status.isMountPoint && status.kind == ItemKind::Folder && mount->isVolume)) {
    reference = findOrAdd(identity, nullptr, "");
    return kNoError;
  }
  if (!mount->keepsIdentities()) return kENOTSUP;

  // "/b/a" splits into "/b" and "a". For "/a" the slash is at 0, and the maximum with 1 keeps "/"
  // as the folder.
  const size_t slash = path.rfind('/');
  const std::string name = path.substr(slash + 1);
  // A path that ends in a slash, for instance, has no name to remember. toFolder finds the real
  // path and comes back here with that.
  if (!Files::IsItemName(name)) return toFolder(path, reference);
  Ptr folder;
  if (const ErrorNumber error = toFolder(path.substr(0, std::max<size_t>(slash, 1)), folder))
    return error;

  // A reference whose name no longer leads to the item learns the new one. Others are hard links.
  const std::vector<Ptr> known = allOf(identity);
  // Suppose an item has the references "a" and "b", and "a" was renamed to "c". Neither is named
  // "c", "a" no longer leads to the item, so that one becomes "c" and "b" stays. findOrAdd then
  // returns the moved object, and its holders follow the item.
  if (std::ranges::none_of(known, [&](const Ptr& other) { return other->isNamed(folder, name); })) {
    const auto moved = std::ranges::find_if(
        known, [](const Ptr& other) { return !other->isAt(other->lastKnownPath()); });
    if (moved != known.end()) (*moved)->moveTo(folder, name);
  }
  reference = findOrAdd(identity, folder, name);
  return kNoError;
}

ErrorNumber ItemReference::toFolder(const std::string& path, Ptr& reference) {
  FileStatus status;
  if (const ErrorNumber error = Files::TargetStatus(path, status)) return error;
  // Saves resolving the path when a reference already has exactly this one. A path through a
  // symlink does not match, since remembered paths hold none, and goes on to be resolved.
  for (const Ptr& known : allOf(identityOf(status))) {
    if (known->lastKnownPath() != path) continue;
    reference = known;
    return kNoError;
  }
  std::string realPath;
  // The added "/." makes the last name be followed if it is a symlink, and fails when it leads to
  // no folder.
  if (const ErrorNumber error = Files::ReadRealPath(path + "/.", realPath)) return error;
  return to(realPath, reference);
}

ErrorNumber ItemReference::to(const Ptr& folder, const FolderEntry& entry, Ptr& reference) {
  if (!Files::IsItemName(entry.name)) return kEINVAL;
  Table& table = Table::shared();
  std::unique_lock guard(table.lock);
  const Identity identity = {folder->fIdentity.volume, entry.inode};
  // What an earlier listing has left under this name, and nobody has looked at, tells nothing more.
  const auto [first, end] = table.byInode.equal_range(entry.inode);
  // True also when the inode has no entry. Any other entry may be this same item under an old
  // name, which only a look at the disk can tell, so the longer way by the path is taken then.
  const bool isNew = std::all_of(first, end, [&](const auto& known) {
    const ItemReference& other = *known.second;
    return other.fIdentity.identifier == 0 && other.fFolder == folder && other.fName == entry.name;
  });
  // findOrAdd and path() below take the same lock.
  guard.unlock();

  // A folder may be covered by a volume, whose root has other numbers than the listing tells.
  const Mount* volume = nullptr;
  const std::shared_ptr<const MountTable> mounts = MountTable::current();
  if (isNew && entry.kind == ItemKind::File) volume = mounts->volume(identity.volume);
  if (volume && volume->keepsIdentities()) {
    // The identifier is still 0 here. The first look at the item fills it in.
    reference = findOrAdd(identity, folder, entry.name);
    return kNoError;
  }
  const std::string folderPath = folder->path();
  return folderPath.empty() ? kENOENT : to(Joined(folderPath, entry.name), reference);
}

// Does nothing when no reference to the item is found, which spares resolving the path. Otherwise
// making a reference at the new place is what moves the old one; the result itself is dropped, and
// errors are ignored.
void ItemReference::noteMove(const Files::Place& place) {
  FileStatus status;
  if (Files::Status(place, status) != kNoError || allOf(identityOf(status)).empty()) return;
  std::string path;
  Ptr reference;
  if (Files::ReadRealPath(place, path) == kNoError) to(path, reference);
}

// -- The table

ItemReference::Identity ItemReference::identityOf(const FileStatus& status) {
  const std::shared_ptr<const MountTable> mounts = MountTable::current();
  const Mount* const mount = mounts->mountOf(status);
  // All zeros, as no mount is known for the status.
  if (!mount) return {};
  return {mount->volume, status.inode, ItemIdentifier(status, *mount)};
}

// Returns owning pointers, so the references stay alive while the caller asks the disk without the
// lock. An entry whose identifier is still 0 does not match an identity that has one.
std::vector<ItemReference::Ptr> ItemReference::allOf(const Identity& identity) {
  std::vector<Ptr> found;
  Table& table = Table::shared();
  const std::lock_guard guard(table.lock);
  const auto [first, end] = table.byInode.equal_range(identity.inode);
  for (auto entry = first; entry != end; ++entry) {
    const Identity& other = entry->second->fIdentity;
    if (other.volume != identity.volume || other.identifier != identity.identifier) continue;
    if (Ptr alive = entry->second->weak_from_this().lock()) found.push_back(std::move(alive));
  }
  return found;
}

// Searches and adds under one lock, so two threads cannot make two references for the same name.
ItemReference::Ptr ItemReference::findOrAdd(const Identity& identity, const Ptr& folder,
                                            const std::string& name) {
  Table& table = Table::shared();
  const std::lock_guard guard(table.lock);
  const auto [first, end] = table.byInode.equal_range(identity.inode);
  for (auto entry = first; entry != end; ++entry) {
    ItemReference& other = *entry->second;
    // Folder and name are compared before is(), because that may write the identifier into a
    // reference, which is right only for one at this very place.
    if (other.fFolder != folder || other.fName != name || !other.is(identity)) continue;
    if (Ptr alive = other.weak_from_this().lock()) return alive;
  }
  Ptr made(new ItemReference(identity, folder, name));
  table.byInode.emplace(identity.inode, made.get());
  return made;
}

// Under the table's lock, for an item that stands at this reference's place.
bool ItemReference::is(const Identity& identity) {
  if (identity.volume != fIdentity.volume || identity.inode != fIdentity.inode) return false;
  // The first look settles who the item is. From 0 it takes, say, 77; a later item with the same
  // inode but 78 is then refused.
  if (fIdentity.identifier == 0) fIdentity.identifier = identity.identifier;
  return identity.identifier == fIdentity.identifier;
}

// Comparing the folder's pointer is enough, as equal folders share one reference.
bool ItemReference::isNamed(const Ptr& folder, const std::string& name) const {
  const std::lock_guard guard(Table::shared().lock);
  return fFolder == folder && fName == name;
}

void ItemReference::moveTo(Ptr folder, std::string name) {
  const std::lock_guard guard(Table::shared().lock);
  // What is known of the folders around may be out of date, and nothing may come to lie in itself.
  for (const ItemReference* around = folder.get(); around; around = around->fFolder.get()) {
    if (around == this) return;
  }
  // Swapping puts the old folder into the parameter, which is destroyed after the guard. Assigning
  // instead could let go of its last holder under the lock.
  fFolder.swap(folder);
  fName.swap(name);
}

// -- Finding the item

std::string ItemReference::lastKnownPath() const {
  const std::shared_ptr<const MountTable> mounts = MountTable::current();
  std::string path;
  const std::lock_guard guard(Table::shared().lock);
  const ItemReference* item = this;
  // Walks up to the root and puts each name in front: "a" in "b" gives "/a", then "/b/a".
  // Afterwards `item` is the root, whose volume says where it is mounted now.
  for (; item->fFolder; item = item->fFolder.get()) path.insert(0, "/" + item->fName);
  const Mount* const volume = mounts->volume(item->fIdentity.volume);
  if (!volume) return {};
  // "/" with "/b/a" gives "/b/a", "/" alone stays "/", and "/mnt" with "/b" gives "/mnt/b".
  return volume->path == "/" && !path.empty() ? path : volume->path + path;
}

// Not const, because a reference that was never looked at learns its identifier here.
bool ItemReference::isAt(const Files::Place& place) {
  FileStatus status;
  if (Files::Status(place, status) != kNoError) return false;
  const Identity identity = identityOf(status);
  const std::lock_guard guard(Table::shared().lock);
  return is(identity);
}

std::string ItemReference::path() {
  std::unique_lock guard(Table::shared().lock);
  // Copied under the lock, since another thread may move this reference meanwhile.
  const Ptr folder = fFolder;
  guard.unlock();

  // The root of a volume is where the volume is. Its server may be gone, so it is not asked.
  const std::string known = lastKnownPath();
  if (!folder || isAt(known)) return known;
  // The folder looks for itself in the same way, up to the root. If it was renamed from "b" to
  // "c", it now knows, and the next lastKnownPath gives "/c/a" without a search for this item.
  const std::string folderPath = folder->path();
  if (folderPath.empty()) return {};
  if (!isAt(lastKnownPath())) findIn(folder, folderPath);
  const std::string found = lastKnownPath();  // also by another thread
  return isAt(found) ? found : "";
}

void ItemReference::findIn(const Ptr& folder, const std::string& folderPath) {
  std::unique_lock guard(Table::shared().lock);
  const Identity identity = fIdentity;
  guard.unlock();
  if (identity.identifier == 0) return;  // a later item may have got the inode

  OpenFile file;
  std::vector<FolderEntry> entries;
  if (Files::OpenFolder(folderPath, Files::Links::RefuseLast, file) != kNoError ||
      Files::ReadFolder(file.descriptor(), entries) != kNoError)
    return;
  const std::vector<Ptr> links = allOf(identity);
  for (const FolderEntry& entry : entries) {
    const auto hasName = [&](const Ptr& link) { return link->isNamed(folder, entry.name); };
    // The cheap tests come first, since isAt costs a disk call for each entry. Names that other
    // references hold are hard links and must stay theirs. The check goes through the open
    // descriptor, so it concerns the folder that was listed.
    if (entry.inode != identity.inode || std::ranges::any_of(links, hasName) ||
        !isAt({file.descriptor(), entry.name}))
      continue;
    moveTo(folder, entry.name);
    return;
  }
}
