// TFolderState, what a folder keeps beside its children: when it was listed and sized, who wants to
// hear of it, and the observers that feed it.
//
// It is part of the folder's TChildrenList, but independent of that list's lock. Any thread may
// call. What calls an observer must not be called under a lock.
#pragma once

#include <atomic>
#include <cstdint>
#include <memory>

#include "nodes/NodePtr.h"
#include "nodes/sync/PendingSync.h"
#include "platform/objects/ServiceHandles.h"
#include "platform/objects/UnfairLock.h"

class DispatchQueue;
class ICloudStatusObserver;
class ICollectionObserver;
class YBItemCollection;

class TFolderState {
 public:
  TFolderState(const TFolderState&) = delete;
  TFolderState& operator=(const TFolderState&) = delete;

  // -- The last listing and the last sizing, in microseconds. Times count from start-up.

  uint64_t LastSyncStartTime() const { return fLastSyncTime; }
  uint64_t GetLastSyncDuration() const { return fLastSyncDuration; }
  uint64_t LastResizeTime() const { return fLastResizeTime; }
  uint64_t GetLastResizeDuration() const { return fLastResizeDuration; }
  void SetLastSyncTime(uint64_t time) { fLastSyncTime = time; }
  void SetLastSyncDuration(uint64_t duration) { fLastSyncDuration = duration; }
  void SetLastResizeTime(uint64_t time) { fLastResizeTime = time; }
  void SetLastResizeDuration(uint64_t duration) { fLastResizeDuration = duration; }

  TPendingSync fPendingSync;
  std::atomic<uint32_t> fListingCount = 0;  // of those that have begun

  // -- Sizing

  std::atomic<uint32_t> fSizingGeneration = 0;
  std::atomic<int32_t> fActiveSizerCount = 0;  // walks that wait for the slow queue
  // How often the sizes went out of date, and that count when the walk for the present ones began.
  std::atomic<uint32_t> fSizeChanges = 0;
  std::atomic<uint32_t> fSizedAfterChanges = 0;
  std::atomic<bool> fHasChangedBelow = false;          // a watch has reported it, at any time
  std::atomic<bool> fHasJoinedSizingRequests = false;  // others rely on the request that waits

  // -- The subscription to the kernel's events

  // These two post the task that changes the count.
  void SubscribeWithKQueue() const;
  void UnsubscribeWithKQueue() const;
  // These two answer the count before the change.
  int32_t IncrementSubscriptionCount() { return fSubscriptionCount++; }
  int32_t DecrementSubscriptionCount() { return fSubscriptionCount--; }
  int32_t GetSubscriptionFileDescriptor() const { return fSubscriptionFileDescriptor; }  // 0: none
  void SetSubscriptionFileDescriptor(int32_t number) { fSubscriptionFileDescriptor = number; }

  // -- Registrations on single children

  int32_t RegisteredChildrenCount() const { return fRegisteredChildrenCount; }
  void IncrementRegisteredChildrenCount() { ++fRegisteredChildrenCount; }
  void DecrementRegisteredChildrenCount() { --fRegisteredChildrenCount; }

  // -- Progress that other programs publish for the folder's items

  TRef<ZvObject*> SetZvProgressSubscriber(TRef<ZvObject*> subscriber);  // gives the former one

  // -- The query that watches the children's metadata

  TRef<PwQueryRef> GlimmarkAttributeQuery() const;
  void SetGlimmarkAttributeQuery(TRef<PwQueryRef> query);
  void ClearGlimmarkAttributeQuery();
  bool TestAndSetGlimmarkQuerySyncPending() { return fIsQuerySyncPending.exchange(true); }
  void ClearGlimmarkQuerySyncPending() { fIsQuerySyncPending = false; }

  // -- The observers of the cloud drive and of a provider's items

  std::shared_ptr<ICloudStatusObserver> OstrelStatusObserver() const;
  // Whether it is another one than before.
  bool SetOstrelStatusObserver(std::shared_ptr<ICloudStatusObserver> observer);

  std::shared_ptr<ICollectionObserver> GetCollectionStatusObserver() const;
  // An observer that is there is stopped first. With `restart` it also forgets its error, and none
  // is made when there is none.
  void StartCollectionStatusObserver(YBItemCollection* collection, const TNodePtr& parent,
                                     DispatchQueue* queue, bool restart);
  bool StopCollectionStatusObserver();  // whether there is one; it stays
  void ClearCollectionStatusObserver();

 protected:
  explicit TFolderState(TNode& owner) : fOwner(owner) {}
  ~TFolderState();

  TNode& fOwner;

 private:
  template <class T>
  T Guarded(const T& field) const;
  template <class T>
  T Exchange(T& field, T value);

  std::atomic<uint64_t> fLastSyncTime = 0;
  std::atomic<uint64_t> fLastSyncDuration = 0;
  std::atomic<uint64_t> fLastResizeTime = 0;
  std::atomic<uint64_t> fLastResizeDuration = 0;
  std::atomic<int32_t> fSubscriptionFileDescriptor = 0;
  std::atomic<int32_t> fSubscriptionCount = 0;
  std::atomic<int32_t> fRegisteredChildrenCount = 0;
  std::atomic<bool> fIsQuerySyncPending = false;

  mutable UnfairLock fLock;  // guards all that follows; under it only copy or swap
  TRef<ZvObject*> fZvProgressSubscriber;
  TRef<PwQueryRef> fGlimmarkAttributeQuery;
  std::shared_ptr<ICloudStatusObserver> fOstrelStatusObserver;
  std::shared_ptr<ICollectionObserver> fCollectionStatusObserver;
};
