#include "platform/system/ElevatedProgram.h"

#include <fcntl.h>
#include <grp.h>
#include <linux/securebits.h>
#include <pwd.h>
#include <sched.h>
#include <sys/fsuid.h>
#include <sys/mount.h>
#include <sys/prctl.h>
#include <sys/socket.h>
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <cstdlib>
#include <string>

#include "platform/files/MachineText.h"
#include "platform/files/RealPath.h"
#include "platform/system/UserActedFor.h"
#include "platform/volumes/Mounts.h"

namespace {

// Their symlinks are the system's own: /proc/self/fd leads to what is open.
constexpr const char* kSystemFolders[] = {"/proc", "/sys"};

// Null unless pkexec and the socket name the same user.
const passwd* AccountOfAskingUser(int socket) {
  const char* const user = std::getenv("PKEXEC_UID");
  ucred peer;
  socklen_t size = sizeof peer;
  if (!user || getsockopt(socket, SOL_SOCKET, SO_PEERCRED, &peer, &size) != 0 || peer.uid == 0 ||
      std::to_string(peer.uid) != user)
    return nullptr;
  return getpwuid(peer.uid);
}

// What is made belongs to the user from its first moment. Only the identity that the file system
// sees is changed: root keeps its rights, and the user gains none over the process.
bool MakeItemsFor(const passwd& account) {
  if (initgroups(account.pw_name, account.pw_gid) != 0 ||
      prctl(PR_SET_SECUREBITS, prctl(PR_GET_SECUREBITS) | SECBIT_NO_SETUID_FIXUP) != 0)
    return false;
  setfsgid(account.pw_gid);
  setfsuid(account.pw_uid);
  // Both return what was set before, also when they change nothing.
  return setfsgid(static_cast<gid_t>(-1)) == static_cast<int>(account.pw_gid) &&
         setfsuid(static_cast<uid_t>(-1)) == static_cast<int>(account.pw_uid);
}

void UseSettingsOfSystem(const passwd& account) {
  std::string home = account.pw_dir;
  Files::RealPath(home, home);
  setenv("HOME", home.c_str(), 1);
  setenv("XDG_CONFIG_HOME", "/etc/xdg", 1);
  setenv("XDG_DATA_HOME", "/usr/share", 1);
}

bool RefuseSymlinks() {
  mount_attr refuse = {};
  refuse.attr_set = MOUNT_ATTR_NOSYMFOLLOW;
  // Volumes still come and go with those of the system, but not the other way round.
  refuse.propagation = MS_SLAVE;
  mount_attr follow = {};
  follow.attr_clr = MOUNT_ATTR_NOSYMFOLLOW;
  return mount_setattr(AT_FDCWD, "/", AT_RECURSIVE, &refuse, sizeof refuse) == 0 &&
         std::ranges::all_of(kSystemFolders, [&](const char* folder) {
           return mount_setattr(AT_FDCWD, folder, 0, &follow, sizeof follow) == 0;
         });
}

}  // namespace

bool ActForAskingUser(int socket) {
  if (geteuid() != 0 || Files::ReadMachineText("/proc/sys/fs/protected_hardlinks") != "1\n")
    return false;
  // First, because the libraries that know the accounts lie behind symlinks.
  const passwd* const account = AccountOfAskingUser(socket);
  if (!account || !MakeItemsFor(*account)) return false;
  UseSettingsOfSystem(*account);
  gOtherUser = {account->pw_uid, account->pw_gid};
  umask(S_IWGRP | S_IWOTH);  // pkexec leaves that of the user
  return unshare(CLONE_NEWNS) == 0 && RefuseSymlinks();
}

bool RefuseSymlinksOnNewVolumes() {
  const MountTable::Ptr table = MountTable::current();
  const bool hasNew = std::ranges::any_of(table->mounts(), [](const Mount& mount) {
    return !mount.hasOption("nosymfollow") && !std::ranges::count(kSystemFolders, mount.path);
  });
  return !hasNew || RefuseSymlinks();
}
