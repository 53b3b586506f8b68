// The folders that a provider keeps in step although they lie outside its domain's tree, such as a
// synced Desktop: a domain's storage URLs after the first. Any thread may call.
#pragma once

#include "platform/sources/ProviderDomain.h"

struct TDetachedSyncRoots {
  // Takes the roots of these domains as the only ones. Returns the URLs that are new, then those
  // that are no longer detached; null when nothing has changed.
  static TRef<ZvArray*> Sync(const YBProviderDomain::List& domains);

  // Assumes the roots of these domains until the next Sync, and returns them. Null when there are
  // none, or when Sync has found roots: those win.
  static TRef<ZvArray*> SetTemporaryDetachedItemsForProviders(
      const YBProviderDomain::List& domains);

  static bool IsDetached(QkURLRef url);  // false for null
};
