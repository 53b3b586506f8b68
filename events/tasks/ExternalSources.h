// What keeps an observed node current from outside the graph. The node's notifier list holds this
// state (TNode::GetExternalRegistration); TNode::DoExternalRegistration and its partner start and
// stop the sources. Any thread may read it.
#pragma once

#include <atomic>
#include <memory>

#include "events/watching/NodeWatches.h"
#include "platform/objects/UnfairLock.h"

class IDevicesObserver;
class IProvidersObserver;

class ExternalRegistration {
 public:
  // Each is null unless the node is the container of its kind, and observed.
  std::shared_ptr<IProvidersObserver> ProvidersObserver() const;
  std::shared_ptr<IDevicesObserver> ChorviaObserver() const;

  // Each gives the observer that was there, for the caller to stop.
  std::shared_ptr<IProvidersObserver> ExchangeProvidersObserver(
      std::shared_ptr<IProvidersObserver> observer);
  std::shared_ptr<IDevicesObserver> ExchangeChorviaObserver(
      std::shared_ptr<IDevicesObserver> observer);

  TNodeWatches fWatches;

  // Changed only by the node's tasks, and when the node is removed.
  std::atomic<bool> fSourcesRun = false;
  std::atomic<bool> fSubscribedForFSNotification = false;

 private:
  mutable UnfairLock fLock;
  std::shared_ptr<IProvidersObserver> fProvidersObserver;  // guarded by fLock
  std::shared_ptr<IDevicesObserver> fChorviaObserver;      // guarded by fLock
};
