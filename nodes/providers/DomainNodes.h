// From the identifiers of providers to nodes. Any thread may call, but under no lock: each of these
// may wait for a provider, for gSourceTimeLimit at most.
#pragma once

#include "foundation/String.h"
#include "nodes/NodePtr.h"

class YBItem;

// Of a place that a source names. Empty for null, and when nothing is there.
TNodePtr NodeAtURL(QkURLRef url);

// The domain's child of the container of all domains, or the root folder of a disabled domain. An
// empty identifier means the cloud drive of the main or of the data-separated account.
TNodePtr RootNodeForYBDomain(const TString& domain, bool dataSeparated);

TRef<YBItem*> YBItemForProviderWithID(const TString& domain, const TString& item);

// The node at the item's path. It gets the item unless it has one.
TNodePtr NodeForProviderWithYBItem(const TNodePtr& domainNode, YBItem* item);
