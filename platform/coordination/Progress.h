// How far a piece of work has come, and the means to cancel or pause it.
//
// "indeterminate", "fractionCompleted", "pausable" and "cancellable" can be observed (Observing.h).
// A progress that names a file can be published to the subscribers of the file's folder. That goes
// no further than this process. Any thread may call; handlers and observers run without a lock.
#pragma once

#include <functional>
#include <mutex>

#include "platform/items/URL.h"
#include "platform/objects/Collections.h"

inline ZvString* const ZvProgressIndeterminateKeyPath = "indeterminate"_qk;
inline ZvString* const ZvProgressFractionCompletedKeyPath = "fractionCompleted"_qk;
inline ZvString* const ZvProgressPausableKeyPath = "pausable"_qk;
inline ZvString* const ZvProgressCancellableKeyPath = "cancellable"_qk;

inline ZvString* const ZvProgressKindFile = "ZvProgressKindFile"_qk;

// Keys of the user information.
inline ZvString* const ZvProgressFileURLKey = "ZvProgressFileURLKey"_qk;
inline ZvString* const ZvProgressPhysicalFileURLKey = "ZvProgressPhysicalFileURLKey"_qk;
inline ZvString* const ZvProgressFileDownloadingSourceURLKey =
    "ZvProgressFileDownloadingSourceURLKey"_qk;
inline ZvString* const ZvProgressFileOperationKindKey = "ZvProgressFileOperationKindKey"_qk;
inline ZvString* const ZvProgressFileTotalCountKey = "ZvProgressFileTotalCountKey"_qk;
inline ZvString* const ZvProgressFileIconKey = "ZvProgressFileIconKey"_qk;
inline ZvString* const ZvProgressEstimatedTimeKey = "ZvProgressEstimatedTimeKey"_qk;  // seconds

// Values of ZvProgressFileOperationKindKey.
inline ZvString* const ZvProgressFileOperationKindCopying = "ZvProgressFileOperationKindCopying"_qk;
inline ZvString* const ZvProgressFileOperationKindUploading =
    "ZvProgressFileOperationKindUploading"_qk;
inline ZvString* const ZvProgressFileOperationKindDownloading =
    "ZvProgressFileOperationKindDownloading"_qk;
inline ZvString* const ZvProgressFileOperationKindPeerToPeer =
    "ZvProgressFileOperationKindPeerToPeer"_qk;

class ZvProgress final : public ZvObject {
 public:
  using Handler = std::function<void()>;
  // Hears of a published progress, and returns what is to run when it is withdrawn; that may be
  // empty.
  using PublishingHandler = std::function<Handler(ZvProgress*)>;

  // Neither cancellable nor pausable at first.
  static TRef<ZvProgress*> withTotalUnitCount(int64_t total);

  int64_t totalUnitCount() const { return state().total; }
  int64_t completedUnitCount() const { return state().completed; }
  void setTotalUnitCount(int64_t total);
  void setCompletedUnitCount(int64_t completed);
  void setUnitCounts(int64_t completed,
                     int64_t total);  // observers never see one without the other

  // While the total is not above 0 or the completed count is negative. The fraction is then 0.
  bool isIndeterminate() const { return state().isIndeterminate(); }
  double fractionCompleted() const { return state().fraction(); }  // from 0 to 1

  TRef<QkStringRef> kind() const;  // null when it has none
  void setKind(QkStringRef kind);
  TRef<QkDictionaryRef> userInfo() const;                     // immutable; never null
  void setUserInfoObject(ZvObject* object, QkStringRef key);  // null removes the entry

  // These two only tell a user interface what to offer: `cancel` and `pause` work without them.
  bool isCancellable() const { return state().isCancellable; }
  bool isPausable() const { return state().isPausable; }
  void setCancellable(bool cancellable);
  void setPausable(bool pausable);

  // The first call runs the handler, on the caller's thread. A handler that is set later runs at
  // once.
  void cancel() { raise(fCancel); }
  void pause() { raise(fPause); }
  bool isCancelled() const { return isRaised(fCancel); }
  bool isPaused() const { return isRaised(fPause); }
  void setCancellationHandler(Handler handler) { setHandler(fCancel, std::move(handler)); }
  void setPausingHandler(Handler handler) { setHandler(fPause, std::move(handler)); }

  // Publishes it for the file that the user information names now, and holds it until it is
  // withdrawn. Doing either twice changes nothing.
  void publish();
  void unpublish();
  // No publisher waits for its subscribers.
  void acknowledgeWithSuccess(bool) {}

  // The handler hears of every progress of an item directly in the folder, also of those published
  // earlier. All handlers of all subscribers run on one serial queue.
  static TRef<ZvObject*> addSubscriberForFileURL(QkURLRef folder, PublishingHandler handler);
  // No publishing handler begins after this. The unpublishing handlers that are still owed run on
  // the queue; this does not wait for them.
  static void removeSubscriber(ZvObject* subscriber);

  TRef<ZvObject*> valueForKey(std::string_view key) const override;
  std::string description() const override;  // the counts: safe to log

 private:
  struct State {
    int64_t total = 0;
    int64_t completed = 0;
    bool isCancellable = false;
    bool isPausable = false;

    bool isIndeterminate() const { return total <= 0 || completed < 0; }
    double fraction() const;
  };
  struct Request {
    bool isRaised = false;
    Handler handler;
  };

  explicit ZvProgress(int64_t total);

  State state() const;
  template <class Change>
  void changeCounts(const Change& change);
  void changeFlag(QkStringRef key, bool State::*flag, bool value);
  void raise(Request& request);
  bool isRaised(const Request& request) const;
  void setHandler(Request& request, Handler handler);

  mutable std::mutex fLock;  // guards all of these
  State fState;
  Request fCancel;
  Request fPause;
  TRef<QkStringRef> fKind;
  TRef<QkDictionaryRef> fUserInfo;
};
