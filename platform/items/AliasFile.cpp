/*
 * Reads bookmark data from alias files and writes them there. Both ways open the file with
 * OpenAlias and judge its content with ReadAlias; writing goes on only if the file is empty or an
 * alias already. The mark comes last, once the data are written and the file is closed.
 */
#include "platform/items/AliasFile.h"

#include "platform/files/FileData.h"
#include "platform/files/Files.h"
#include "platform/files/ItemAttributes.h"
#include "platform/files/WholeFile.h"
#include "platform/items/ResourceValues.h"
#include "platform/items/URLFacts.h"

namespace {

// The longest paths take a third of it.
constexpr uint64_t kMaxSize = 64 * 1024;

ErrorNumber OpenAlias(QkURLRef url, Files::Access access, OpenFile& file) {
  if (!url || !url->isFileURL()) return kEINVAL;
  // A link at the end of the path is refused, so its target is never changed in its place.
  return Files::OpenRegularFile(*url->path(), access, Files::Links::RefuseLast, file);
}

// No data when the file is empty, EEXIST when it holds anything but bookmark data.
ErrorNumber ReadAlias(const OpenFile& file, TRef<ZvData*>& data) {
  std::vector<uint8_t> bytes;
  // What is larger than the limit counts as something other than an alias.
  if (const ErrorNumber error = Files::ReadWholeFile(file.descriptor(), kMaxSize, bytes))
    return error == kEFBIG ? kEEXIST : error;
  if (bytes.empty()) return kNoError;
  const TRef<ZvData*> found = ZvData::with(std::move(bytes));
  if (!QkURLCopyResourcePropertyForKeyFromBookmarkData(_kQkURLBookmarkURLStringKey, found.get()))
    return kEEXIST;
  data = found;
  return kNoError;
}

TRef<QkErrorRef> MarkAsAlias(QkURLRef file) {
  const ErrorNumber error = Files::ChangeWayfenInfo(*file->path(), [](WayfenInfo& info) {
    SetWayfenFlags(info, kWayfenIsAlias, /*mask=*/kWayfenIsAlias);
  });
  // Otherwise the URL could still answer with the information from before the change.
  QkURLClearResourcePropertyCacheForKey(file, _kQkURLWayfenInfoKey);
  return ErrorAbout(file, error);
}

}  // namespace

TRef<ZvData*> QkURLCreateBookmarkDataFromFile(QkURLRef url) {
  OpenFile file;
  TRef<ZvData*> data;
  if (OpenAlias(url, Files::Access::Read, file) == kNoError) ReadAlias(file, data);
  return data;
}

TRef<QkErrorRef> QkURLWriteBookmarkDataToFile(QkDataRef data, QkURLRef url) {
  OpenFile file;
  TRef<ZvData*> old;
  ErrorNumber error = OpenAlias(url, Files::Access::ReadWrite, file);
  // Only the check matters here, not the old data. It reads the same open file that is then
  // overwritten, so the path cannot lead to another one in between.
  if (!error) error = ReadAlias(file, old);
  if (!error) error = Files::ReplaceData(file.descriptor(), data->bytes());
  // Closed by hand, because an error at this point still has to reach the caller, and the file
  // must not be marked then.
  if (!error) error = file.close();
  return error ? ErrorAbout(url, error) : MarkAsAlias(url);
}
