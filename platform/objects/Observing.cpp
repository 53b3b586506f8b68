/*
 * Keeps the observers of an object in its side and tells them of changes. ZvChangeValue reads the
 * old value if somebody watches the key, runs the change, then reads the new value and hands both
 * to Tell for each observer. ZvTellChange reads nothing and passes on the values of its caller.
 */
#include "platform/objects/Observing.h"

#include <algorithm>
#include <vector>

#include "platform/objects/ObjectSide.h"
#include "platform/objects/Values.h"

namespace {

// Copied, so that observers may come and go while they are told.
std::vector<Observation> ObservationsOf(const ZvObject* object, QkStringRef key) {
  std::vector<Observation> found;
  // Find instead of Of, so that asking about an unobserved object does not make a side for it.
  if (const std::shared_ptr<ObjectSide> side = ObjectSide::Find(object)) {
    std::lock_guard guard(side->fObservationLock);
    std::copy_if(side->fObservations.begin(), side->fObservations.end(), std::back_inserter(found),
                 [&](const Observation& one) { return QkEqual(one.key.get(), key); });
  }
  return found;
}

TRef<ZvObject*> ValueOf(const ZvObject* object, QkStringRef key) {
  // A property without a value is told as kQkNull, which keeps it apart from a value that was not
  // asked for.
  TRef<ZvObject*> value = object->valueForKey(key->utf8());
  return value ? value : kQkNull;
}

void Tell(const Observation& observation, ZvObject* object, ZvKeyValueChange kind,
          const TRef<ZvObject*>& oldValue, const TRef<ZvObject*>& newValue) {
  const auto ifAsked = [&](unsigned long option, const TRef<ZvObject*>& value) {
    return observation.options & option ? value : nullptr;
  };
  const TRef<ZvDictionary*> change = ZvDictionary::with({
      {ZvKeyValueChangeKindKey, ZvNumber::with(static_cast<int64_t>(kind))},
      {ZvKeyValueChangeOldKey, ifAsked(ZvKeyValueObservingOptionOld, oldValue)},
      {ZvKeyValueChangeNewKey, ifAsked(ZvKeyValueObservingOptionNew, newValue)},
  });
  observation.observer->observeValueForKeyPath(observation.key.get(), object, change.get());
}

}  // namespace

void ZvAddObserver(ZvObject* object, ZvObserver* observer, QkStringRef keyPath,
                   unsigned long options) {
  const Observation added{keyPath, observer, options};
  const std::shared_ptr<ObjectSide> side = ObjectSide::Of(object);
  {
    // The lock ends with this block, before Tell: an observer that removes itself during the first
    // call takes the same lock, which is not recursive.
    std::lock_guard guard(side->fObservationLock);
    side->fObservations.push_back(added);
  }
  if (options & ZvKeyValueObservingOptionInitial)
    Tell(added, object, ZvKeyValueChange::Setting, nullptr, ValueOf(object, keyPath));
}

void ZvRemoveObserver(ZvObject* object, ZvObserver* observer, QkStringRef keyPath) {
  const std::shared_ptr<ObjectSide> side = ObjectSide::Find(object);
  if (!side) return;
  // Locals go in reverse order, so the guard unlocks before this drops what may be the observer's
  // last reference.
  Observation removed;  // goes without the lock
  std::lock_guard guard(side->fObservationLock);
  // Finds the first match only: an observer added twice for a key needs two removals.
  const auto found = std::find_if(
      side->fObservations.begin(), side->fObservations.end(), [&](const Observation& one) {
        return one.observer == observer && QkEqual(one.key.get(), keyPath);
      });
  if (found == side->fObservations.end()) return;
  removed = std::move(*found);
  side->fObservations.erase(found);
}

void ZvChangeValue(ZvObject* object, QkStringRef key, const std::function<void()>& change) {
  TRef<ZvObject*> oldValue;
  if (!ObservationsOf(object, key).empty()) oldValue = ValueOf(object, key);
  change();
  // Looked up again, since observers may have come or gone during the change. If nobody watched
  // before it, oldValue stays null.
  const std::vector<Observation> observations = ObservationsOf(object, key);
  if (observations.empty()) return;
  const TRef<ZvObject*> newValue = ValueOf(object, key);
  for (const Observation& one : observations)
    Tell(one, object, ZvKeyValueChange::Setting, oldValue, newValue);
}

void ZvTellChange(ZvObject* object, QkStringRef key, ZvKeyValueChange kind, ZvObject* oldValue,
                  ZvObject* newValue) {
  for (const Observation& one : ObservationsOf(object, key))
    Tell(one, object, kind, oldValue, newValue);
}
