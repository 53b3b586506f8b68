/*
 * Finds the information, identifiers and texts that belong to a bundle. A QkBundle is a folder,
 * which may be null, together with a dictionary. It is built from a folder on the disk, from the
 * identifier set for the main program, or from the place where this library was loaded. Property
 * lists are read anew on each call, while the main identifier is shared between threads under a
 * lock.
 */
#include "platform/system/Bundle.h"

#include <dlfcn.h>

#include <algorithm>
#include <array>
#include <cstdlib>
#include <mutex>
#include <string>

#include "platform/files/FileStatus.h"
#include "platform/files/Files.h"
#include "platform/formats/PropertyList.h"
#include "platform/system/EmbeddedInfo.h"

namespace {

const QkStringRef kIdentifierKey = "QkBundleIdentifier"_qk;

// Where a bundle's information stands, from its own folder.
constexpr std::string_view kPlaces[] = {"/Contents/", "/Resources/", "/"};

// The name is appended as it is, so it must begin with a slash.
TRef<ZvURL*> FileIn(QkStringRef folder, std::string_view name) {
  const std::string path = folder->description().append(name);
  return ZvURL::fileURL(ZvString::withFileName(path).get(), false);
}

// Null and URLs that name no file give false, so callers may pass them unchecked.
bool IsFolder(QkURLRef url) {
  FileStatus status;
  return url && url->isFileURL() && Files::TargetStatus(*url->path(), status) == kNoError &&
         status.kind == ItemKind::Folder;
}

// Null when there is none.
TRef<QkDictionaryRef> ReadInformation(QkStringRef folder) {
  // The first place with a readable dictionary wins, so "/Contents/" goes before "/Resources/" and
  // the folder itself comes last.
  for (const std::string_view place : kPlaces) {
    const TRef<ZvURL*> file = FileIn(folder, std::string(place) + "Info.plist");
    if (TRef<QkDictionaryRef> information = QkPropertyListReadDictionary(file.get()))
      return information;
  }
  return nullptr;
}

TRef<QkDictionaryRef> InformationOf(QkStringRef identifier) {
  return ZvDictionary::with({{kIdentifierKey, identifier ? identifier->copy() : nullptr}});
}

// A property list may hold any type under a key, so the type is checked before the cast. Anything
// but a string counts as missing.
QkStringRef StringIn(QkDictionaryRef dictionary, QkStringRef key) {
  const ZvObject* const value = dictionary->objectForKey(key);
  return value && value->typeID() == kQkTypeString ? static_cast<QkStringRef>(value) : nullptr;
}

// The language of "de_DE.UTF-8", empty when the user has named none.
std::string UserLanguage() {
  for (const char* variable : {"LC_ALL", "LC_MESSAGES", "LANG"}) {
    const char* const value = std::getenv(variable);
    // An empty variable counts as unset, and the next one is tried.
    if (!value || !*value) continue;
    const std::string_view locale(value);
    const std::string_view language = locale.substr(0, locale.find_first_of("_.@"));
    // It becomes the name of a file.
    const bool valid =
        std::all_of(language.begin(), language.end(), [](char c) { return c >= 'a' && c <= 'z'; });
    // The first variable that is set decides, even when it names no usable language: LC_ALL=C with
    // LANG=de_DE gives an empty text, not "de".
    return valid ? std::string(language) : "";
  }
  return "";
}

// The first byte becomes the highest, whatever the machine's byte order: "APPL" gives 0x4150504C.
uint32_t CodeFrom(const uint8_t* text) {
  uint32_t code = 0;
  for (int i = 0; i < 4; ++i) code = code << 8 | text[i];
  return code;
}

struct MainBundle {
  std::mutex lock;
  TRef<QkStringRef> identifier;  // guarded by lock
};

MainBundle& GetMainBundle() {
  // Never destroyed: other threads may ask while the process ends.
  static auto& bundle = *new MainBundle;
  return bundle;
}

// Found while the library is loaded: the host may have named it by a relative path, which leads
// elsewhere once the host changes its working folder. Null when the loader does not know it.
const char* gLibraryPath = nullptr;

[[gnu::constructor]] void FindLibrary() {
  Dl_info library;
  // The address of a function in this library makes the loader name the library and not the host.
  // The text from realpath is kept for the life of the process, so it is not freed.
  if (dladdr(reinterpret_cast<const void*>(&GetMainBundle), &library) != 0)
    gLibraryPath = realpath(library.dli_fname, nullptr);
}

}  // namespace

void QkBundle::setMainIdentifier(const char* identifier) {
  TRef<QkStringRef> string = identifier ? ZvString::withUTF8(identifier) : nullptr;
  MainBundle& bundle = GetMainBundle();
  std::lock_guard guard(bundle.lock);
  // The old identifier moves into the local string, which was declared before the guard and so is
  // released after the lock. Null removes the identifier.
  std::swap(bundle.identifier, string);
}

TRef<QkBundle*> QkBundle::main() {
  MainBundle& bundle = GetMainBundle();
  std::lock_guard guard(bundle.lock);
  // Each call makes a new object with the identifier of that moment. It has no folder, so
  // localizedString gives back the key.
  return TAutoRef<QkBundle*>(new QkBundle(nullptr, InformationOf(bundle.identifier.get())));
}

TRef<ZvString*> QkBundle::pathOfLibrary() {
  return gLibraryPath ? ZvString::withFileName(gLibraryPath) : nullptr;
}

QkBundle* QkBundle::own() {
  static QkBundle* const bundle = [] {
    TRef<QkStringRef> folder;
    if (const TRef<ZvString*> path = pathOfLibrary()) {
      const std::string_view file = path->utf8();
      // A library at "/opt/lib/x.so" gives "/opt/lib/tamsket". If the library's path is unknown
      // the folder stays null.
      folder = ZvString::withFileName(std::string(file.substr(0, file.rfind('/'))) + "/tamsket");
    }
    return new QkBundle(folder.get(), InformationOf("com.corvell.tamsket"_qk));
  }();
  return bundle;
}

TRef<QkBundle*> QkBundle::withURL(QkURLRef folder) {
  if (!IsFolder(folder)) return nullptr;
  TRef<QkDictionaryRef> information = ReadInformation(folder->path().get());
  // A folder without information is still a bundle, only one without an identifier.
  if (!information) information = InformationOf(nullptr);
  return TAutoRef<QkBundle*>(new QkBundle(folder->path().get(), std::move(information)));
}

QkStringRef QkBundle::identifier() const {
  return StringIn(fInformation.get(), kIdentifierKey);
}

TRef<QkStringRef> QkBundle::localizedString(QkStringRef key) const {
  // Each key falls back by itself: a text missing from the user's language is taken from English,
  // and one missing there too gives the key.
  for (const std::string& language : {UserLanguage(), std::string("en")}) {
    if (!fFolder || language.empty()) continue;
    const TRef<QkDictionaryRef> texts =
        QkPropertyListReadDictionary(FileIn(fFolder.get(), "/" + language + ".plist").get());
    if (const QkStringRef text = texts ? StringIn(texts.get(), key) : nullptr) return text;
  }
  return key;
}

QkTypeID QkBundle::typeID() const {
  return kTypeID;
}

std::string QkBundle::description() const {
  return identifier() ? identifier()->description() : "<bundle>";
}

TRef<QkDictionaryRef> QkBundleCopyInfoDictionaryForURL(QkURLRef url) {
  if (!url || !url->isFileURL()) return nullptr;
  // A URL that is not a folder may be a program that carries its information inside the file.
  return IsFolder(url) ? ReadInformation(url->path().get()) : ReadEmbeddedInfo(url);
}

bool QkBundleGetPackageInfoInDirectory(QkURLRef folder, uint32_t& type, uint32_t& creator) {
  if (!IsFolder(folder)) return false;
  for (const std::string_view place : kPlaces) {
    const TRef<ZvURL*> file = FileIn(folder->path().get(), std::string(place) + "PkgInfo");
    const TRef<QkReadStream*> stream = QkReadStream::withURL(file.get());
    std::array<uint8_t, 8> codes;
    // A file with fewer than eight bytes is passed over for the next place. The results are
    // written only after a full read, so they stay untouched on failure.
    if (!stream || !stream->open() || stream->read(codes) != codes.size()) continue;
    type = CodeFrom(&codes[0]);
    creator = CodeFrom(&codes[4]);
    return true;
  }
  return false;
}
