#include "fsinfo/lists/SidebarLists.h"

#include <map>
#include <mutex>

namespace {

struct Lists {
  std::mutex lock;
  std::map<FSInfoVirtualType, TRef<XjSharedFileListRef>> byKind;  // guarded by lock
};

Lists& TheLists() {
  static auto& lists = *new Lists;
  return lists;
}

void SetListRef(FSInfoVirtualType kind, TRef<XjSharedFileListRef> list) {
  Lists& lists = TheLists();
  const std::lock_guard guard(lists.lock);
  std::swap(lists.byKind[kind], list);
}

}  // namespace

TRef<XjSharedFileListRef> CopySidebarListRef(FSInfoVirtualType kind) {
  Lists& lists = TheLists();
  const std::lock_guard guard(lists.lock);
  const auto found = lists.byKind.find(kind);
  return found != lists.byKind.end() ? found->second : nullptr;
}

void SetDevicesListRef(XjSharedFileListRef list) {
  SetListRef(FSInfoVirtualType::Devices, list);
}

void SetPlacesListRef(XjSharedFileListRef list) {
  SetListRef(FSInfoVirtualType::Places, list);
}

void SetPublishedFoldersListRef(XjSharedFileListRef list) {
  SetListRef(FSInfoVirtualType::PublishedFolders, list);
}

void SetProjectsListRef(XjSharedFileListRef list) {
  SetListRef(FSInfoVirtualType::Tag, list);
}

void SetRecentDocumentsListRef(XjSharedFileListRef list) {
  SetListRef(FSInfoVirtualType::RecentDocuments, list);
}

void SetOstrelDriveListRef(XjSharedFileListRef list) {
  SetListRef(FSInfoVirtualType::CloudDrive, list);
}
