/*
 * Lets callers read or write an item by running their accessor on the calling thread. The public
 * variants lead to a few checks: a write looks for a cancellation, and a read also goes through
 * awaitContents. That asks AbsentContents what is missing, starts the fetch and sleeps on fChanged
 * until the source answers or somebody cancels. A cancellation is never taken back, so a
 * coordinator is of no use after it. Accessors run without fLock and may call the coordinator
 * again.
 */
#include "platform/coordination/FileCoordinator.h"

#include <memory>
#include <optional>

#include "platform/coordination/AbsentContents.h"
#include "platform/objects/ErrorNumbers.h"
#include "platform/sources/Replies.h"
#include "platform/threads/Dispatch.h"

namespace {

// A claim holds nobody up, so ending it is no work.
void EndClaim() {}

}  // namespace

TRef<ZvFileCoordinator*> ZvFileCoordinator::make() {
  return TAutoRef<ZvFileCoordinator*>(new ZvFileCoordinator);
}

TRef<QkStringRef> ZvFileCoordinator::purposeIdentifier() const {
  std::lock_guard guard(fLock);
  return fPurpose;
}

void ZvFileCoordinator::setPurposeIdentifier(QkStringRef identifier) {
  std::lock_guard guard(fLock);
  fPurpose = identifier;
}

TRef<QkErrorRef> ZvFileCoordinator::coordinateReadingItemAtURL(QkURLRef url, unsigned long options,
                                                               const Accessor& accessor) {
  // awaitContents may put a new URL in here, and this reference keeps it alive while the accessor
  // runs.
  TRef<QkURLRef> item = url;
  if (TRef<QkErrorRef> error = awaitContents(item, options)) return error;
  accessor(item.get());
  return nullptr;
}

TRef<QkErrorRef> ZvFileCoordinator::coordinateWritingItemAtURL(QkURLRef url, unsigned long,
                                                               const Accessor& accessor) {
  // Absent contents are not looked for, so an item can be deleted or replaced without being
  // fetched first.
  if (TRef<QkErrorRef> error = errorIfCancelled()) return error;
  accessor(url);
  return nullptr;
}

TRef<QkErrorRef> ZvFileCoordinator::coordinateWritingItemAtURL(QkURLRef first,
                                                               unsigned long firstOptions,
                                                               QkURLRef second, unsigned long,
                                                               const PairAccessor& accessor) {
  // The second URL is handed through as it is. Capturing by reference is enough, as the accessor
  // runs before this call returns.
  return coordinateWritingItemAtURL(first, firstOptions,
                                    [&](QkURLRef granted) { accessor(granted, second); });
}

TRef<QkErrorRef> ZvFileCoordinator::coordinateReadingWithinLimit(QkURLRef url,
                                                                 const Accessor& accessor) {
  // A queue of its own: a shared one may be full of readers that wait for this very timer.
  const TRef<DispatchTimer*> limit =
      DispatchTimer::make(DispatchQueue::make("Coordinated read limit").get(),
                          SteadyAfter(gSourceTimeLimit), [self = TRef(this)] { self->cancel(); });
  TRef<QkErrorRef> error =
      coordinateReadingItemAtURL(url, ZvFileCoordinatorReadingWithoutChanges, accessor);
  // A timer that fired after the read would still cancel the coordinator, and every later claim
  // would fail.
  limit->cancel();
  return error;
}

TRef<QkErrorRef> ZvFileCoordinator::_coordinateReadingItemAtURL(QkURLRef url, unsigned long options,
                                                                const LastingAccessor& accessor) {
  return coordinateReadingItemAtURL(url, options,
                                    [&](QkURLRef granted) { accessor(granted, EndClaim); });
}

TRef<QkErrorRef> ZvFileCoordinator::_coordinateWritingItemAtURL(QkURLRef url, unsigned long options,
                                                                const LastingAccessor& accessor) {
  return coordinateWritingItemAtURL(url, options,
                                    [&](QkURLRef granted) { accessor(granted, EndClaim); });
}

TRef<QkErrorRef> ZvFileCoordinator::prepareForReadingItemsAtURLs(
    std::span<const QkURLRef> reading, unsigned long readingOptions, std::span<const QkURLRef>,
    unsigned long, const std::function<void(Relinquish)>& accessor) {
  // The items are awaited one after another, and the first error ends the call. `item` is a copy
  // that awaitContents may replace; the accessor gets no URLs, so the new one is dropped.
  for (TRef<QkURLRef> item : reading) {
    if (TRef<QkErrorRef> error = awaitContents(item, readingOptions)) return error;
  }
  // With an empty list the loop checks nothing, so this is the one look at the cancellation.
  if (TRef<QkErrorRef> error = errorIfCancelled()) return error;
  accessor(EndClaim);
  return nullptr;
}

void ZvFileCoordinator::cancel() {
  // A waiting read tests the flag under the same lock, so it cannot miss the change between its
  // test and its sleep.
  std::lock_guard guard(fLock);
  fIsCancelled = true;
  fChanged.notify_all();
}

TRef<QkErrorRef> ZvFileCoordinator::errorIfCancelled() const {
  // The lock is not recursive: nobody may call this while holding fLock.
  std::lock_guard guard(fLock);
  return fIsCancelled ? ZvError::with(kQkErrorDomainPOSIX, kECANCELED) : nullptr;
}

TRef<QkErrorRef> ZvFileCoordinator::awaitContents(TRef<QkURLRef>& url, unsigned long options) {
  if (TRef<QkErrorRef> error = errorIfCancelled()) return error;
  // The mask leaves 0x20000 or 0, which becomes the `deep` argument.
  const std::optional<AbsentContents> absent =
      AbsentContents::Of(url.get(), options & ZvFileCoordinatorReadingDeep);
  if (!absent) return nullptr;

  // The source may answer after a cancellation has ended this call. Guarded by fLock.
  const auto outcome = std::make_shared<std::optional<TRef<QkErrorRef>>>();
  // Held until this function returns, since dropping it cancels the fetch; that is how a cancelled
  // read stops its source. fLock must be free here, because the answer may come inside Fetch, on
  // this thread.
  const std::shared_ptr<void> work =
      absent->Fetch([self = TRef<ZvFileCoordinator*>(this), outcome](TRef<QkErrorRef> error) {
        std::lock_guard guard(self->fLock);
        *outcome = std::move(error);
        self->fChanged.notify_all();
      });
  {
    std::unique_lock guard(fLock);
    // Also right when the answer came before the wait began: the condition is tested first, and
    // then there is no sleep.
    fChanged.wait(guard, [&] { return fIsCancelled || outcome->has_value(); });
    // The outer optional tells that an answer has come, the reference in it whether it is an
    // error: null means success. After a cancellation the answer is ignored.
    if (!fIsCancelled && **outcome) return **outcome;
  }
  url = absent->Item();
  // This takes fLock again, which is why the wait has a scope of its own.
  return errorIfCancelled();
}
