/*
 * Reads one item of a copy's source into a SourceItem: its status, and either the target of a link
 * or the attributes that the copy is to carry. ReadSourceItem does this in one pass and leaves
 * only files open, for their data to be read later.
 */
#include "copyengine/SourceItem.h"

#include <algorithm>

#include "fsaccess/items/XattrNames.h"
#include "fsaccess/items/XattrRules.h"
#include "platform/files/FolderChanges.h"
#include "tamsket/Sources.h"

namespace {

using Attributes = std::vector<CarriedAttributes::Attribute>;

bool Has(const Attributes& attributes, std::string_view name) {
  return std::ranges::find(attributes, name, &CarriedAttributes::Attribute::name) !=
         attributes.end();
}

bool IsDatalessMark(std::string_view name) {
  constexpr std::string_view kMark = tamsket::kDatalessAttribute;
  // The name has to be the mark without its first five characters, the length of "user.". For a
  // mark user.ab, ab fits (7 = 2 + 5) and b does not.
  return kMark.ends_with(name) && kMark.size() == name.size() + std::string_view("user.").size();
}

// A mark of an unfinished copy means something only beside the identity of that copy's source.
void DropLoneMarker(Attributes& attributes) {
  // Both halves of the identity are needed. With one missing, the markers are dropped.
  if (Has(attributes, SourceInodeXattrName(false)) &&
      Has(attributes, SourceVolumeUUIDXattrName(false)))
    return;
  std::erase_if(attributes,
                [](const auto& attribute) { return IsResumableCopyMarker(attribute.name); });
}

ErrorNumber OpenItem(const Files::Place& place, ItemKind kind, OpenFile& item, FileStatus& status) {
  if (kind == ItemKind::File) return Files::OpenListedFile(place, item, status);
  const ErrorNumber error = Files::OpenFolder(place, Files::Links::RefuseLast, item);
  return error ? error : Files::Status(item.descriptor(), status);
}

}  // namespace

uint64_t SourceItem::forkSize() const {
  const auto fork = std::ranges::find(carried.attributes, Files::kResourceForkName,
                                      &CarriedAttributes::Attribute::name);
  return fork == carried.attributes.end() ? 0 : fork->value.size();
}

ErrorNumber ReadSourceItem(const Files::Place& place, ItemKind kind, ItemData data,
                           CopyOperationKind copy, bool intoBackup, SourceItem& item) {
  if (kind == ItemKind::Link || data == ItemData::Leave) {
    if (const ErrorNumber error = Files::Status(place, item.status)) return error;
    if (item.status.kind != kind) return kEINVAL;  // not ENOENT, which is passed over
    return kind == ItemKind::Link ? Files::ReadLink(place, item.linkTarget) : kNoError;
  }
  if (const ErrorNumber error = OpenItem(place, kind, item.file, item.status)) return error;

  const auto isWanted = [&](std::string_view name) {
    // Noted even for a name that is then not copied. Nothing here sets it back to false, so the
    // item has to come in fresh.
    item.isDataless |= IsDatalessMark(name);
    return IsXattrCopied(name, copy, intoBackup);
  };
  const ErrorNumber error =
      Files::ReadCarriedAttributes(item.file.descriptor(), isWanted, item.carried);
  // Has to wait until all attributes are read, as the identity may come after the marker.
  DropLoneMarker(item.carried.attributes);
  if (kind == ItemKind::Folder) item.file.close();
  return error;
}
