#include "platform/sources/Replies.h"

#include <gtest/gtest.h>

#include <thread>

#include "platform/threads/Dispatch.h"

namespace {

using tamsket::Notice;
using tamsket::Token;

TEST(RepliesTest, ANoticeInsideTheRegisteringCallComesAfterItOnAnotherThread) {
  const TRef<DispatchSemaphore*> heard = DispatchSemaphore::make(0);
  std::atomic<bool> hasRegistered = false;
  const std::thread::id caller = std::this_thread::get_id();
  const auto watch = [&](const Notice& notice) {
    notice();
    hasRegistered = true;
    return Token();
  };
  const Token token = RelayNotices(watch, [&, heard] {
    EXPECT_TRUE(hasRegistered);
    EXPECT_NE(std::this_thread::get_id(), caller);
    heard->signal();
  });
  heard->wait();
}

TEST(RepliesTest, NoNoticeBeginsAfterItsTokenIsDropped) {
  const auto semaphore = [] { return DispatchSemaphore::make(0); };
  const TRef<DispatchSemaphore*> entered = semaphore(), resumed = semaphore(), gone = semaphore();
  Notice post;
  std::weak_ptr<void> sourceWatch;
  const auto watch = [&](Notice notice) {
    post = std::move(notice);
    const Token token = std::make_shared<int>();
    sourceWatch = token;
    return token;
  };
  std::atomic<int> calls = 0;
  Token signalsItsEnd(nullptr, [gone](void*) { gone->signal(); });
  Token token = RelayNotices(watch, [&, entered, resumed, end = std::move(signalsItsEnd)] {
    if (++calls > 1) return;
    entered->signal();
    resumed->wait();
  });

  post();
  entered->wait();
  post();  // waits behind the first
  token = nullptr;
  EXPECT_TRUE(sourceWatch.expired());
  post();  // from a source that goes on all the same
  resumed->signal();
  gone->wait();
  EXPECT_EQ(calls, 1);
}

}  // namespace
