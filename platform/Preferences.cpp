#include "platform/Preferences.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <cstdlib>
#include <memory>
#include <mutex>
#include <unordered_map>
#include <vector>

#include "platform/Collections.h"
#include "platform/PropertyList.h"

namespace {

// Tells one state of a file from the next. All zero when there is no file.
struct FileStamp {
  ino_t file = 0;
  off_t size = 0;
  time_t seconds = 0;
  long nanoseconds = 0;
  friend bool operator==(const FileStamp&, const FileStamp&) = default;

  static FileStamp Of(const std::string& path) {
    struct stat info;
    if (stat(path.c_str(), &info) != 0 || !S_ISREG(info.st_mode)) return {};
    return {info.st_ino, info.st_size, info.st_mtim.tv_sec, info.st_mtim.tv_nsec};
  }
};

std::vector<uint8_t> ReadFile(const std::string& path) {
  std::vector<uint8_t> bytes;
  const int file = open(path.c_str(), O_RDONLY | O_CLOEXEC);
  if (file < 0) return bytes;
  uint8_t buffer[4096];
  for (ssize_t count; (count = read(file, buffer, sizeof buffer)) > 0;) {
    bytes.insert(bytes.end(), buffer, buffer + count);
  }
  close(file);
  return bytes;
}

class Domain {
 public:
  explicit Domain(std::string path) : fPath(std::move(path)) {}

  // Null when there is no file, or none that can be read.
  TRef<QkDictionaryRef> Values() {
    // Taken before the file is read: a change in between is seen at the next call.
    const FileStamp stamp = FileStamp::Of(fPath);
    {
      std::lock_guard guard(fLock);
      if (stamp == fStamp) return fValues;
    }
    TRef<QkDictionaryRef> values;
    if (stamp != FileStamp()) {
      const TRef<ZvObject*> list = QkPropertyListRead(ReadFile(fPath));
      if (list && list->typeID() == QkTypeID::Dictionary)
        values = static_cast<QkDictionaryRef>(list.get());
    }
    std::lock_guard guard(fLock);
    fStamp = stamp;
    fValues = values;
    return values;
  }

 private:
  const std::string fPath;
  std::mutex fLock;
  FileStamp fStamp;               // guarded by fLock
  TRef<QkDictionaryRef> fValues;  // guarded by fLock
};

std::string UserFolder() {
  const char* const folder = std::getenv("XDG_CONFIG_HOME");
  if (folder && folder[0] == '/') return folder;
  const char* const home = std::getenv("HOME");
  return std::string(home ? home : "") + "/.config";
}

struct Domains {
  std::mutex lock;
  std::string folder = UserFolder();                                 // guarded by lock
  std::unordered_map<std::string, std::shared_ptr<Domain>> domains;  // guarded by lock
};

Domains& AllDomains() {
  // Never destroyed: other threads may read while the process ends.
  static auto& domains = *new Domains;
  return domains;
}

std::shared_ptr<Domain> FindDomain(QkStringRef name) {
  Domains& all = AllDomains();
  const std::string key(name->utf8());
  std::lock_guard guard(all.lock);
  std::shared_ptr<Domain>& domain = all.domains[key];
  if (!domain) domain = std::make_shared<Domain>(all.folder + "/" + key + ".plist");
  return domain;
}

}  // namespace

TRef<ZvObject*> QkPreferencesCopyValue(QkStringRef key, QkStringRef domain) {
  const TRef<QkDictionaryRef> values = FindDomain(domain)->Values();
  return values ? values->objectForKey(key) : nullptr;
}

int64_t QkPreferencesGetInteger(QkStringRef key, QkStringRef domain) {
  const TRef<ZvObject*> value = QkPreferencesCopyValue(key, domain);
  const auto* const number = dynamic_cast<QkNumberRef>(value.get());
  return number ? number->int64Value() : 0;
}

void QkPreferencesSetFolder(std::string folder) {
  Domains& all = AllDomains();
  std::lock_guard guard(all.lock);
  all.folder = std::move(folder);
  all.domains.clear();
}
