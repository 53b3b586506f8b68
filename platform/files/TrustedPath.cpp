#include "platform/files/TrustedPath.h"

#include <fcntl.h>
#include <limits.h>
#include <unistd.h>

#include <deque>
#include <ranges>

#include "platform/files/FileCalls.h"
#include "platform/files/FileStatus.h"
#include "platform/files/Files.h"
#include "platform/system/HomeDirectory.h"
#include "platform/volumes/Mounts.h"

namespace Files {
namespace {

constexpr int kMostLinks = 40;  // as the kernel has it

// Whoever has made a disk, or answers for a volume, names any owners there. Such volumes are
// mounted "nosuid". The user's home may be as well, and what lies in memory, which only this
// machine fills.
bool HasRealOwner(const FileStatus& item) {
  const MountTable::Ptr table = MountTable::current();
  const Mount* const mount = table->mountOf(item);
  if (!mount) return false;
  if (!mount->hasOption("nosuid") || mount->type == "tmpfs") return true;
  FileStatus home;
  return TargetStatus(*ZvHomeDirectory(), home) == kNoError && home.mount == item.mount;
}

// Also "..", which only the target of a symlink may hold.
std::deque<std::string> NamesIn(std::string_view path) {
  std::deque<std::string> names;
  for (const auto part : std::views::split(path, '/')) {
    std::string name(part.begin(), part.end());
    if (!name.empty() && name != ".") names.push_back(std::move(name));
  }
  return names;
}

// Goes along a path from folder to folder. It holds each, so that no later swap changes where it
// is.
class Walk {
 public:
  Walk(const std::string& path, uid_t user) : fRest(NamesIn(path)), fUser(user) {}

  ErrorNumber Run(LastLink last, std::string& trusted) {
    ErrorNumber error = GoToRoot();
    while (!error && !fRest.empty()) {
      const std::string name = std::move(fRest.front());
      fRest.pop_front();
      if (fRest.empty() && last == LastLink::Keep) {
        fPath += "/" + name;
        break;
      }
      error = name == ".." ? GoUp() : Enter(name);
    }
    if (!error) trusted = fPath.empty() ? "/" : fPath;
    return error;
  }

 private:
  ErrorNumber GoToRoot() {
    fPath.clear();
    return HoldFolder("/", Links::RefuseLast, fFolder);
  }
  ErrorNumber GoUp() {
    fPath.erase(fPath.empty() ? 0 : fPath.rfind('/'));
    OpenFile around;
    const ErrorNumber error = HoldFolderAround(fFolder.descriptor(), around);
    if (!error) fFolder = std::move(around);
    return error;
  }
  ErrorNumber Enter(const std::string& name) {
    OpenFile item;
    FileStatus status;
    if (const ErrorNumber error =
            Open({fFolder.descriptor(), name}, {.access = Access::Watch}, item))
      return error;
    if (const ErrorNumber error = Status(item.descriptor(), status)) return error;
    if (status.kind == ItemKind::Link) return Follow(item, status);
    fPath += "/" + name;
    fFolder = std::move(item);
    return kNoError;
  }
  ErrorNumber Follow(const OpenFile& link, const FileStatus& status) {
    // Whoever owns the folder may have moved the symlink there.
    FileStatus around;
    if (const ErrorNumber error = Status(fFolder.descriptor(), around)) return error;
    if (!IsTrusted(status.owner) || !IsTrusted(around.owner) || !HasRealOwner(status))
      return kEACCES;
    if (++fLinks > kMostLinks) return kELOOP;
    // The link that was looked at, whatever has its name by now.
    char target[PATH_MAX];
    const ssize_t length =
        Repeated([&] { return readlinkat(link.descriptor(), "", target, sizeof target); });
    if (length < 0) return LastErrorNumber();
    const std::string_view text(target, static_cast<size_t>(length));
    const std::deque<std::string> names = NamesIn(text);
    fRest.insert(fRest.begin(), names.begin(), names.end());
    return text.starts_with('/') ? GoToRoot() : kNoError;
  }

  bool IsTrusted(uid_t owner) const { return owner == 0 || owner == fUser; }

  std::deque<std::string> fRest;
  const uid_t fUser;
  OpenFile fFolder;
  std::string fPath;  // of fFolder, empty for "/"
  int fLinks = 0;
};

}  // namespace

ErrorNumber TrustedPath(const std::string& path, uid_t user, LastLink last, std::string& trusted) {
  return Walk(path, user).Run(last, trusted);
}

}  // namespace Files
