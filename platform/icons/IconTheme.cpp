/*
 * Searches theme folders for the PNG files of an icon's names. The user's theme comes from the
 * settings files, and its folders from the home directory and the data folders. A search first
 * lists the theme and its ancestors, then tries the names in one theme after the other, and turns
 * to the loose pictures only when no theme has any. Files are read anew each time, and names of
 * themes and icons must pass Files::IsItemName before they become part of a path.
 */
#include "platform/icons/IconTheme.h"

#include <algorithm>
#include <map>

#include "platform/files/FileStatus.h"
#include "platform/files/Files.h"
#include "platform/files/WholeFile.h"
#include "platform/formats/PlainText.h"
#include "platform/system/BaseFolders.h"
#include "platform/system/HomeDirectory.h"

namespace {

constexpr char kDefaultTheme[] = "Adwaita";
constexpr char kLastTheme[] = "hicolor";
constexpr char kLoosePictures[] = "/usr/share/pixmaps";
// 32 * 2^20 = 33554432 bytes.
constexpr size_t kLargestFile = 32 << 20;

// Empty when the file cannot be read.
std::string ReadFile(const std::string& path) {
  std::string bytes;
  Files::ReadWholeFile(path, kLargestFile, bytes);
  return bytes;
}

TRef<JzImageRef> ReadImage(const std::string& folder, std::string_view name) {
  const std::string bytes = ReadFile(folder + "/" + std::string(name) + ".png");
  // A file that cannot be read gives no bytes and therefore no picture, so callers can simply try
  // every path.
  return JzImage::withPNG(ZvData::with(std::vector<uint8_t>(bytes.begin(), bytes.end())).get());
}

std::string_view Trimmed(std::string_view text) {
  // Quotes count as blanks, so a quoted value loses them, and "\r" is there for files with Windows
  // line ends.
  constexpr char kBlanks[] = " \t\r\"";
  // In a text of blanks alone both searches give npos. The first is cut to the length of the text,
  // the second wraps to 0 when 1 is added, and the result is empty.
  text.remove_prefix(std::min(text.find_first_not_of(kBlanks), text.size()));
  return text.substr(0, text.find_last_not_of(kBlanks) + 1);
}

// The value of a line "key=value" in a group of a settings file; empty when there is none.
std::string Setting(std::string_view text, std::string_view group, std::string_view key) {
  bool isInGroup = false;
  while (!text.empty()) {
    std::string_view line = Trimmed(TakeField(text, '\n'));
    if (line.starts_with('[')) {
      // The group is given with its brackets. Each header switches it on or off, so the same key
      // in another group does not count.
      isInGroup = line == group;
    } else if (isInGroup && Trimmed(TakeField(line, '=')) == key) {
      // The condition has already taken the key and the "=" off the line, so that only the value
      // is left.
      return std::string(Trimmed(line));
    }
  }
  return {};
}

std::vector<std::string> ListOfTheme(std::string_view index, std::string_view key) {
  const std::string value = Setting(index, "[Icon Theme]", key);
  std::vector<std::string> list;
  for (std::string_view rest = value; !rest.empty();) {
    list.emplace_back(Trimmed(TakeField(rest, ',')));
  }
  return list;
}

std::string NameOfUsersTheme() {
  struct Source {
    const char* file;
    const char* group;
    const char* key;
  };
  constexpr Source kSources[] = {
      {"/gtk-4.0/settings.ini", "[Settings]", "gtk-icon-theme-name"},
      {"/gtk-3.0/settings.ini", "[Settings]", "gtk-icon-theme-name"},
      {"/kdeglobals", "[Icons]", "Theme"},
  };
  // The order is the precedence: the first file that names a theme wins.
  for (const auto& [file, group, key] : kSources) {
    std::string name = Setting(ReadFile(UserConfigurationFolder() + file), group, key);
    if (!name.empty()) return name;
  }
  return kDefaultTheme;
}

std::string_view TextOf(const TRef<ZvObject*>& name) {
  return static_cast<QkStringRef>(name.get())->utf8();
}

}  // namespace

IconTheme IconTheme::ofUser() {
  // The user's own folder comes first, so its pictures override those of the same size in the data
  // folders.
  std::vector<std::string> folders = {std::string(ZvHomeDirectory()->utf8()) + "/.icons"};
  for (const std::string& folder : DataFolders()) folders.push_back(folder + "/icons");
  return IconTheme(NameOfUsersTheme(), std::move(folders));
}

std::vector<TRef<JzImageRef>> IconTheme::images(const QkArray& names) const {
  std::vector<Theme> themes;
  // When "mine" inherits "hicolor,parent", the list becomes mine, hicolor, parent, and the
  // partition below turns it into mine, parent, hicolor.
  addWithParents(fName, themes);
  // This adds nothing when a theme has already brought it in as a parent.
  addWithParents(kLastTheme, themes);
  // Themes often name it as a parent, before others that are more exact.
  std::ranges::stable_partition(themes,
                                [](const Theme& theme) { return theme.name != kLastTheme; });

  // Themes are the outer loop, so a less exact name in a near theme beats the best name in a
  // parent.
  for (const Theme& theme : themes) {
    for (const TRef<ZvObject*>& name : names) {
      std::vector<TRef<JzImageRef>> images = imagesIn(theme, TextOf(name));
      if (!images.empty()) return images;
    }
  }
  for (const TRef<ZvObject*>& name : names) {
    if (!Files::IsItemName(TextOf(name))) continue;
    if (TRef<JzImageRef> image = ReadImage(kLoosePictures, TextOf(name))) return {image};
  }
  return {};
}

void IconTheme::addWithParents(const std::string& name, std::vector<Theme>& themes) const {
  // Themes may inherit in a circle.
  if (!Files::IsItemName(name) || std::ranges::count(themes, name, &Theme::name) > 0) return;
  for (const std::string& folder : fFolders) {
    const std::string index = ReadFile(folder + "/" + name + "/index.theme");
    // The first folder with an index describes the theme. Folders without one may still add
    // pictures in imagesIn.
    if (index.empty()) continue;
    // The theme has to be listed before its parents are followed, since that entry is what ends a
    // circle.
    themes.push_back({name, ListOfTheme(index, "Directories")});
    for (const std::string& parent : ListOfTheme(index, "Inherits")) addWithParents(parent, themes);
    return;
  }
}

std::vector<TRef<JzImageRef>> IconTheme::imagesIn(const Theme& theme, std::string_view name) const {
  if (!Files::IsItemName(name)) return {};
  // A theme may be spread over several folders, and an earlier one overrides a later one.
  std::map<uint32_t, TRef<JzImageRef>> bySize;
  for (const std::string& folder : fFolders) {
    const std::string root = folder + "/" + theme.name + "/";
    // Spares an attempt for every subfolder when this folder does not have the theme.
    if (FileStatus status; Files::TargetStatus(root, status) != kNoError) continue;
    for (const std::string& subfolder : theme.subfolders) {
      // The map keeps the picture that came first for a size, and its order puts the smallest
      // first.
      if (const TRef<JzImageRef> image = ReadImage(root + subfolder, name))
        bySize.emplace(image->pixels(), image);
    }
  }
  std::vector<TRef<JzImageRef>> images;
  for (const auto& [pixels, image] : bySize) images.push_back(image);
  return images;
}
