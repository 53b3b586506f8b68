/*
 * Keeps track of the placeholders by name and takes them off the disk while they are still empty.
 * A lookup narrows the records by name, then compares each with the item on the disk. Remove
 * deletes the item and then drops its record, whereas Forget drops the record alone.
 */
#include "helper/Placeholders.h"

#include "copyengine/MadeItems.h"
#include "fsaccess/items/ItemRemover.h"
#include "tamsket/Status.h"

namespace {

int32_t RemoveWhileEmpty(const TQkURLInfo& placeholder) {
  ReachedItem item;
  if (const int32_t status = placeholder.Reach(item)) return status;
  // A folder's size does not tell whether it holds anything, so it counts for files only.
  if (item.status.kind == ItemKind::File && item.status.size > 0) return kStatusBusy;
  const MadeItems nothingInside;
  return ItemRemover(&nothingInside).RemoveTree(item.place(), {.clearLocks = true});
}

}  // namespace

Placeholders::~Placeholders() {
  // The statuses are dropped: a file that holds data by now simply stays.
  for (const auto& [name, placeholder] : fItems) RemoveWhileEmpty(*placeholder);
}

void Placeholders::Add(const Ptr& placeholder) {
  fItems.emplace(placeholder->Name().Str(), placeholder);
}

Placeholders::Ptr Placeholders::Find(const std::string& name, const FileStatus& item) const {
  // Placeholders in different folders may share a name, so the name alone does not settle it.
  const auto [first, last] = fItems.equal_range(name);
  for (auto each = first; each != last; ++each) {
    ReachedItem reached;
    if (each->second->Reach(reached) == kStatusOK && reached.status.IsSameItem(item))
      return each->second;
  }
  return nullptr;
}

Placeholders::Ptr Placeholders::FindAt(const std::string& path) const {
  FileStatus item;
  if (fItems.empty() || Files::Status(path, item) != kNoError) return nullptr;
  return Find(path.substr(path.rfind('/') + 1), item);
}

int32_t Placeholders::Remove(const Ptr& placeholder) {
  const int32_t status = RemoveWhileEmpty(*placeholder);
  // After a failure the record stays, so that the destructor tries once more.
  if (status == kStatusOK) Forget(placeholder);
  return status;
}

void Placeholders::Forget(const Ptr& placeholder) {
  // Compares the pointers, not the names, so a namesake elsewhere stays known. A whole item that
  // is empty must be forgotten too, or the destructor would remove it.
  std::erase_if(fItems, [&](const auto& item) { return item.second == placeholder; });
}
