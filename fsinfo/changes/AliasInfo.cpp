// What an alias says of its target, without looking for it.
#include "foundation/Cast.h"
#include "foundation/PathName.h"
#include "foundation/StatusTranslation.h"
#include "fsinfo/FSInfo.h"
#include "fsinfo/lists/FileListItem.h"
#include "platform/files/FolderChanges.h"
#include "platform/items/AliasFile.h"

namespace {

// ".." stays in the path: behind a symlink it does not undo the name before it.
int32_t ReadTargetOfSymlink(const TString& link, TString& target) {
  std::string bytes;
  if (const ErrorNumber error = Files::ReadLink(*link.Held(), bytes))
    return TranslatePOSIXError(error, link.Str().c_str());
  const TString text = ZvString::withFileName(bytes);
  // A relative target counts from the folder of the link: for /a/b/link with the text ../c, the
  // result is /a/b/../c.
  target =
      bytes.starts_with('/') ? text : AppendPath(link.Held()->deletingLastPathComponent(), text);
  return kStatusOK;
}

// Null unless the bookmark has the value, and of that type.
template <class T>
TRef<T> BookmarkValue(QkDataRef bookmark, QkStringRef key) {
  return qk_cast<T>(QkURLCopyResourcePropertyForKeyFromBookmarkData(key, bookmark).get());
}

}  // namespace

// A symlink is answered from its text alone. Any other alias is answered from its list entry, if
// it has one, and then from its bookmark, whose values replace those of the entry. What neither
// source knows is left untouched, so callers have to give both bools and both strings a value
// beforehand.
int32_t TFSInfo::GetAliasInfoFrom(bool& isVolume, bool& isContainer, TString* originalPath,
                                  TString* targetName) const {
  if (!IsAlias()) return kStatusNotAlias;
  if (IsSymlink()) {
    TString target;
    if (const int32_t status = ReadTargetOfSymlink(Path(), target)) return status;
    isVolume = false;
    isContainer = true;  // until somebody follows the link
    if (originalPath) *originalPath = target;
    if (targetName) *targetName = target.Held()->lastPathComponent();
    return kStatusOK;
  }

  if (const std::shared_ptr<TFileListItem> entry = GetFileListItem()) {
    isContainer = entry->TargetIsDirectory();
    isVolume = entry->TargetIsVolume();
    Set(RecordFlag::kTargetIsBurnFolder, entry->IsBurnFolder());
    if (targetName) *targetName = entry->TargetName();
  }

  const TRef<QkURLRef> url = MakeURL();
  // Without a URL there is no bookmark to read, so whatever the list entry said stands, and that
  // counts as success.
  if (!url) return kStatusOK;
  // The bookmark is in the file's contents, which a placeholder does not have here. Values from
  // the list entry may already be set despite this status.
  if (Has(RecordFlag::kPlaceholder)) return kStatusNoTarget;
  const TRef<ZvData*> bookmark = QkURLCreateBookmarkDataFromFile(url.get());
  if (!bookmark) return kStatusNoTarget;

  // The answer is also kept in the record's flag, but only when the bookmark has the value;
  // otherwise the flag stays as it was.
  if (const auto value = BookmarkValue<QkBooleanRef>(bookmark.get(), kQkURLIsDirectoryKey)) {
    isContainer = value->boolValue();
    Set(RecordFlag::kTargetIsContainer, isContainer);
  }
  if (const auto value = BookmarkValue<QkBooleanRef>(bookmark.get(), kQkURLIsVolumeKey))
    isVolume = value->boolValue();
  if (originalPath) {
    if (const auto path = BookmarkValue<QkStringRef>(bookmark.get(), kQkURLBookmarkOriginalPathKey))
      *originalPath = path;
  }
  if (targetName) {
    if (const auto name = BookmarkValue<QkStringRef>(bookmark.get(), kQkURLNameKey)) {
      *targetName = name;
      // Judged by the name, so the bookmark updates this flag only for callers that ask for the
      // target's name.
      Set(RecordFlag::kTargetIsBurnFolder, IsBurnFolderName(*targetName));
    }
  }
  return kStatusOK;
}
