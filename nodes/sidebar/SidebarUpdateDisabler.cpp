/*
 * Keeps one entry for each living disabler in a multiset that the whole process shares.
 * Constructors add an entry and destructors take one away; the one that leaves none for its
 * container requests the synchronisation.
 */
#include "nodes/sidebar/SidebarUpdateDisabler.h"

#include <mutex>
#include <set>

#include "events/tasks/TaskKinds.h"
#include "nodes/Node.h"

namespace {

struct Suspensions {
  std::mutex lock;
  std::multiset<const TNode*> containers;  // once for each disabler; guarded by lock
};

Suspensions& TheSuspensions() {
  static auto& suspensions = *new Suspensions;
  return suspensions;
}

}  // namespace

TSidebarUpdateDisabler::TSidebarUpdateDisabler(TNodePtr container)
    : fContainer(std::move(container)) {
  Suspensions& suspensions = TheSuspensions();
  const std::lock_guard guard(suspensions.lock);
  suspensions.containers.insert(fContainer.get());
}

TSidebarUpdateDisabler::~TSidebarUpdateDisabler() {
  {
    Suspensions& suspensions = TheSuspensions();
    const std::lock_guard guard(suspensions.lock);
    // Erasing by iterator removes a single entry. Erasing by value would also end the suspensions
    // of the container's other disablers.
    suspensions.containers.erase(suspensions.containers.find(fContainer.get()));
    if (suspensions.containers.contains(fContainer.get())) return;
  }
  // Requested outside the lock, which the container's task may need for IsSuspended.
  if (fContainer) fContainer->RequestInternalTask(kTaskSynchronize);
}

bool TSidebarUpdateDisabler::IsSuspended(const TNodePtr& container) {
  Suspensions& suspensions = TheSuspensions();
  const std::lock_guard guard(suspensions.lock);
  return suspensions.containers.contains(container.get());
}
