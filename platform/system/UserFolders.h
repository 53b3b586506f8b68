// The folders that the desktop gives its user, wherever the user keeps them.
#pragma once

#include <cstdint>
#include <string>

#include "platform/objects/String.h"

enum class UserFolder : uint8_t {
  Home,
  Desktop,
  Documents,
  Downloads,
  Movies,
  Music,
  Pictures,
  Public,
  Templates,
  Library,  // Linux makes none. A home folder that other systems use too may have it.
};
inline constexpr UserFolder kLastUserFolder = UserFolder::Library;

// The desktop's list of them, read when this is made.
class UserFolders {
 public:
  UserFolders();

  // Null when the user has no such folder. One that has a place need not be there.
  TRef<ZvString*> path(UserFolder folder) const;

 private:
  std::string fHome;  // without a slash at its end
  std::string fList;
};
