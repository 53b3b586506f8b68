// Claims on items that are about to be read or written.
//
// Programs on this machine do not present their files to each other, so claims never wait for one
// another. Only a read of an item whose contents a provider still holds waits, until they are on
// the disk. Every call runs its accessor once on the caller's thread and returns null, or returns
// an error without running it. Any thread may call.
#pragma once

#include <condition_variable>
#include <functional>
#include <mutex>
#include <span>

#include "platform/items/URL.h"
#include "platform/objects/Error.h"

enum ZvFileCoordinatorReadingOptions : unsigned long {
  ZvFileCoordinatorReadingWithoutChanges = 1,
  ZvFileCoordinatorReadingDeep = 0x20000,  // of a folder, everything in it must be on the disk too
  ZvFileCoordinatorReadingForPlaceholder = 0x40000,
};

// They tell what the writer means to do. No write waits, whichever is given.
enum ZvFileCoordinatorWritingOptions : unsigned long {
  ZvFileCoordinatorWritingForDeleting = 1,
  ZvFileCoordinatorWritingForMoving = 2,
  ZvFileCoordinatorWritingForMerging = 4,
};

class ZvFileCoordinator final : public ZvObject {
 public:
  // An accessor gets the URL to work with. That is the caller's own, unless the contents had to be
  // fetched: then it is a new one that knows no old values, and names the item, not its
  // placeholder.
  using Accessor = std::function<void(QkURLRef)>;
  using PairAccessor = std::function<void(QkURLRef first, QkURLRef second)>;
  using Relinquish = std::function<void()>;
  using LastingAccessor = std::function<void(QkURLRef, Relinquish)>;

  static TRef<ZvFileCoordinator*> make();

  TRef<QkStringRef> purposeIdentifier() const;
  void setPurposeIdentifier(QkStringRef identifier);

  // Claims that last while the accessor runs.
  TRef<QkErrorRef> coordinateReadingItemAtURL(QkURLRef url, unsigned long options,
                                              const Accessor& accessor);
  TRef<QkErrorRef> coordinateWritingItemAtURL(QkURLRef url, unsigned long options,
                                              const Accessor& accessor);
  TRef<QkErrorRef> coordinateWritingItemAtURL(QkURLRef first, unsigned long firstOptions,
                                              QkURLRef second, unsigned long secondOptions,
                                              const PairAccessor& accessor);

  // A read without changes for a caller whom nobody can cancel: when the contents have not come
  // within gSourceTimeLimit, the coordinator is cancelled.
  TRef<QkErrorRef> coordinateReadingWithinLimit(
      QkURLRef url, const Accessor& accessor = [](QkURLRef) {});

  // Claims that last until the block that the accessor was given is called.
  TRef<QkErrorRef> _coordinateReadingItemAtURL(QkURLRef url, unsigned long options,
                                               const LastingAccessor& accessor);
  TRef<QkErrorRef> _coordinateWritingItemAtURL(QkURLRef url, unsigned long options,
                                               const LastingAccessor& accessor);
  TRef<QkErrorRef> prepareForReadingItemsAtURLs(std::span<const QkURLRef> reading,
                                                unsigned long readingOptions,
                                                std::span<const QkURLRef> writing,
                                                unsigned long writingOptions,
                                                const std::function<void(Relinquish)>& accessor);

  // Nobody presents files, so nobody is told: other programs learn of a move from the disk.
  void itemAtURLDidMoveToURL(QkURLRef, QkURLRef) {}

  // Ends the claims that wait, and fails all later ones, with an error that means "cancelled".
  void cancel();

 private:
  ZvFileCoordinator() = default;

  TRef<QkErrorRef> errorIfCancelled() const;
  // Waits until the item's contents are on the disk, and sets `url` to what the accessor gets.
  TRef<QkErrorRef> awaitContents(TRef<QkURLRef>& url, unsigned long options);

  mutable std::mutex fLock;
  std::condition_variable fChanged;  // by a cancellation or a source's answer
  TRef<QkStringRef> fPurpose;        // guarded by fLock
  bool fIsCancelled = false;         // guarded by fLock
};
