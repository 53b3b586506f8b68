/*
 * Keeps the counts, flags, user information and the two requests, to cancel and to pause, behind
 * one lock. The setters of counts and flags hold it just for the change itself, inside the block
 * given to ZvChangeValue, so observers can read the progress when they are told. Handlers are
 * likewise taken out under the lock and run after it, and a request stays raised once it was made.
 */
#include "platform/coordination/Progress.h"

#include <algorithm>
#include <string>
#include <utility>

#include "platform/objects/Observing.h"
#include "platform/objects/Values.h"

double ZvProgress::State::fraction() const {
  // Also keeps a total of 0 out of the division below.
  if (isIndeterminate()) return 0;
  // More work done than planned counts as finished: 12 of 10 gives 1, not 1.2.
  return static_cast<double>(std::min(completed, total)) / static_cast<double>(total);
}

ZvProgress::ZvProgress(int64_t total)
    : fState{.total = total}, fUserInfo(ZvDictionary::with(QkDictionary::Map())) {}

TRef<ZvProgress*> ZvProgress::withTotalUnitCount(int64_t total) {
  return TAutoRef<ZvProgress*>(new ZvProgress(total));
}

ZvProgress::State ZvProgress::state() const {
  std::lock_guard guard(fLock);
  return fState;
}

template <class Change>
void ZvProgress::changeCounts(const Change& change) {
  // Copies from inside the lock, because another thread may change the counts again before the
  // observers are told.
  State before;
  State after;
  ZvChangeValue(this, ZvProgressFractionCompletedKeyPath, [&] {
    std::lock_guard guard(fLock);
    before = fState;
    change(fState);
    after = fState;
  });
  // Told only when it flips, as when the total goes from 0 to 10 with nothing completed.
  if (before.isIndeterminate() == after.isIndeterminate()) return;
  ZvTellChange(this, ZvProgressIndeterminateKeyPath, ZvKeyValueChange::Setting,
               QkBooleanWith(before.isIndeterminate()), QkBooleanWith(after.isIndeterminate()));
}

void ZvProgress::setTotalUnitCount(int64_t total) {
  changeCounts([&](State& state) { state.total = total; });
}

void ZvProgress::setCompletedUnitCount(int64_t completed) {
  changeCounts([&](State& state) { state.completed = completed; });
}

void ZvProgress::setUnitCounts(int64_t completed, int64_t total) {
  // One change for both. Going from 10 of 10 to 0 of 50 in two steps could show 10 of 50 in
  // between, a fraction of 0.2 that was never true.
  changeCounts([&](State& state) {
    state.completed = completed;
    state.total = total;
  });
}

void ZvProgress::changeFlag(QkStringRef key, bool State::*flag, bool value) {
  // Setting the same value again tells the observers nothing.
  if (state().*flag == value) return;
  ZvChangeValue(this, key, [&] {
    std::lock_guard guard(fLock);
    fState.*flag = value;
  });
}

void ZvProgress::setCancellable(bool cancellable) {
  changeFlag(ZvProgressCancellableKeyPath, &State::isCancellable, cancellable);
}

void ZvProgress::setPausable(bool pausable) {
  changeFlag(ZvProgressPausableKeyPath, &State::isPausable, pausable);
}

TRef<QkStringRef> ZvProgress::kind() const {
  std::lock_guard guard(fLock);
  return fKind;
}

void ZvProgress::setKind(QkStringRef kind) {
  std::lock_guard guard(fLock);
  fKind = kind;
}

TRef<QkDictionaryRef> ZvProgress::userInfo() const {
  std::lock_guard guard(fLock);
  return fUserInfo;
}

void ZvProgress::setUserInfoObject(ZvObject* object, QkStringRef key) {
  TRef<QkDictionaryRef> old;  // goes without the lock
  const TRef<ZvObject*> name = key->copy();
  std::lock_guard guard(fLock);
  // The dictionary is never changed in place: whoever got it from userInfo() keeps the entries as
  // they were.
  QkDictionary::Map entries(fUserInfo->begin(), fUserInfo->end());
  if (object)
    entries[name] = object;
  else
    entries.erase(name);
  old = std::exchange(fUserInfo, ZvDictionary::with(std::move(entries)));
}

void ZvProgress::raise(Request& request) {
  Handler handler;
  {
    std::lock_guard guard(fLock);
    request.isRaised = true;
    // Leaves the request without a handler, so a second call finds nothing to run.
    handler.swap(request.handler);
  }
  if (handler) handler();
}

bool ZvProgress::isRaised(const Request& request) const {
  std::lock_guard guard(fLock);
  return request.isRaised;
}

void ZvProgress::setHandler(Request& request, Handler handler) {
  {
    std::lock_guard guard(fLock);
    // The handler that was set before ends up in the parameter and is destroyed after the lock is
    // released.
    if (!request.isRaised) return request.handler.swap(handler);
  }
  // The request came before the handler, which therefore runs now and is not stored.
  if (handler) handler();
}

TRef<ZvObject*> ZvProgress::valueForKey(std::string_view key) const {
  const State now = state();
  if (key == "indeterminate") return QkBooleanWith(now.isIndeterminate());
  if (key == "fractionCompleted") return ZvNumber::with(now.fraction());
  if (key == "pausable") return QkBooleanWith(now.isPausable);
  if (key == "cancellable") return QkBooleanWith(now.isCancellable);
  // Null for a key that cannot be observed.
  return nullptr;
}

std::string ZvProgress::description() const {
  const State now = state();
  return "<ZvProgress " + std::to_string(now.completed) + " of " + std::to_string(now.total) + ">";
}
