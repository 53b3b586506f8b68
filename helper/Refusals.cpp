#include "helper/Refusals.h"

#include <algorithm>

#include "fsaccess/items/ItemLocks.h"

int32_t RefusalOrLock(int32_t status, std::initializer_list<std::string> items) {
  const auto isLocked = [](const std::string& item) {
    ImmutableAndAppendFlags locks;
    ReadLocks(item, locks);
    return locks.Any();
  };
  return IsRefusal(status) && std::ranges::any_of(items, isLocked) ? kStatusItemLocked : status;
}

// The dot makes it the folder itself, also where the path leads through a link to it.
std::string FolderAround(const std::string& item) {
  return item.substr(0, item.rfind('/') + 1) + ".";
}

int32_t ChangeSource(const TJob& job, const std::function<int32_t(TFSInfo& item)>& change) {
  const std::string path = job.Get(HelperProtocol::kSourcePath);
  TFSInfo item;
  int32_t status = item.Initialize(path.c_str());
  if (status == kStatusOK) status = change(item);
  return RefusalOrLock(status, {path});
}
