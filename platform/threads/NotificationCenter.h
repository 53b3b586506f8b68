// Notification centres: whoever posts a notice reaches everyone who observes its name.
//
// A notice is delivered at once, on the thread that posts it and in the order of registration, with
// no lock held: a callback may post, add and remove. Any thread may use a centre.
#pragma once

#include <functional>
#include <memory>
#include <mutex>
#include <vector>

#include "platform/objects/Collections.h"

class QkNotificationCenter {
 public:
  using Callback =
      std::function<void(QkNotificationCenter& center, const void* observer, QkStringRef name,
                         QkTypeRef object, QkDictionaryRef userInfo)>;

  // The centre of this process, and the one for notices between programs. The second has the
  // same calls and delivers inside this process only.
  static QkNotificationCenter& local();
  static QkNotificationCenter& distributed();

  // Observes the notices of a name, those about one object unless it is null. The observer is not
  // held and may be null: it is passed on, and tells registrations apart when they are removed.
  void addObserver(const void* observer, QkStringRef name, QkTypeRef object, Callback callback);

  // Removes the registrations for the name that have this observer and this object; null stands for
  // any. After it returns, no call begins on this thread. Another thread may be inside one or about
  // to begin it, so a callback should hold what it uses.
  void removeObserver(const void* observer, QkStringRef name, QkTypeRef object);

  void post(QkStringRef name, QkTypeRef object, QkDictionaryRef userInfo);

 private:
  struct Registration;

  std::mutex fLock;
  std::vector<std::shared_ptr<Registration>> fRegistrations;  // guarded by fLock
};
