// Between the items of file providers and records. Any thread may call.
#pragma once

#include "foundation/String.h"
#include "platform/sources/ProviderDomain.h"
#include "platform/sources/ProviderItem.h"

class TFSInfo;

// The record's provider item; null when it has none or providers are switched off.
TRef<YBItem*> ProviderItemInUse(const TFSInfo& record);

// Null when nothing stands for the item on the disk. With `createPlaceholder` the provider is first
// asked to put something there, and the call waits for that; see gSourceTimeLimit.
TRef<QkURLRef> CopyURLForYBItem(const YBItem* item, bool createPlaceholder);

inline TString ProviderDisplayName(const YBProviderDomain& domain) {
  return domain.domainFullDisplayName();
}
