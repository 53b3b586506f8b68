#include "platform/system/Preferences.h"

#include <memory>
#include <mutex>
#include <unordered_map>

#include "platform/files/FileStatus.h"
#include "platform/files/Files.h"
#include "platform/formats/PropertyList.h"
#include "platform/system/BaseFolders.h"

namespace {

// Tells one state of a file from the next. All zero when there is no file.
struct FileStamp {
  uint64_t inode = 0;
  uint64_t size = 0;
  FileTime modified;
  friend bool operator==(const FileStamp&, const FileStamp&) = default;

  static FileStamp Of(const QkString& path) {
    FileStatus status;
    if (Files::TargetStatus(path, status) != kNoError) return {};
    return {status.inode, status.size, status.modified};
  }
};

class Domain {
 public:
  explicit Domain(TRef<QkURLRef> file) : fFile(std::move(file)) {}

  // Null when there is no file, or none that can be read.
  TRef<QkDictionaryRef> Values() {
    if (!fFile) return nullptr;
    // Taken before the file is read: a change in between is seen at the next call.
    const FileStamp stamp = FileStamp::Of(*fFile->path());
    {
      std::lock_guard guard(fLock);
      if (stamp == fStamp) return fValues;
    }
    TRef<QkDictionaryRef> values;
    if (stamp != FileStamp()) values = QkPropertyListReadDictionary(fFile.get());
    std::lock_guard guard(fLock);
    fStamp = stamp;
    fValues = values;
    return values;
  }

 private:
  const TRef<QkURLRef> fFile;  // null when the folder is none
  std::mutex fLock;
  FileStamp fStamp;               // guarded by fLock
  TRef<QkDictionaryRef> fValues;  // guarded by fLock
};

struct Domains {
  std::mutex lock;
  std::string folder = UserConfigurationFolder();  // guarded by lock
  std::unordered_map<TRef<ZvObject*>, std::shared_ptr<Domain>, ObjectHash, ObjectEqual>
      domains;  // guarded by lock
};

Domains& AllDomains() {
  // Never destroyed: other threads may read while the process ends.
  static auto& domains = *new Domains;
  return domains;
}

std::shared_ptr<Domain> FindDomain(QkStringRef name) {
  Domains& all = AllDomains();
  std::lock_guard guard(all.lock);
  const auto known = all.domains.find(name);
  if (known != all.domains.end()) return known->second;
  const std::string path = all.folder + "/" + name->description() + ".plist";
  const auto domain =
      std::make_shared<Domain>(ZvURL::fileURL(ZvString::withFileName(path).get(), false));
  all.domains.emplace(name->copy(), domain);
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
