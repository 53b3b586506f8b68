// The tags that a new list of tags begins with. Any thread may call.
#pragma once

#include "platform/lists/SharedFileList.h"
#include "platform/objects/Collections.h"

// Tag dictionaries that follow the colour tags when the list is rebuilt without any. The next call
// of TNode::GetProjectsFileList forgets them, as does null.
void SetDefaultTags(QkArrayRef entries);

// Rebuilds a list that is new, or that an older file browser wrote.
void ResetTagListIfOutdated(XjSharedFileListRef list);
