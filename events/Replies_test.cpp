#include "events/Replies.h"

#include <gtest/gtest.h>

#include <future>
#include <semaphore>
#include <thread>

#include "events/Context.h"
#include "events/EventQueue.h"
#include "tamsket/Operations.h"

namespace {

std::counting_semaphore<> gWakeUps(0);

class RepliesTest : public testing::Test {
 protected:
  RepliesTest() {
    TContext::CountOpen();
    fOptions.eventQueue = TBlockingEventQueue::CreateEventQueue();
    fOptions.wake = [](OpaqueEventQueue) { gWakeUps.release(); };
  }
  ~RepliesTest() override {
    RemoveQueue();
    TContext::CountClose();
  }

  // As an operation does. Tells whether there was a reply.
  std::future<bool> Ask() {
    return std::async(std::launch::async, [this] {
      return TNodeEvent::NotifyAndWait({kEventOperationConflicts, {}}, fOptions);
    });
  }
  TNodeEventPtr Take() {
    return TBlockingEventQueue::EventQueueFromID(fOptions.eventQueue)->TakeNextEvent();
  }
  TNodeEventPtr WaitForEvent() {
    gWakeUps.acquire();
    return Take();
  }
  void RemoveQueue() { TBlockingEventQueue::RemoveClientQueue(fOptions.eventQueue); }

  OperationOptionsBlock fOptions = {};
};

TEST_F(RepliesTest, AStatusReportIsQueuedThoughItsNotifierIsRegisteredNowhere) {
  const auto notifier = TVKNotifier::Make(nullptr);
  TNodeEvent::Notify({kEventOperationStatus, {}, prNullProperty, {}, nullptr, notifier}, fOptions);
  const TNodeEventPtr event = WaitForEvent();
  ASSERT_TRUE(event);
  EXPECT_EQ(event->GetMonitor(), &fOptions);
  EXPECT_EQ(fOptions.reply, 0u);
}

TEST_F(RepliesTest, AQuestionTakesOneReply) {
  auto operation = Ask();
  const NodeReplyHandle handle = WaitForEvent()->GetMonitor()->reply;
  EXPECT_EQ(TPendingReply::PostReply(handle), kStatusOK);
  EXPECT_EQ(TPendingReply::PostReply(handle), kStatusBadParameter);
  EXPECT_TRUE(operation.get());
  EXPECT_EQ(fOptions.reply, 0u);
  EXPECT_EQ(TPendingReply::PostReply(handle), kStatusBadParameter);
  EXPECT_EQ(TPendingReply::PostReply(0), kStatusBadParameter);
}

TEST_F(RepliesTest, AReplyMayComeBeforeTheWait) {
  TPendingReply reply(fOptions);
  EXPECT_EQ(TPendingReply::PostReply(fOptions.reply), kStatusOK);
  EXPECT_EQ(reply.Wait(), TPendingReply::Outcome::Replied);
}

TEST_F(RepliesTest, TwoQuestionsOfOneOperationComeOneAfterTheOther) {
  const auto first = Ask(), second = Ask();
  for (int i = 0; i < 2; ++i) {
    const TNodeEventPtr event = WaitForEvent();
    EXPECT_FALSE(Take());
    EXPECT_EQ(fOptions.reply, event->fReply);
    EXPECT_EQ(TPendingReply::PostReply(event->fReply), kStatusOK);
  }
}

TEST_F(RepliesTest, AQuestionEndsWithItsQueue) {
  auto operation = Ask();
  gWakeUps.acquire();
  RemoveQueue();
  EXPECT_FALSE(operation.get());
  EXPECT_EQ(fOptions.reply, 0u);
}

TEST_F(RepliesTest, NobodyIsAskedThroughARemovedQueue) {
  RemoveQueue();
  EXPECT_FALSE(Ask().get());
}

TEST_F(RepliesTest, NobodyIsAskedInAClosedContext) {
  TContext::CountClose();
  EXPECT_FALSE(Ask().get());
  EXPECT_FALSE(Take());
}

TEST_F(RepliesTest, AQuestionThatTheClientHasSeenOutlastsItsQueue) {
  auto operation = Ask();
  const NodeReplyHandle handle = WaitForEvent()->GetMonitor()->reply;
  RemoveQueue();
  EXPECT_EQ(TPendingReply::PostReply(handle), kStatusOK);
  EXPECT_TRUE(operation.get());
}

TEST_F(RepliesTest, AQuestionWithoutAQueueWaitsForAClientThatPolls) {
  RemoveQueue();
  fOptions.eventQueue = 0;
  auto operation = Ask();
  const std::atomic_ref slot(fOptions.reply);
  while (slot == 0) std::this_thread::yield();
  EXPECT_EQ(TPendingReply::PostReply(slot), kStatusOK);
  EXPECT_TRUE(operation.get());
}

TEST_F(RepliesTest, CancellingEndsAQuestionThatReachedNobody) {
  RemoveQueue();
  fOptions.eventQueue = 0;
  auto operation = Ask();
  while (std::atomic_ref(fOptions.reply) == 0) std::this_thread::yield();
  std::atomic_ref(fOptions.cancelled) = 1;
  EXPECT_FALSE(operation.get());
  EXPECT_FALSE(Ask().get());
}

}  // namespace
