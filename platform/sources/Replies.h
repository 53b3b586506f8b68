// What stands between a source and the library's callbacks, so that no source can make one run
// twice, never, or at a moment when its owner is not ready.
#pragma once

#include <atomic>
#include <chrono>
#include <functional>
#include <memory>
#include <type_traits>
#include <utility>
#include <variant>

#include "tamsket/Sources.h"

// How long the library waits for a source that does not answer. Tests shorten it.
inline std::atomic<std::chrono::nanoseconds> gSourceTimeLimit{std::chrono::seconds(10)};

// What a reply that was destroyed uncalled counts as, and so does an exception.
tamsket::Failure UnansweredFailure();

// Makes a call of a source, and answers `otherwise` when that throws. Sources are called on queues
// too, where an exception would end the process.
template <class Call, class Result = std::invoke_result_t<Call>>
Result AskSource(const Call& call, std::type_identity_t<Result> otherwise = {}) {
  try {
    return call();
  } catch (...) {
    return otherwise;
  }
}

// Puts one question to a source through `ask`, and returns the token of that work. `reply` is
// called exactly once: with the first answer, or with a failure when the source throws or lets its
// last copy of the reply go uncalled.
template <class T>
tamsket::Token AskOnce(const std::function<tamsket::Token(tamsket::Reply<T>)>& ask,
                       tamsket::Reply<T> reply) {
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
  const auto replyOnce = [once = std::make_shared<Once>(std::move(reply))](
                             const std::variant<T, tamsket::Failure>& answer) {
    if (const tamsket::Reply<T> first = once->Take()) first(answer);
  };
  try {
    return ask(replyOnce);
  } catch (...) {
    replyOnce(UnansweredFailure());
    return nullptr;
  }
}

// Begins a watch through `watch` and passes its notices on to `notice`, one at a time on a queue.
// None runs before `watch` has returned, and none begins after the token is dropped. Dropping it
// does not wait for one that is under way, so `notice` must own what it uses.
tamsket::Token RelayNotices(const std::function<tamsket::Token(tamsket::Notice)>& watch,
                            tamsket::Notice notice);
