// What stands between a source and the library's callbacks, so that no source can make one run
// twice, never, or at a moment when its owner is not ready.
#pragma once

#include <atomic>
#include <chrono>
#include <functional>
#include <memory>
#include <utility>
#include <variant>

#include "tamsket/Sources.h"

// How long the library waits for a source that does not answer. Tests shorten it.
inline std::atomic<std::chrono::nanoseconds> gSourceTimeLimit{std::chrono::seconds(10)};

// What a reply that was destroyed uncalled counts as.
tamsket::Failure UnansweredFailure();

// A reply for a source that calls `reply` exactly once: with the first answer, or with a failure
// when its last copy goes uncalled.
template <class T>
tamsket::Reply<T> ReplyOnce(tamsket::Reply<T> reply) {
  struct Once {
    explicit Once(tamsket::Reply<T> wrapped) : fReply(std::move(wrapped)) {}
    ~Once() {
      if (fReply) fReply(UnansweredFailure());
    }
    // Empty for every caller but the first.
    tamsket::Reply<T> Take() {
      return fIsTaken.exchange(true) ? nullptr : std::exchange(fReply, {});
    }

    std::atomic<bool> fIsTaken = false;
    tamsket::Reply<T> fReply;  // belongs to who sets fIsTaken
  };
  return [once = std::make_shared<Once>(std::move(reply))](
             const std::variant<T, tamsket::Failure>& answer) {
    if (const tamsket::Reply<T> first = once->Take()) first(answer);
  };
}

// Begins a watch through `watch` and passes its notices on to `notice`, one at a time on a queue.
// None runs before `watch` has returned, and none begins after the token is dropped.
tamsket::Token RelayNotices(const std::function<tamsket::Token(tamsket::Notice)>& watch,
                            tamsket::Notice notice);
