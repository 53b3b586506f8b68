/*
 * Keeps registrations in one list under a lock and delivers from a copy of those that match, so
 * that callbacks run with the lock free. Shared pointers keep a copied registration alive when it
 * is removed during a delivery, and its flag lets post() skip it if its turn has not come.
 */
#include "platform/threads/NotificationCenter.h"

#include <algorithm>
#include <atomic>
#include <iterator>

struct QkNotificationCenter::Registration {
  const void* observer;
  TRef<QkStringRef> name;
  TRef<QkTypeRef> object;
  Callback callback;
  // Atomic because post() reads it without the lock.
  std::atomic<bool> removed = false;
};

// Never destroyed: threads may post while the process ends.
QkNotificationCenter& QkNotificationCenter::local() {
  static QkNotificationCenter& center = *new QkNotificationCenter;
  return center;
}

QkNotificationCenter& QkNotificationCenter::distributed() {
  static QkNotificationCenter& center = *new QkNotificationCenter;
  return center;
}

void QkNotificationCenter::addObserver(const void* observer, QkStringRef name, QkTypeRef object,
                                       Callback callback) {
  // The struct has no constructor: the arguments fill its members in order, and `removed` keeps
  // its default of false.
  auto added = std::make_shared<Registration>(observer, name, object, std::move(callback));
  const std::lock_guard guard(fLock);
  fRegistrations.push_back(std::move(added));
}

void QkNotificationCenter::removeObserver(const void* observer, QkStringRef name,
                                          QkTypeRef object) {
  // Destroyed after the lock is given back, since what a callback holds may come here again.
  std::vector<std::shared_ptr<Registration>> removed;
  const std::lock_guard guard(fLock);
  // Stable, because the order of the list is the order of delivery. The removed ones gather at the
  // end with their pointers intact, which std::remove_if would not promise.
  const auto first = std::stable_partition(
      fRegistrations.begin(), fRegistrations.end(), [&](const auto& registration) {
        return !((!observer || registration->observer == observer) &&
                 QkEqual(registration->name.get(), name) &&
                 (!object || QkEqual(registration->object.get(), object)));
      });
  std::move(first, fRegistrations.end(), std::back_inserter(removed));
  fRegistrations.erase(first, fRegistrations.end());
  // Reaches the copies that posts under way have already made, since they point to the same
  // registrations.
  for (const auto& registration : removed) registration->removed = true;
}

void QkNotificationCenter::post(QkStringRef name, QkTypeRef object, QkDictionaryRef userInfo) {
  std::vector<std::shared_ptr<Registration>> observing;
  {
    const std::lock_guard guard(fLock);
    std::copy_if(fRegistrations.begin(), fRegistrations.end(), std::back_inserter(observing),
                 [&](const auto& registration) {
                   // Here it is a null in the registration that matches any object, while in
                   // removeObserver() it is a null argument.
                   return QkEqual(registration->name.get(), name) &&
                          (!registration->object || QkEqual(registration->object.get(), object));
                 });
  }
  for (const auto& registration : observing) {
    // An earlier callback may have removed it.
    if (registration->removed) continue;
    registration->callback(*this, registration->observer, name, object, userInfo);
  }
}
