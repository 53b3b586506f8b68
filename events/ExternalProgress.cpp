/*
 * Carries progress that is published for files over into the progress map. Subscribing a folder
 * installs Follow, which is called for a publication and returns the block to call at its
 * withdrawal. The first subscriber to hear of a progress makes a TFileProgress, and the last to
 * hear of its withdrawal ends it. Begin, Update and End run on the progress dispatch queue, which
 * must run them one at a time and in order, since the observers and flags have no lock.
 */
#include "events/ExternalProgress.h"

#include <unordered_map>

#include "foundation/KeyValueObserver.h"
#include "foundation/Preferences.h"
#include "fsinfo/providers/ProviderDomains.h"
#include "nodes/children/ChildrenList.h"
#include "nodes/properties/ProgressMap.h"
#include "platform/coordination/Progress.h"
#include "platform/threads/Dispatch.h"

namespace {

ZvString* const kObservedKeys[] = {ZvProgressIndeterminateKeyPath,
                                   ZvProgressFractionCompletedKeyPath, ZvProgressPausableKeyPath,
                                   ZvProgressCancellableKeyPath};

// Hands a cancellation on to the published progress. One that cannot be cancelled at that moment
// is left running.
class TExternalOperationCanceller final : public IProgressCanceller {
 public:
  explicit TExternalOperationCanceller(ZvProgress* progress) : fProgress(progress) {}
  void CancelTaskForProgress(bool) override {
    if (fProgress->isCancellable()) fProgress->cancel();
  }

 private:
  const TRef<ZvProgress*> fProgress;
};

// Takes a snapshot of the progress: 5 of 10 units give the fraction 0.5 and 50 percent. Without an
// estimated time in the user info, the estimate is 0.
TProgressInfo Read(const ZvProgress& progress) {
  const TRef<QkDictionaryRef> info = progress.userInfo();
  const double fraction = progress.fractionCompleted();
  const bool isPeerToPeer = QkEqual(info->objectForKey(ZvProgressFileOperationKindKey),
                                    ZvProgressFileOperationKindPeerToPeer);
  const auto seconds = obix_cast<ZvNumber>(info->objectForKey(ZvProgressEstimatedTimeKey));
  return {
      .state = fraction == 1 || progress.isCancelled() ? kNodeInlineProgressEnded
                                                       : kNodeInlineProgressRunning,
      .whole = {progress.totalUnitCount(), progress.completedUnitCount(),
                static_cast<float>(100 * fraction)},
      .timeEstimate = seconds ? static_cast<float>(seconds->doubleValue()) : 0,
      .canCancel = progress.isCancellable(),
      .canPause = progress.isPausable(),
      .operationType =
          isPeerToPeer ? kNodeInlineProgressSkimletOperation : kNodeInlineProgressCopyOperation,
  };
}

// One published progress of a file, from its publication to its end. The file is the one that it
// named at first, whatever it names later.
class TFileProgress : public std::enable_shared_from_this<TFileProgress> {
 public:
  // A placeholder has a file of its own, and shows the progress of the item that it stands for.
  TFileProgress(ZvProgress* progress, QkURLRef item, QkURLRef file)
      : fProgress(progress), fURL(file), fPath(item->path()) {}

  // Observes before it reads, so that a change in between leads to an update and is not missed.
  void Begin() {
    for (ZvString* const key : kObservedKeys) {
      // The observers belong to this object, so a strong reference in their block would be a cycle
      // that keeps both alive.
      TKeyValueObserver::StartObserving(
          fObservers, fProgress.get(), key,
          [weak = weak_from_this()] {
            if (const auto self = weak.lock()) self->UpdateLater();
          },
          /*options=*/0);
    }
    // Read's state is replaced, since a record begins as started at 0 percent and as running at,
    // say, 40. Only this first record carries the image and the canceller.
    TProgressInfo info = Read(*fProgress);
    info.state =
        info.whole.percentage == 0 ? kNodeInlineProgressStarted : kNodeInlineProgressRunning;
    info.image = const_cast<ZvObject*>(
        static_cast<const ZvObject*>(fProgress->userInfo()->objectForKey(ZvProgressFileIconKey)));
    info.canceller = std::make_shared<TExternalOperationCanceller>(fProgress.get());
    // With its observers cleared, a progress that was turned away stays silent: UpdateLater and
    // End both take an empty list as the sign that there is nothing to show.
    if (!TProgressMap::AddProgressForPath(info, fPath))
      return fObservers.clear();  // another is shown for the file
    const TNodePtr node = TProgressMap::NodeAt(fURL.get());
    fNode = TWeakNodePtr(node);
    TProgressMap::PostProgressChange(node);
  }

  // A progress that Update has already finished only posts a change, and one that was never shown
  // does nothing. Any other is closed at 100 percent, even if it was withdrawn at 50.
  void End() {
    // By now, the record may be that of another.
    if (fHasFinished) return TProgressMap::PostProgressChange(fNode.Lock());
    if (fObservers.empty()) return;
    // An update that still waits on the queue then finds no observers, so none follows the end.
    fObservers.clear();
    Post({.state = kNodeInlineProgressEnded, .whole = {.percentage = 100}});
  }

 private:
  void Post(const TProgressInfo& info) const {
    TProgressMap::UpdateExternalProgress(fPath, fURL.get(), fNode.Lock(), info);
  }
  void Update() {
    const TProgressInfo info = Read(*fProgress);
    Post(info);
    if (info.state != kNodeInlineProgressEnded) return;
    // Tells End that the record is closed, so that End does not write over what the file shows by
    // then.
    fHasFinished = true;
    fObservers.clear();  // the file may get the progress of another
  }
  void UpdateLater() {
    // An observer may be called on whatever thread changes the progress, so the work moves to the
    // queue. The strong reference keeps this object alive until then.
    TProgressMap::GetProgressDispatchQueue()->async([self = shared_from_this()] {
      if (!self->fObservers.empty()) self->Update();
    });
  }

  const TRef<ZvProgress*> fProgress;
  const TRef<QkURLRef> fURL;
  const TString fPath;

  // For the progress queue.
  std::vector<TKeyValueObserver> fObservers;
  TWeakNodePtr fNode;  // its path may change
  bool fHasFinished = false;
};

// The placeholder of a copy shows the copy, and not the provider's upload of it.
bool IsOfPlaceholder(const QkDictionary& info, QkURLRef url) {
  const void* const kind = info.objectForKey(ZvProgressFileOperationKindKey);
  const bool isTransfer = QkEqual(kind, ZvProgressFileOperationKindUploading) ||
                          QkEqual(kind, ZvProgressFileOperationKindDownloading);
  // Only an upload or download without a source URL can be that of a placeholder; a download that
  // names its source is followed like other progress.
  if (!UseBaylineFramework() || !isTransfer ||
      info.objectForKey(ZvProgressFileDownloadingSourceURLKey))
    return false;
  const TNodePtr node = TProgressMap::NodeAt(url);
  return node && node->LowLevelIsLockFile();
}

// Two subscribers may hear of one progress, as while a folder is renamed and another takes its
// name.
struct TFollowed {
  // Keeps the progress itself alive too, so its address, which is the key of the map, cannot pass
  // to another progress while the entry exists.
  std::shared_ptr<TFileProgress> file;
  int subscribers = 0;
};

// For the queue on which all subscribers hear of progress.
std::unordered_map<ZvProgress*, TFollowed>& AllFollowed() {
  // Allocated once and never destroyed, so it outlasts handlers that run while the process exits.
  static auto& followed = *new std::unordered_map<ZvProgress*, TFollowed>;
  return followed;
}

// Returns null for a progress that is not followed, which then has no entry to give back at its
// withdrawal.
ZvProgress::Handler Follow(ZvProgress* progress) {
  const TRef<QkDictionaryRef> info = progress->userInfo();
  auto item = qk_cast<QkURLRef>(info->objectForKey(ZvProgressFileURLKey));
  auto file = UseStratafileFramework()
                  ? qk_cast<QkURLRef>(info->objectForKey(ZvProgressPhysicalFileURLKey))
                  : nullptr;
  // If just one of the two URLs is there, it serves as both. With neither, the progress is
  // ignored.
  if (!item) item = file;
  if (!file) file = item;
  if (!item || !QkEqual(progress->kind().get(), ZvProgressKindFile) || IsOfPlaceholder(*info, item))
    return nullptr;
  progress->acknowledgeWithSuccess(true);
  DispatchQueue* const queue = TProgressMap::GetProgressDispatchQueue();
  TFollowed& followed = AllFollowed()[progress];
  // A new entry starts at 0, so only the first subscriber makes the file progress. A second raises
  // the count to 2, and then the first withdrawal leaves 1 and ends nothing.
  if (followed.subscribers++ == 0) {
    followed.file = std::make_shared<TFileProgress>(progress, item, file);
    queue->async([file = followed.file] { file->Begin(); });
  }
  return [progress, queue] {
    // The entry is not checked for: a handler must run just once for the Follow that returned it.
    const auto found = AllFollowed().find(progress);
    if (--found->second.subscribers > 0) return;
    // Posted to the same queue as Begin, and so after it, however soon the withdrawal comes.
    queue->async([file = found->second.file] { file->End(); });
    AllFollowed().erase(found);
  };
}

// The new subscriber is in place before the former is removed, so a folder that is subscribed
// again has no gap between them.
void SetSubscriber(TNode& folder, TRef<ZvObject*> subscriber) {
  const auto former = folder.GetChildrenList()->SetZvProgressSubscriber(std::move(subscriber));
  if (former) ZvProgress::removeSubscriber(former.get());
}

}  // namespace

void SubscribeToPublishedProgress(TNode& folder) {
  const TRef<QkURLRef> url = folder.QkURL();
  if (!url || !folder.GetChildrenList()) return;
  SetSubscriber(folder, ZvProgress::addSubscriberForFileURL(url.get(), Follow));
  // Asked only once the subscriber is stored, since an earlier unsubscription would have found
  // nothing to remove.
  if (folder.IsRemoved()) UnsubscribeFromPublishedProgress(folder);  // it has left meanwhile
}

void UnsubscribeFromPublishedProgress(TNode& folder) {
  if (folder.GetChildrenList()) SetSubscriber(folder, nullptr);
}
