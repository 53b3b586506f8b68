// The notices after which the graph synchronises again. Any thread may deliver them.
#pragma once

#include "nodes/NodePtr.h"
#include "platform/objects/String.h"

// Of the distributed centre. Its object is the path of an item whose download has changed.
inline ZvString* const kDownloadChangedNotification = "com.corvell.DownloadFileChanged"_qk;

// The accounts or libraries of the cloud drive have changed, and with them the container's
// children. The container may be gone.
void StratafileLibraryCallBack(const TNodePtr& container, QkStringRef noticeName);
