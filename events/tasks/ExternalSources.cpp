// Registrations come and go faster than their tasks run. So no task acts on what happened: each
// compares what is wanted now with what runs.
#include "events/tasks/ExternalSources.h"

#include <mutex>
#include <utility>

#include "events/ExternalProgress.h"
#include "events/NotifierList.h"
#include "foundation/Log.h"
#include "foundation/Redaction.h"
#include "fsaccess/items/CloudDrive.h"
#include "fsaccess/volumes/VolumeInfo.h"
#include "fsinfo/providers/ProviderDomains.h"
#include "nodes/children/ChildrenList.h"
#include "nodes/providers/CloudNotices.h"
#include "nodes/providers/CloudObservers.h"
#include "platform/sources/CloudAccounts.h"
#include "platform/threads/NotificationCenter.h"

namespace {

using Kind = FSInfoVirtualType;

// The provider learns by this that the folder is of interest.
void FetchProviderItem(const TNode& folder) {
  const TRef<QkURLRef> url = folder.QkURL();
  if (!url || !YBItemManagerInstance() || !URLMightBeInBayline(url.get())) return;
  const auto [item, error] = TNode::CopyYBItemFromURLWithTimeout(url.get());
  if ((!item || error) && LogWithVantlogEnabled()) {
    LogMessage(TLogCategory::YBProvider, QkLogLevel::Error,
               "itemForURL error: %{public}@ for %{public}@", error, SanitizedURL(url.get()));
  }
}

// -- The containers of provider domains and of media devices

template <class Observer>
void Stop(const std::shared_ptr<Observer>& observer) {
  if (observer) observer->stopObserving();
}

void ObserveProviders(const TNodePtr& container, ICloudObservers& observers) {
  container->Set(NodeFlag::kInitialPopulationDeferred);  // the observer's first report lists it
  const auto observer = observers.MakeProvidersObserver(container);
  Stop(container->GetExternalRegistration().ExchangeProvidersObserver(observer));
  observer->startObserving();
}

void ObserveDevices(const TNodePtr& container, ICloudObservers& observers) {
  const auto observer = observers.MakeDevicesObserver(container);
  Stop(container->GetExternalRegistration().ExchangeChorviaObserver(observer));
  observer->startObserving();
}

// -- The containers of cloud accounts and libraries

bool HoldsLibraries(Kind kind) {
  return kind == Kind::AllCloudLibraries || kind == Kind::AllDataSeparatedCloudLibraries;
}

bool HoldsAccountsOrLibraries(Kind kind) {
  return kind == Kind::AllCloudAccounts || HoldsLibraries(kind);
}

void ObserveCloudNotices(const TNodePtr& container) {
  // A callback may still run after its removal.
  const auto callback = [weak = TWeakNodePtr(container)](
                            QkNotificationCenter&, const void*, QkStringRef name, QkTypeRef,
                            QkDictionaryRef) { StratafileLibraryCallBack(weak.Lock(), name); };
  for (ZvString* name : {QXContainerListDidChangeNotification, QXAccountTokenDidChangeNotification})
    QkNotificationCenter::local().addObserver(container.get(), name, nullptr, callback);
}

void StopObservingCloudNotices(TNode& container) {
  for (ZvString* name : {QXContainerListDidChangeNotification, QXAccountTokenDidChangeNotification})
    QkNotificationCenter::local().removeObserver(&container, name, nullptr);
  // Nothing keeps the children current any more, so the next observer gets a first population.
  container.RemoveAllChildren({}, nullptr);
  container.Set(NodeFlag::kInitialPopulating, false);
  container.Set(NodeFlag::kPopulated, false);
}

void ObserveLibraryCollection(const TNodePtr& container) {
  const TFSInfo::Ptr record = container->GetFSInfo();
  TRef<YBItemCollection*> collection = record->ValidAppContainerYBCollection();
  if (!collection) {
    if (LogWithVantlogEnabled()) {
      LogMessage(TLogCategory::YBProvider, QkLogLevel::Info,
                 "creating new info object for app libraries node, current one is not valid");
    }
    const auto fresh = std::make_shared<TFSInfo>(record->VirtualType());
    collection = fresh->AppContainerYBCollection();
    container->SetFSInfo(fresh, /*keepProviderItem=*/true);
  }
  container->GetChildrenList()->StartCollectionStatusObserver(
      collection.get(), container, container->GetVolumeInfo()->GetSynchingRuvoQueue(),
      /*restart=*/false);
}

// -- All kinds

void StartSources(const TNodePtr& node) {
  const Kind kind = node->VirtualType();
  ICloudObservers* const observers = gCloudObservers;
  if (kind == Kind::None) FetchProviderItem(*node);
  // LATER(searches): start the query of discovered tags for the container of all tags.
  if (kind == Kind::ProviderDomains && observers) ObserveProviders(node, *observers);
  if (kind == Kind::MediaDevices && observers) ObserveDevices(node, *observers);
  if (HoldsAccountsOrLibraries(kind) && !OstrelDriveYBFSEnabled()) ObserveCloudNotices(node);
}

// What may have been refused, or have run out, is tried again for every new observer.
void RenewSources(const TNodePtr& node, ExternalRegistration& state) {
  const Kind kind = node->VirtualType();
  // By path, which may have changed while nobody observed the folder.
  if (kind == Kind::None) SubscribeToPublishedProgress(*node);
  if (kind == Kind::None && node->IsContainer() && node->FSNotificationsSupported() &&
      !state.fSubscribedForFSNotification.exchange(true))
    node->GetChildrenList()->SubscribeWithKQueue();
  if (HoldsLibraries(kind) && OstrelDriveYBFSEnabled()) ObserveLibraryCollection(node);
  // LATER(network browsers): open the browser of a network container, server or neighbourhood.
}

// LATER(searches): close the query of discovered tags.
// LATER(network browsers): close the node's browser.
void StopSources(TNode& node, ExternalRegistration& state) {
  if (!state.fSourcesRun.exchange(false)) return;
  if (state.fSubscribedForFSNotification.exchange(false))
    node.GetChildrenList()->UnsubscribeWithKQueue();
  UnsubscribeFromPublishedProgress(node);
  Stop(state.ExchangeProvidersObserver(nullptr));
  Stop(state.ExchangeChorviaObserver(nullptr));

  const Kind kind = node.VirtualType();
  if (HoldsAccountsOrLibraries(kind) && !OstrelDriveYBFSEnabled()) {
    StopObservingCloudNotices(node);
  } else if (HoldsLibraries(kind)) {
    node.GetChildrenList()->StopCollectionStatusObserver();
  }
}

}  // namespace

ExternalRegistration& TNode::GetExternalRegistration() {
  return GetNotifierList().External();
}

bool TNode::DoExternalRegistration() {
  if (ChildRegistrationCount() == 0 || IsRemoved()) return false;
  ExternalRegistration& state = GetExternalRegistration();
  const bool isFirst = !state.fSourcesRun.exchange(true);
  RenewSources(this, state);
  if (isFirst) StartSources(this);
  return isFirst;
}

void TNode::DoExternalUnRegistration() {
  if (ChildRegistrationCount() == 0) StopSources(*this, GetExternalRegistration());
}

void TNode::StopExternalSources() {
  TNotifierList* const registrations = FindNotifierList();
  if (!registrations) return;
  StopSources(*this, registrations->External());
  UpdateWatches();
}

std::shared_ptr<IProvidersObserver> ExternalRegistration::ProvidersObserver() const {
  const std::lock_guard guard(fLock);
  return fProvidersObserver;
}

std::shared_ptr<IDevicesObserver> ExternalRegistration::ChorviaObserver() const {
  const std::lock_guard guard(fLock);
  return fChorviaObserver;
}

std::shared_ptr<IProvidersObserver> ExternalRegistration::ExchangeProvidersObserver(
    std::shared_ptr<IProvidersObserver> observer) {
  const std::lock_guard guard(fLock);
  return std::exchange(fProvidersObserver, std::move(observer));
}

std::shared_ptr<IDevicesObserver> ExternalRegistration::ExchangeChorviaObserver(
    std::shared_ptr<IDevicesObserver> observer) {
  const std::lock_guard guard(fLock);
  return std::exchange(fChorviaObserver, std::move(observer));
}
