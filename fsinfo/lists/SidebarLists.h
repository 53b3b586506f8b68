// The shared file lists behind the sidebar's containers. The process has one for each kind of
// container: devices, places, published folders, tags, recent documents and the cloud drive. Any
// thread may call.
#pragma once

#include "fsaccess/volumes/VirtualType.h"
#include "platform/lists/SharedFileList.h"

// Null for every other kind, and while the list is not open.
TRef<XjSharedFileListRef> CopySidebarListRef(FSInfoVirtualType kind);

// Each replaces the list; null forgets it.
void SetDevicesListRef(XjSharedFileListRef list);
void SetPlacesListRef(XjSharedFileListRef list);
void SetPublishedFoldersListRef(XjSharedFileListRef list);
void SetProjectsListRef(XjSharedFileListRef list);
void SetRecentDocumentsListRef(XjSharedFileListRef list);
void SetOstrelDriveListRef(XjSharedFileListRef list);
