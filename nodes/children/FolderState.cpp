/*
 * Keeps the observers and the query that belong to one folder, and passes requests for kernel
 * notifications to its owner as internal tasks. The fields are read and replaced under one lock,
 * but observers are started and stopped outside it, so foreign code does not run while it is held.
 * Start therefore checks again at its end whether its observer is still wanted.
 */
#include "nodes/children/FolderState.h"

#include <mutex>
#include <utility>

#include "nodes/Node.h"
#include "nodes/providers/CloudObservers.h"

// Returns a copy, so the caller's own reference keeps the object alive after the lock is released.
template <class T>
T TFolderState::Guarded(const T& field) const {
  const std::lock_guard guard(fLock);
  return field;
}

// The old value is released by the caller, outside the lock.
template <class T>
T TFolderState::Exchange(T& field, T value) {
  const std::lock_guard guard(fLock);
  return std::exchange(field, std::move(value));
}

TFolderState::~TFolderState() {
  ClearGlimmarkAttributeQuery();
}

void TFolderState::SubscribeWithKQueue() const {
  fOwner.RequestInternalTask(kTaskSubscribeWithKQueue);
}

void TFolderState::UnsubscribeWithKQueue() const {
  fOwner.RequestInternalTask(kTaskUnsubscribeWithKQueue);
}

// Hands the former subscriber back to the caller.
TRef<ZvObject*> TFolderState::SetZvProgressSubscriber(TRef<ZvObject*> subscriber) {
  return Exchange(fZvProgressSubscriber, std::move(subscriber));
}

TRef<PwQueryRef> TFolderState::GlimmarkAttributeQuery() const {
  return Guarded(fGlimmarkAttributeQuery);
}

void TFolderState::SetGlimmarkAttributeQuery(TRef<PwQueryRef> query) {
  Exchange(fGlimmarkAttributeQuery, std::move(query));
}

void TFolderState::ClearGlimmarkAttributeQuery() {
  // LATER(searches): stop the query, and end the owner's observation of its two notifications.
  SetGlimmarkAttributeQuery(nullptr);
}

std::shared_ptr<ICloudStatusObserver> TFolderState::OstrelStatusObserver() const {
  return Guarded(fOstrelStatusObserver);
}

// Tells whether the observer changed. The argument is copied, not moved, because it is compared
// afterwards.
bool TFolderState::SetOstrelStatusObserver(std::shared_ptr<ICloudStatusObserver> observer) {
  return Exchange(fOstrelStatusObserver, observer) != observer;
}

std::shared_ptr<ICollectionObserver> TFolderState::GetCollectionStatusObserver() const {
  return Guarded(fCollectionStatusObserver);
}

// An observer that is there is stopped before it starts anew; a restart also resets its error. A
// restart without an observer does nothing.
void TFolderState::StartCollectionStatusObserver(YBItemCollection* collection,
                                                 const TNodePtr& parent, DispatchQueue* queue,
                                                 bool restart) {
  std::shared_ptr<ICollectionObserver> observer = GetCollectionStatusObserver();
  if (observer) {
    observer->stopObserving();
    if (restart) observer->resetError();
  } else {
    ICloudObservers* const cloud = gCloudObservers;
    if (restart || !cloud) return;
    // Made without the lock, so two threads may each make one. The first to be stored is used by
    // both, and the other is dropped.
    const std::shared_ptr<ICollectionObserver> made = cloud->MakeCollectionObserver();
    const std::lock_guard guard(fLock);
    if (!fCollectionStatusObserver) fCollectionStatusObserver = made;
    observer = fCollectionStatusObserver;
  }
  observer->startObserving(collection, parent, queue);

  // Whoever cleared the observer or removed the folder meanwhile may have stopped it too early.
  if (GetCollectionStatusObserver() != observer || fOwner.IsRemoved()) observer->stopObserving();
}

// Stops the observer but keeps it, so a later start uses it again. The answer tells whether there
// was one, not whether it was running.
bool TFolderState::StopCollectionStatusObserver() {
  const std::shared_ptr<ICollectionObserver> observer = GetCollectionStatusObserver();
  if (observer) observer->stopObserving();
  return observer != nullptr;
}

// Takes the observer out first, so a start that is under way sees that it is gone and stops it
// too.
void TFolderState::ClearCollectionStatusObserver() {
  if (const auto observer = Exchange(fCollectionStatusObserver, {})) observer->stopObserving();
}
