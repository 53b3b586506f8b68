// What keeps nodes current with cloud drives, file providers and media devices, as the graph sees
// it. The observers stand in a higher folder. While none are installed, the containers of domains,
// devices and libraries are empty, and populated at once.
//
// Any thread may call, but never under a lock: an observer calls its source and the graph. Whoever
// holds an observer stops it when its node is removed. An observer holds its node weakly.
#pragma once

#include <atomic>
#include <memory>
#include <vector>

#include "platform/sources/ItemCollection.h"
#include "platform/sources/MediaDevice.h"
#include "platform/sources/ProviderDomain.h"
#include "platform/sources/ProviderItem.h"

class DispatchQueue;
class TNodePtr;

// Attaches the items of a provider's collection to a folder and its children. The folder's children
// list holds it.
class ICollectionObserver {
 public:
  virtual ~ICollectionObserver() = default;

  // The collection may be null. Its reports are handled on the queue.
  virtual void startObserving(YBItemCollection* collection, const TNodePtr& folder,
                              DispatchQueue* queue) = 0;
  virtual void stopObserving() = 0;  // it can be started again

  virtual std::vector<TRef<YBItem*>> ybItems() = 0;
  virtual bool isPopulated() const = 0;  // the collection has reported
  // Attaches all items again, for children that came after their items did.
  virtual void updateNodesYBItemsFromCollection() = 0;

  virtual TRef<QkErrorRef> ybError() const = 0;  // the last that the collection reported, or null
  virtual void resetError() = 0;
};

// Keeps the list of the provider domains that are shown. The external registration of their
// container holds it, and starts it once it is stored there.
class IProvidersObserver {
 public:
  virtual ~IProvidersObserver() = default;

  virtual void startObserving() = 0;
  virtual void stopObserving() = 0;

  virtual YBProviderDomain::List providers() const = 0;
  virtual bool firstUpdateReceived() const = 0;
  // Adds the domain only before the first update. Answers the list either way.
  virtual YBProviderDomain::List providersByAddingProviderIfNeeded(YBProviderDomain* domain) = 0;

  virtual void collectionSynched() = 0;  // the container has a child for each domain
  virtual bool populated() const = 0;    // that was said at least once
  virtual void blockUntilPopulated() = 0;
};

// Keeps the list of the attached media devices. It is held and started like the one above.
class IDevicesObserver {
 public:
  virtual ~IDevicesObserver() = default;

  virtual void startObserving() = 0;
  virtual void stopObserving() = 0;

  virtual std::vector<TRef<DruvDevice*>> chorviaDevices() const = 0;
  virtual TRef<ZvObject*> copyCollection() const = 0;  // null while it is stopped
};

// Writes the state that the cloud drive reports into the records of a folder's children. The
// folder's children list holds it; it stops when it is destroyed.
class ICloudStatusObserver {
 public:
  virtual ~ICloudStatusObserver() = default;

  virtual void UpdateNodesFromResults() = 0;  // later, and for all children
};

class ICloudObservers {
 public:
  virtual ~ICloudObservers() = default;

  // The folder's switch was turned (TNode::SetShouldSyncUbiquityAttributes). Threads may overtake
  // each other, so the observation begins or ends by the value that the switch has then.
  virtual void CloudSwitchChanged(const TNodePtr& folder) = 0;
  // Ends the observation now.
  virtual void UnRegisterForUbiquityAttributes(const TNodePtr& folder) = 0;

  // None of them is started.
  virtual std::shared_ptr<ICollectionObserver> MakeCollectionObserver() = 0;
  virtual std::shared_ptr<IProvidersObserver> MakeProvidersObserver(const TNodePtr& container) = 0;
  virtual std::shared_ptr<IDevicesObserver> MakeDevicesObserver(const TNodePtr& container) = 0;
};

// Null when there are none. What is installed is never destroyed.
// LATER(cloud observers): set this when the library opens.
inline std::atomic<ICloudObservers*> gCloudObservers = nullptr;
