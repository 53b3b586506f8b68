/*
 * Takes the first absolute path out of $HOME and the account's entry, with "/" as the last resort,
 * and finds the volume that this folder is on.
 */
#include "platform/system/HomeDirectory.h"

#include <pwd.h>
#include <unistd.h>

#include <cstdlib>
#include <vector>

#include "platform/files/FileStatus.h"
#include "platform/files/Files.h"
#include "platform/volumes/Mounts.h"

TRef<ZvString*> ZvHomeDirectory() {
  const char* const home = std::getenv("HOME");
  if (home && home[0] == '/') return ZvString::withFileName(home);

  std::vector<char> buffer(16384);
  passwd account;
  passwd* found = nullptr;
  // getpwuid_r also returns 0 when the user has no entry; only `found` being null tells.
  if (getpwuid_r(getuid(), &account, buffer.data(), buffer.size(), &found) == 0 && found &&
      found->pw_dir && found->pw_dir[0] == '/')
    return ZvString::withFileName(found->pw_dir);
  return "/"_qk;
}

int16_t HomeVolume() {
  FileStatus home;
  if (Files::TargetStatus(*ZvHomeDirectory(), home) != kNoError) return 0;
  const Mount* const mount = MountTable::current()->mountOf(home);
  return mount ? mount->volume : int16_t{0};
}
