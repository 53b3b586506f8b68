// From a cloud drive that a file provider serves to the node of its folder. Any thread may call,
// but under no lock: the first and the last may wait for the provider, for gSourceTimeLimit at
// most.
#pragma once

#include "nodes/NodePtr.h"
#include "platform/sources/ProviderDomain.h"

// Of the managed or of the personal account. Null when that has no such drive.
TRef<YBProviderDomain*> DomainOfCloudDrive(bool dataSeparated);

// Has the domain's detached roots (DetachedSyncRoots.h) known before all domains are. Only the
// first call in a process does anything.
void AssumeDetachedRootsOf(YBProviderDomain* domain);

// With the provider's item for it; without one the folder shows the domain's name. Empty when the
// folder is not there.
TNodePtr FolderOfDomain(const YBProviderDomain& domain);
