/*
 * Keeps the process-wide list of detached roots and answers whether a URL is one of them. Sync
 * replaces the found roots and reports the difference, while assumed roots are held apart and
 * count until the next Sync. Both lists are shared under one lock, which is held for the exchange
 * or the search but not while the domains are read.
 */
#include "fsinfo/providers/DetachedSyncRoots.h"

#include <algorithm>
#include <mutex>
#include <vector>

#include "foundation/Log.h"
#include "foundation/Redaction.h"

namespace {

// There are only a few, and their order is that of the domains.
using URLs = std::vector<TRef<ZvObject*>>;

struct Roots {
  std::mutex lock;
  URLs detached;   // guarded by lock
  URLs temporary;  // guarded by lock
};

Roots& SharedRoots() {
  // Never destroyed, so a thread that still runs while the program exits finds a valid lock.
  static auto& roots = *new Roots;
  return roots;
}

bool Contains(const URLs& urls, QkTypeRef url) {
  return std::ranges::any_of(urls, [&](const auto& other) { return other->isEqual(url); });
}

// Each once, though two domains may name the same.
URLs DetachedRootsOf(const YBProviderDomain::List& domains) {
  URLs roots;
  for (const TRef<YBProviderDomain*>& domain : domains) {
    const TRef<ZvArray*> storage = domain->storageURLs();
    // Starts after the first URL, so {/R, /S, /T} yields /S and /T. A domain with one URL or none
    // adds nothing.
    for (size_t index = 1; index < storage->count(); ++index) {
      ZvObject* const url = storage->objectAtIndex(index);
      if (!Contains(roots, url)) roots.emplace_back(url);
    }
  }
  return roots;
}

URLs Without(URLs urls, const URLs& others) {
  std::erase_if(urls, [&](const auto& url) { return Contains(others, url.get()); });
  return urls;
}

TRef<ZvArray*> ArrayOrNull(URLs urls) {
  return urls.empty() ? nullptr : ZvArray::with(std::move(urls));
}

}  // namespace

TRef<ZvArray*> TDetachedSyncRoots::Sync(const YBProviderDomain::List& domains) {
  const URLs current = DetachedRootsOf(domains);
  Roots& roots = SharedRoots();
  std::unique_lock guard(roots.lock);
  roots.temporary.clear();
  // The old list is moved out under the lock; the comparison then works on local copies.
  const URLs before = std::exchange(roots.detached, current);
  guard.unlock();

  // Compared with the found roots alone. If {/S, /T} becomes {/T, /U}, /U is reported first and /S
  // after it. A root that was merely assumed is not reported when it goes.
  URLs changed = Without(current, before);
  if (LogWithVantlogEnabled()) {
    for (const TRef<ZvObject*>& url : changed) {
      LogMessage(TLogCategory::YBProvider, QkLogLevel::Debug, "Found new detached URL %@",
                 SanitizedURL(static_cast<QkURLRef>(url.get())));
    }
  }
  for (TRef<ZvObject*>& url : Without(before, current)) changed.push_back(std::move(url));
  return ArrayOrNull(std::move(changed));
}

TRef<ZvArray*> TDetachedSyncRoots::SetTemporaryDetachedItemsForProviders(
    const YBProviderDomain::List& domains) {
  URLs assumed = DetachedRootsOf(domains);
  Roots& roots = SharedRoots();
  const std::lock_guard guard(roots.lock);
  if (!roots.detached.empty()) return nullptr;
  roots.temporary = assumed;
  return ArrayOrNull(std::move(assumed));
}

bool TDetachedSyncRoots::IsDetached(QkURLRef url) {
  // A file reference equals no URL of a path.
  const TRef<QkURLRef> byPath =
      url && url->isFileReferenceURL() ? TRef<QkURLRef>(QkURLCreateFilePathURL(url)) : url;
  if (!byPath) return false;
  Roots& roots = SharedRoots();
  const std::lock_guard guard(roots.lock);
  // Equality is required: a child of a detached root does not count.
  return Contains(roots.detached, byPath.get()) || Contains(roots.temporary, byPath.get());
}
