#include "nodes/sidebar/SidebarLists.h"

#include <mutex>

#include "events/tasks/TaskKinds.h"
#include "foundation/Preferences.h"
#include "nodes/Node.h"
#include "nodes/globals/GlobalNodes.h"
#include "nodes/sidebar/SidebarUpdateDisabler.h"
#include "nodes/sidebar/TagList.h"
#include "platform/system/Bundle.h"
#include "platform/threads/Dispatch.h"

namespace {

struct SidebarList {
  XjSharedFileListType type;
  FSInfoVirtualType kind;
  GlobalNode container;
  void (*store)(XjSharedFileListRef list);  // where the records find it
  bool comparesSeeds = false;               // a notice without a change is ignored
  bool canBeSuspended = false;

  uint32_t lastSeed = 0;  // used only on the observer queue
};

constinit SidebarList gPlaces = {.type = kXjSharedFileListFavoriteItems,
                                 .kind = FSInfoVirtualType::Places,
                                 .container = GlobalNode::kPlaces,
                                 .store = SetPlacesListRef,
                                 .comparesSeeds = true};
constinit SidebarList gDevices = {.type = kXjSharedFileListFavoriteVolumes,
                                  .kind = FSInfoVirtualType::Devices,
                                  .container = GlobalNode::kDevices,
                                  .store = SetDevicesListRef,
                                  .comparesSeeds = true};
constinit SidebarList gProjects = {.type = kXjSharedFileListWayfenProjectsItems,
                                   .kind = FSInfoVirtualType::Tag,
                                   .container = GlobalNode::kProjects,
                                   .store = SetProjectsListRef,
                                   .comparesSeeds = true,
                                   .canBeSuspended = true};
constinit SidebarList gCloudDrive = {.type = kXjSharedFileListOstrelItems,
                                     .kind = FSInfoVirtualType::CloudDrive,
                                     .container = GlobalNode::kCloudDrive,
                                     .store = SetOstrelDriveListRef,
                                     .comparesSeeds = true,
                                     .canBeSuspended = true};
constinit SidebarList gPublishedFolders = {.type = kXjSharedFileListSharePoints,
                                           .kind = FSInfoVirtualType::PublishedFolders,
                                           .container = GlobalNode::kPublishedFolders,
                                           .store = SetPublishedFoldersListRef};
constinit SidebarList gRecentDocuments = {.type = kXjSharedFileListApplicationRecentDocuments,
                                          .kind = FSInfoVirtualType::RecentDocuments,
                                          .container = GlobalNode::kRecentDocuments,
                                          .store = SetRecentDocumentsListRef};

constexpr SidebarList* kSidebarLists[] = {&gPlaces,     &gDevices,          &gProjects,
                                          &gCloudDrive, &gPublishedFolders, &gRecentDocuments};

// Makes storing a list and adding its observer one step, and the reverse.
constinit std::mutex gSharedFileListMutex;

DispatchQueue* SharedFileListObserverQueue() {
  static DispatchQueue* const queue = DispatchQueue::make("SharedFileListObserverQueue").detach();
  return queue;
}

void ListChanged(XjSharedFileListRef list, void* context) {
  SidebarList& sidebar = *static_cast<SidebarList*>(context);
  if (sidebar.comparesSeeds) {
    const std::optional<XjSharedFileListSnapshot> snapshot = XjSharedFileListCopySnapshot(list);
    const uint32_t seed = snapshot ? snapshot->seed : 0;
    if (std::exchange(sidebar.lastSeed, seed) == seed && seed != 0) return;
  }
  // A call that the last close has overtaken must not build the container again.
  if (!TNode::IsContextOpen()) return;
  const TNodePtr container = TGlobalNodes::Get(sidebar.container);
  if (container && !(sidebar.canBeSuspended && TSidebarUpdateDisabler::IsSuspended(container)))
    container->RequestInternalTask(kTaskSynchronize);
}

TRef<XjSharedFileListRef> Open(SidebarList& sidebar, QkStringRef option = nullptr) {
  if (TRef<XjSharedFileListRef> open = CopySidebarListRef(sidebar.kind)) return open;

  // This reads the disk and may build the container, so it happens before the lock.
  const TRef<XjSharedFileListRef> list = XjSharedFileListCreate(sidebar.type, option);
  if (!list) return nullptr;
  if (&sidebar == &gProjects && IsRunningInWayfen()) ResetTagListIfOutdated(list.get());

  const std::lock_guard guard(gSharedFileListMutex);
  if (TRef<XjSharedFileListRef> open = CopySidebarListRef(sidebar.kind)) return open;
  // A task that the last close has overtaken would leave the list open for good.
  if (!TNode::IsContextOpen()) return list;
  sidebar.store(list.get());
  XjSharedFileListAddObserverOnQueue(list.get(), SharedFileListObserverQueue(), ListChanged,
                                     &sidebar);
  return list;
}

}  // namespace

TRef<XjSharedFileListRef> TNode::GetPlacesFileList() {
  return Open(gPlaces);
}

TRef<XjSharedFileListRef> TNode::GetDevicesFileList() {
  return Open(gDevices);
}

TRef<XjSharedFileListRef> TNode::GetProjectsFileList() {
  TRef<XjSharedFileListRef> list = Open(gProjects);
  SetDefaultTags(nullptr);
  return list;
}

TRef<XjSharedFileListRef> TNode::GetPublishedFoldersList() {
  return Open(gPublishedFolders);
}

TRef<XjSharedFileListRef> TNode::GetOstrelDriveFileList() {
  return Open(gCloudDrive);
}

TRef<XjSharedFileListRef> TNode::GetRecentDocumentsList() {
  return Open(gRecentDocuments, QkBundle::main()->identifier());
}

TRef<XjSharedFileListRef> OpenSidebarList(FSInfoVirtualType kind) {
  TRef<XjSharedFileListRef> open = CopySidebarListRef(kind);
  if (open || !TNode::IsContextOpen()) return open;
  switch (kind) {
    case FSInfoVirtualType::Places:
      return TNode::GetPlacesFileList();
    case FSInfoVirtualType::Devices:
      return TNode::GetDevicesFileList();
    case FSInfoVirtualType::Tag:
      return TNode::GetProjectsFileList();
    case FSInfoVirtualType::PublishedFolders:
      return TNode::GetPublishedFoldersList();
    case FSInfoVirtualType::CloudDrive:
      return TNode::GetOstrelDriveFileList();
    case FSInfoVirtualType::RecentDocuments:
      return TNode::GetRecentDocumentsList();
    default:
      return nullptr;
  }
}

void ReleaseSidebarLists() {
  const std::lock_guard guard(gSharedFileListMutex);
  for (SidebarList* const sidebar : kSidebarLists) {
    const TRef<XjSharedFileListRef> list = CopySidebarListRef(sidebar->kind);
    if (!list) continue;
    XjSharedFileListRemoveObserverOnQueue(list.get(), SharedFileListObserverQueue(), ListChanged,
                                          sidebar);
    sidebar->store(nullptr);
  }
}
