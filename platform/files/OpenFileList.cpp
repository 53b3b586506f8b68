#include "platform/files/OpenFileList.h"

#include <sys/stat.h>

#include "platform/files/FileStatus.h"
#include "platform/files/FolderChanges.h"
#include "platform/files/FolderReader.h"
#include "platform/files/Processes.h"

namespace {

constexpr std::chrono::milliseconds kLifetime(100);

}  // namespace

bool OpenFileList::has(const std::string& path) {
  if (!fValidUntil || SteadyNow() >= *fValidUntil) read();
  return fPaths.contains(path);
}

// Reads only names, so that no other volume is touched: one whose server is gone would hang.
void OpenFileList::read() {
  using namespace Files;
  fPaths.clear();
  for (const std::string& process : ProcessFolders()) {
    OpenFile folder;
    std::vector<FolderEntry> files;
    if (OpenFolder(process + "/fd", Links::Follow, folder) != kNoError ||
        ReadFolder(folder.descriptor(), files) != kNoError)
      continue;
    for (const FolderEntry& file : files) {
      const Place place(folder.descriptor(), file.name);
      std::string path;
      FileStatus status;
      // A file that is only watched is not open. Its link gives no rights.
      if (Status(place, status) == kNoError && (status.permissions & S_IRWXU) &&
          ReadLink(place, path) == kNoError)
        fPaths.insert(std::move(path));
    }
  }
  fValidUntil = SteadyAfter(kLifetime);
}
