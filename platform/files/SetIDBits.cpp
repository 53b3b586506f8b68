#include "platform/files/SetIDBits.h"

#include "platform/files/FileStatus.h"
#include "platform/system/UserActedFor.h"
#include "platform/volumes/Mounts.h"

bool Files::MayPassOnSetIDBits(const FileStatus& source) {
  // A folder passes its group on by them, and nothing else.
  if (!gOtherUser || source.kind == ItemKind::Folder) return true;
  const MountTable::Ptr table = MountTable::current();
  const Mount* const mount = table->mountOf(source);
  return mount && !mount->hasOption("nosuid");
}
