// The locks that the machine itself enforces, for everybody. Files::Status reads them.
//
// Only the administrator may change them (EPERM). Ordinary users lock their items with a mark that
// the library keeps and honours. The rules of Files.h hold.
#pragma once

#include "platform/files/Files.h"

struct MachineLocks {
  bool isImmutable = false;   // nothing about the item can change, not even its name
  bool isAppendOnly = false;  // it keeps what it holds
};

namespace Files {

// Leaves the item alone when it has these locks already. Links, pipes and sockets take none
// (ENOTSUP).
ErrorNumber SetMachineLocks(const Place& place, const MachineLocks& locks);

}  // namespace Files
