#include "platform/lists/RecentFiles.h"

#include <algorithm>
#include <mutex>

#include "platform/files/FileStatus.h"
#include "platform/files/WholeFile.h"
#include "platform/system/BaseFolders.h"

namespace {

constexpr size_t kLargestFile = 64 << 20;

struct LastReading {
  std::mutex lock;
  FileStatus status;       // guarded by lock
  RecentFiles::Ptr files;  // guarded by lock
};

bool IsUnchanged(const FileStatus& a, const FileStatus& b) {
  return a.IsSameItem(b) && a.size == b.size && a.changed == b.changed;
}

}  // namespace

std::string RecentFiles::path() {
  return UserDataFolder() + "/recently-used.xbel";
}

RecentFiles::Ptr RecentFiles::current(const std::string& path) {
  static const auto& none = *new Ptr(std::make_shared<RecentFiles>());
  static auto& last = *new LastReading;

  // Taken before the file is read: a change in between is seen at the next call.
  FileStatus status;
  if (const ErrorNumber error = Files::TargetStatus(path, status))
    return error == kENOENT ? none : nullptr;
  {
    std::lock_guard guard(last.lock);
    if (IsUnchanged(status, last.status)) return last.files;
  }
  std::string text;
  if (Files::ReadWholeFile(path, kLargestFile, text) != kNoError) return nullptr;
  const Ptr files = text.empty() ? none : parse(text);
  std::lock_guard guard(last.lock);
  last.status = status;
  return last.files = files;
}

RecentFiles::Ptr RecentFiles::parse(std::string_view) {
  // LATER(XML reader): read the bookmarks.
  return nullptr;
}

std::optional<QkAbsoluteTime> RecentFiles::lastUsedDate(std::string_view path) const {
  const auto found = fLastUsedDates.find(std::string(path));
  if (found == fLastUsedDates.end()) return std::nullopt;
  return found->second;
}

std::vector<TRef<ZvURL*>> RecentFiles::documentsOf(std::string_view program) const {
  std::vector<TRef<ZvURL*>> documents;
  for (const Use& use : fUses) {
    if (use.program == program) documents.push_back(use.document);
  }
  return documents;
}

std::optional<QkAbsoluteTime> LastUsedDateOfPath(std::string_view path) {
  const RecentFiles::Ptr files = RecentFiles::current();
  return files ? files->lastUsedDate(path) : std::nullopt;
}
