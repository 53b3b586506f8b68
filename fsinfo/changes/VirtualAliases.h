// What a virtual record stands for: the target of a sidebar entry, the share of a server, the hits
// of a saved search.
#pragma once

#include "fsinfo/FSInfo.h"

// -8064 when it stands for nothing. `target` changes on success only.
int32_t FollowVirtualAlias(const TFSInfo& alias, NodeRequestOptions options, TFSInfo::Ptr& target);
