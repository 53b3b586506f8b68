#include "events/Replies.h"

#include <gtest/gtest.h>

#include <future>
#include <semaphore>
#include <thread>

#include "events/Context.h"
#include "events/EventQueue.h"
#include "tamsket/Status.h"

namespace {

constexpr OperationResolution kSomeAnswer = 1;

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

  // As an operation does. Gives the resolution that it goes on with.
  std::future<OperationResolution> Ask(OperationResolution& resolution) {
    return std::async(std::launch::async, [this, &resolution] {
      TNodeEvent::NotifyAndWait({kEventOperationConflicts, {}}, fOptions, resolution);
      return resolution;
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
  OperationResolution fResolution = kResolutionNone;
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
  auto operation = Ask(fResolution);
  const NodeReplyHandle handle = WaitForEvent()->GetMonitor()->reply;
  fResolution = kSomeAnswer;
  EXPECT_EQ(TPendingReply::PostReply(handle), kStatusOK);
  EXPECT_EQ(TPendingReply::PostReply(handle), kStatusBadParameter);
  EXPECT_EQ(operation.get(), kSomeAnswer);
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
  OperationResolution other = kResolutionNone;
  const auto first = Ask(fResolution), second = Ask(other);
  for (int i = 0; i < 2; ++i) {
    const TNodeEventPtr event = WaitForEvent();
    EXPECT_FALSE(Take());
    EXPECT_EQ(fOptions.reply, event->fReply);
    EXPECT_EQ(TPendingReply::PostReply(event->fReply), kStatusOK);
  }
}

TEST_F(RepliesTest, AQuestionThatGoesWithItsQueueCancels) {
  auto operation = Ask(fResolution);
  gWakeUps.acquire();
  RemoveQueue();
  EXPECT_EQ(operation.get(), kResolutionCancel);
  EXPECT_EQ(fOptions.reply, 0u);
}

TEST_F(RepliesTest, AQuestionForARemovedQueueCancels) {
  RemoveQueue();
  EXPECT_EQ(Ask(fResolution).get(), kResolutionCancel);
}

TEST_F(RepliesTest, AQuestionInAClosedContextCancels) {
  TContext::CountClose();
  EXPECT_EQ(Ask(fResolution).get(), kResolutionCancel);
  EXPECT_FALSE(Take());
}

TEST_F(RepliesTest, AQuestionThatTheClientHasSeenOutlastsItsQueue) {
  auto operation = Ask(fResolution);
  const NodeReplyHandle handle = WaitForEvent()->GetMonitor()->reply;
  RemoveQueue();
  EXPECT_EQ(TPendingReply::PostReply(handle), kStatusOK);
  EXPECT_EQ(operation.get(), kResolutionNone);
}

TEST_F(RepliesTest, AQuestionWithoutAQueueWaitsForAClientThatPolls) {
  RemoveQueue();
  fOptions.eventQueue = 0;
  auto operation = Ask(fResolution);
  const std::atomic_ref slot(fOptions.reply);
  while (slot == 0) std::this_thread::yield();
  EXPECT_EQ(TPendingReply::PostReply(slot), kStatusOK);
  EXPECT_EQ(operation.get(), kResolutionNone);
}

}  // namespace
