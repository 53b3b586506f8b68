#include "platform/lists/SambaShares.h"

#include <unistd.h>

#include <algorithm>

#include "platform/files/FolderReader.h"
#include "platform/files/WholeFile.h"
#include "platform/formats/PlainText.h"

namespace {

constexpr size_t kLargestFile = 10 << 10;  // Samba ignores larger ones too

// Null when the text has no line "key=value".
TRef<ZvString*> ValueIn(std::string_view text, const std::string& key) {
  while (!text.empty()) {
    const std::string_view line = TakeField(text, '\n');
    if (line.starts_with(key + "=")) return ZvString::withFileName(line.substr(key.size() + 1));
  }
  return nullptr;
}

std::optional<ListEntry> ReadShare(int folder, const std::string& name) {
  FileStatus status;
  std::string text;
  // The names of Samba's drafts begin with a colon, which no share's name may hold.
  if (name.starts_with(':') || Files::Status({folder, name}, status) != kNoError ||
      status.kind != ItemKind::File || status.owner != geteuid() ||
      Files::ReadWholeFile({folder, name}, kLargestFile, text) != kNoError)
    return std::nullopt;
  const TRef<ZvString*> path = ValueIn(text, "path");
  const TRef<ZvURL*> url = path ? ZvURL::fileURL(path.get(), /*isDirectory=*/true) : nullptr;
  if (!url) return std::nullopt;

  // A share that is given another folder is another entry: whoever lists it keeps its old target.
  ListEntry entry = ListEntry::derived(name + ":" + std::string(path->utf8()), url.get());
  entry.name = ValueIn(text, "sharename");  // the file's name is in lower case
  if (!entry.name) entry.name = ZvString::withFileName(name);
  return entry;
}

}  // namespace

ErrorNumber SambaShares::read(ListContents& contents) {
  OpenFile folder;
  if (const ErrorNumber error = Files::OpenFolder(fFolder, Files::Links::Follow, folder)) {
    // There is no Samba, or it lets this user publish nothing.
    return error == kENOENT || error == kEACCES ? kNoError : error;
  }
  std::vector<FolderEntry> files;
  if (const ErrorNumber error = Files::ReadFolder(folder.descriptor(), files)) return error;
  std::ranges::sort(files, {}, &FolderEntry::name);
  for (const FolderEntry& file : files) {
    std::optional<ListEntry> share = ReadShare(folder.descriptor(), file.name);
    if (share && !contents.has(share->id)) contents.entries.push_back(std::move(*share));
  }
  return kNoError;
}

ListSource::Watch SambaShares::watch(DispatchQueue* queue, Block changed) {
  return watchFolder(fFolder, queue, std::move(changed));
}
