#include "platform/system/UserFolders.h"

#include <array>
#include <cstdlib>
#include <optional>
#include <string>

#include "platform/items/Stream.h"
#include "platform/system/BaseFolders.h"
#include "platform/system/HomeDirectory.h"

namespace {

// What the desktop's list calls a folder, and its name when the list says nothing of it.
struct FolderName {
  std::string_view key;
  std::string_view usual;
};
constexpr std::array<FolderName, static_cast<size_t>(kLastUserFolder) + 1> kNames = {{
    {"", ""},
    {"XDG_DESKTOP_DIR", "Desktop"},
    {"XDG_DOCUMENTS_DIR", "Documents"},
    {"XDG_DOWNLOAD_DIR", "Downloads"},
    {"XDG_VIDEOS_DIR", "Videos"},
    {"XDG_MUSIC_DIR", "Music"},
    {"XDG_PICTURES_DIR", "Pictures"},
    {"XDG_PUBLICSHARE_DIR", "Public"},
    {"XDG_TEMPLATES_DIR", "Templates"},
    {"", "Library"},
}};

std::string ReadList() {
  const std::string path = UserConfigurationFolder() + "/user-dirs.dirs";
  const TRef<ZvURL*> url = ZvURL::fileURL(ZvString::withFileName(path).get(), false);
  const TRef<QkReadStreamRef> stream = QkReadStream::withURL(url.get());
  if (!stream || !stream->open()) return {};
  const std::optional<std::vector<uint8_t>> bytes = stream->readToEnd();
  return bytes ? std::string(bytes->begin(), bytes->end()) : std::string();
}

// The text between the quotation marks of `KEY="text"`, where a backslash takes the next character
// as it is. Nothing when the line is about something else.
std::optional<std::string> ValueIn(std::string_view line, std::string_view key) {
  line.remove_prefix(std::min(line.find_first_not_of(" \t"), line.size()));
  if (!line.starts_with(key)) return std::nullopt;
  line.remove_prefix(key.size());
  if (!line.starts_with("=\"")) return std::nullopt;
  std::string value;
  for (size_t i = 2; i < line.size() && line[i] != '"'; ++i) {
    if (line[i] == '\\' && i + 1 < line.size()) ++i;
    value.push_back(line[i]);
  }
  return value;
}

std::optional<std::string> ListedPath(std::string_view list, std::string_view key,
                                      const std::string& home) {
  std::optional<std::string> path;
  while (!list.empty()) {
    const size_t end = std::min(list.find('\n'), list.size());
    std::optional<std::string> value = ValueIn(list.substr(0, end), key);
    list.remove_prefix(std::min(end + 1, list.size()));
    constexpr std::string_view kHome = "$HOME";
    if (value && (*value + "/").starts_with("$HOME/")) value->replace(0, kHome.size(), home);
    if (value && value->starts_with('/')) path = std::move(value);  // the last line holds
  }
  return path;
}

}  // namespace

UserFolders::UserFolders() : fHome(ZvHomeDirectory()->utf8()) {
  while (fHome.ends_with('/')) fHome.pop_back();
  fList = ReadList();
}

TRef<ZvString*> UserFolders::path(UserFolder folder) const {
  if (folder == UserFolder::Home) return ZvString::withFileName(fHome.empty() ? "/" : fHome);

  const FolderName& name = kNames[static_cast<size_t>(folder)];
  std::optional<std::string> path;
  if (!name.key.empty()) path = ListedPath(fList, name.key, fHome);
  if (!path) path = fHome + "/" + std::string(name.usual);
  while (path->ends_with('/')) path->pop_back();
  // The list names the home folder in place of those that the user does without.
  return *path == fHome ? nullptr : ZvString::withFileName(*path);
}
