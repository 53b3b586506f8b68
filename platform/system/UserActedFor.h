// Whom the process works for: the user that it runs as, except in a program that runs as root for
// somebody else (ElevatedProgram.h). What it makes belongs to that user, and so does the trash that
// it finds.
#pragma once

#include <unistd.h>

#include <optional>

struct OtherUser {
  uid_t user;
  gid_t group;
};

// Set at most once, before any thread starts.
inline std::optional<OtherUser> gOtherUser;

inline uid_t UserActedFor() {
  return gOtherUser ? gOtherUser->user : getuid();
}
inline gid_t GroupActedFor() {
  return gOtherUser ? gOtherUser->group : getgid();
}
