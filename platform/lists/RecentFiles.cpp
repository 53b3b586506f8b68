/*
 * Parses the desktop's bookmark file into an object that does not change, and shares it between
 * callers until the file does. The function current() chooses between an empty record, the kept
 * one and a new reading. The parser gathers the latest date of each file path and the uses by
 * program, sorted by date, and the two lookups answer from these without touching the disk.
 */
#include "platform/lists/RecentFiles.h"

#include <algorithm>
#include <ctime>
#include <functional>
#include <mutex>
#include <unordered_set>

#include "platform/files/FileDates.h"
#include "platform/files/FileStatus.h"
#include "platform/files/WholeFile.h"
#include "platform/formats/Xml.h"
#include "platform/system/BaseFolders.h"

namespace {

// Room for over 10,000 documents; desktops keep 1,000. The tree of a file may take 65 times its
// size.
constexpr size_t kLargestFile = 8 << 20;

// There is one slot for all paths, so callers that ask for two files in turn have them parsed each
// time.
struct LastReading {
  std::mutex lock;
  FileStatus status;       // guarded by lock
  RecentFiles::Ptr files;  // guarded by lock
};

bool IsUnchanged(const FileStatus& a, const FileStatus& b) {
  return a.IsSameItem(b) && a.size == b.size && a.changed == b.changed;
}

// As in "2024-05-17T09:30:00.25Z" or "2024-05-17T11:30:00+02:00".
std::optional<QkAbsoluteTime> ParseDate(const std::string& text) {
  tm parts = {};
  const char* rest = strptime(text.c_str(), "%Y-%m-%dT%H:%M:%S", &parts);
  if (!rest) return std::nullopt;
  double fraction = 0;
  if (*rest == '.') {
    // The unit shrinks tenfold before it is used: ".25" adds 2 * 0.1 and 5 * 0.01.
    double unit = 1;
    while (*++rest >= '0' && *rest <= '9') fraction += (*rest - '0') * (unit /= 10);
  }
  tm zone = {};
  // A text that ends after the seconds or the fraction leaves the offset at 0 and counts as UTC.
  if (*rest != '\0') rest = strptime(rest, "%z", &zone);
  if (!rest || *rest != '\0') return std::nullopt;
  // The parts are read as if they were UTC, so the offset is taken off: 11:30 at +02:00 is 41,400
  // seconds into the day, less 7,200 gives 34,200, which is 09:30.
  const time_t seconds = timegm(&parts) - zone.tm_gmtoff;
  // Older programs write the second before 1970 for "never".
  if (seconds < 0) return std::nullopt;
  return AbsoluteTimeOf({.seconds = seconds}) + fraction;
}

// Programs differ in which of the three they renew at a use.
std::optional<QkAbsoluteTime> LatestDateOf(const XmlElement& element) {
  // An empty optional is less than any date, so attributes that are missing or unreadable drop out
  // of the maximum.
  std::optional<QkAbsoluteTime> latest;
  for (const char* const name : {"added", "modified", "visited"})
    latest = std::max(latest, ParseDate(std::string(element.attribute(name))));
  return latest;
}

// The pointers lead into the parsed tree and hold only as long as the bookmark does. A bookmark
// may have several metadata elements, and the programs of all are gathered.
std::vector<const XmlElement*> ProgramsOf(const XmlElement& bookmark) {
  std::vector<const XmlElement*> programs;
  const XmlElement* const info = bookmark.child("info");
  if (!info) return programs;
  for (const XmlElement& metadata : info->children) {
    const XmlElement* const applications = metadata.child("applications");
    if (!applications) continue;
    for (const XmlElement& program : applications->children) programs.push_back(&program);
  }
  return programs;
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
    // The lock is not held while the file is read and parsed. Two threads may both do that work,
    // and the one that stores last wins.
    std::lock_guard guard(last.lock);
    if (IsUnchanged(status, last.status)) return last.files;
  }
  std::string text;
  if (Files::ReadWholeFile(path, kLargestFile, text) != kNoError) return nullptr;
  // An empty file counts as a record without documents, not as a damaged one.
  const Ptr files = text.empty() ? none : parse(text);
  std::lock_guard guard(last.lock);
  // A null result is kept too, so a damaged file is not parsed again until it changes. A failed
  // reading has returned before this and is tried again at the next call.
  last.status = status;
  return last.files = files;
}

RecentFiles::Ptr RecentFiles::parse(std::string_view text) {
  const std::optional<XmlElement> root = ParseXml(text);
  if (!root || root->name != "xbel") return nullptr;

  const auto files = std::make_shared<RecentFiles>();
  for (const XmlElement& bookmark : root->children) {
    const TRef<ZvURL*> url =
        ZvURL::withString(ZvString::withFileName(bookmark.attribute("href")).get());
    if (bookmark.name != "bookmark" || !url) continue;
    const std::optional<QkAbsoluteTime> date = LatestDateOf(bookmark);
    // Other URLs have no path to look up, but their uses are still listed by program below.
    if (date && url->isFileURL()) {
      const auto [known, isNew] = files->fLastUsedDates.emplace(url->path()->utf8(), *date);
      // When two bookmarks name one path, emplace leaves the earlier date in place, and the
      // maximum then decides.
      known->second = std::max(known->second, *date);
    }
    for (const XmlElement* const program : ProgramsOf(bookmark)) {
      // A program without a readable date takes that of the bookmark, and 0 when there is none
      // either.
      files->fUses.push_back({url, std::string(program->attribute("name")),
                              LatestDateOf(*program).value_or(date.value_or(0))});
    }
  }
  // Uses of the same date stay in the order of the file.
  std::ranges::stable_sort(files->fUses, std::greater(), &Use::date);
  return files;
}

std::optional<QkAbsoluteTime> RecentFiles::lastUsedDate(std::string_view path) const {
  const auto found = fLastUsedDates.find(std::string(path));
  if (found == fLastUsedDates.end()) return std::nullopt;
  return found->second;
}

// The uses are sorted, so the first one met for a document is its latest. Documents are told apart
// by object, which all uses of one bookmark share; two bookmarks with equal URLs may both be
// returned.
std::vector<TRef<ZvURL*>> RecentFiles::documentsOf(std::string_view program) const {
  std::vector<TRef<ZvURL*>> documents;
  std::unordered_set<const ZvURL*> seen;  // a bookmark may name one program many times
  for (const Use& use : fUses) {
    if (use.program == program && seen.insert(use.document.get()).second)
      documents.push_back(use.document);
  }
  return documents;
}

std::optional<QkAbsoluteTime> LastUsedDateOfPath(std::string_view path) {
  const RecentFiles::Ptr files = RecentFiles::current();
  return files ? files->lastUsedDate(path) : std::nullopt;
}
