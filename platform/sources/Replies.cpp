/*
 * Carries the notices of a source to a listener of the library through a Relay, which holds them
 * until it is opened and delivers them on its queue. The source gets a function that owns the
 * relay, while the caller gets a token whose end closes it.
 */
#include "platform/sources/Replies.h"

#include <cerrno>
#include <mutex>

#include "platform/threads/Dispatch.h"

namespace {

// Notices that come while one is waiting for the queue are merged with it: all say "ask again".
class Relay : public std::enable_shared_from_this<Relay> {
 public:
  void Open(tamsket::Notice notice) {
    const std::lock_guard guard(fLock);
    fNotice = std::make_shared<const tamsket::Notice>(std::move(notice));
    // A notice posted before this point has only set fIsOwed. Without this line it would be lost,
    // and later ones would be merged into it.
    if (fIsOwed) Schedule();
  }

  void Post() {
    const std::lock_guard guard(fLock);
    if (!std::exchange(fIsOwed, true) && fNotice) Schedule();
  }

  void Close() {
    std::shared_ptr<const tamsket::Notice> notice;  // what it captured goes outside the lock
    const std::lock_guard guard(fLock);
    notice.swap(fNotice);
  }

 private:
  void Schedule() {
    fQueue->async([self = shared_from_this()] { self->Deliver(); });
  }

  void Deliver() {
    std::unique_lock guard(fLock);
    // Cleared before the call, so that a notice arriving while the listener runs schedules another
    // delivery.
    fIsOwed = false;
    const std::shared_ptr<const tamsket::Notice> notice = fNotice;
    guard.unlock();
    if (notice) (*notice)();
  }

  const TRef<DispatchQueue*> fQueue = DispatchQueue::make("Source notices");
  std::mutex fLock;
  std::shared_ptr<const tamsket::Notice> fNotice;  // null unless open; guarded by fLock
  bool fIsOwed = false;                            // guarded by fLock
};

struct RelayedWatch {
  // The body runs before the members go, so the relay is closed before the source's watch ends.
  ~RelayedWatch() { relay->Close(); }

  const std::shared_ptr<Relay> relay = std::make_shared<Relay>();
  tamsket::Token sourceWatch;
};

}  // namespace

tamsket::Failure UnansweredFailure() {
  return {tamsket::Failure::Kind::Posix, EIO, "The source dropped the request."};
}

tamsket::Token RelayNotices(const std::function<tamsket::Token(tamsket::Notice)>& watch,
                            tamsket::Notice notice) {
  auto token = std::make_shared<RelayedWatch>();
  token->sourceWatch = AskSource([&] { return watch([relay = token->relay] { relay->Post(); }); });
  token->relay->Open(std::move(notice));
  return token;
}
