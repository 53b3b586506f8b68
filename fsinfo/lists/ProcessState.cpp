// What records hold for the whole process, at the first open and the last close of the library.
#include <cstdlib>

#include "fsinfo/FSInfo.h"
#include "fsinfo/lists/NetworkBrowsers.h"
#include "fsinfo/lists/SidebarLists.h"

void TFSInfo::Validate() {
  using enum FSInfoVirtualType;
  for (const FSInfoVirtualType kind :
       {PublishedFolders, Places, Devices, NetworkNearby, NetworkRemoteDisk, PeerSharing}) {
    if (CopySidebarListRef(kind) || CopyNetworkBrowserRef(kind)) std::abort();
  }
}

void TFSInfo::Finalize() {
  EndNetworkBrowsing();
}
