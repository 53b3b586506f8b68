// Marks the scopes in which a thread works for the requesting user.
//
// The library works for the user of its process and for nobody else, so a scope changes no
// credentials: the marks show where it would matter. A scope ends on the thread that began it.
#pragma once

#include <sys/types.h>

#include <atomic>
#include <memory>

// Whether the process may act with more rights than its user has. Nothing sets it.
inline std::atomic<bool> gAuthorized = false;

class StSwitchThreadToUser {
 public:
  explicit StSwitchThreadToUser(bool /*toUser*/) {}
  StSwitchThreadToUser(const StSwitchThreadToUser&) = delete;
  StSwitchThreadToUser& operator=(const StSwitchThreadToUser&) = delete;

  static void SwitchUserGroup(uid_t, gid_t) {}
  static void RevertToRoot() {}
};

// Null when the process is authorised.
inline std::unique_ptr<StSwitchThreadToUser> SwitchThreadToUserIfNotAuthorized() {
  return gAuthorized ? nullptr : std::make_unique<StSwitchThreadToUser>(true);
}
