#include "services/HelperContext.h"

#include <future>
#include <thread>

#include "fsinfo/RecordTest.h"
#include "services/ScriptedHelper.h"

using namespace HelperProtocol;

namespace {

using testing::ElementsAre;
using testing::EndsWith;

// -- The program itself

class HelperContextTest : public RecordTest {
 protected:
  TVKHelperContext fHelper;
};

TEST_F(HelperContextTest, AHelperMakesAndDeletesAFolder) {
  ASSERT_EQ(fHelper.Connect(), kStatusOK);
  TString path;
  EXPECT_EQ(fHelper.CreateFolder(Text(At("")), "new/folder", path), kStatusOK);
  EXPECT_EQ(path, Text(At("new:folder")));
  EXPECT_EQ(fHelper.CreateFolder(Text(At("")), "new/folder", path), kStatusExists);
  EXPECT_EQ(fHelper.DeletePath(path, /*deleteLocked=*/false, /*deleteBusy=*/false), kStatusOK);
  EXPECT_FALSE(std::filesystem::exists(At("new:folder")));
}

TEST_F(HelperContextTest, ARequestThatNobodyKnowsEndsTheHelper) {
  ASSERT_EQ(fHelper.Connect(), kStatusOK);
  EXPECT_EQ(fHelper.SendMessageAndWait(Named("unknown")), kStatusHelperLost);
  ASSERT_EQ(fHelper.Connect(), kStatusOK);  // to another
  EXPECT_EQ(fHelper.SendMessageWithReplySync(Named("unknown")), kStatusNoOperation);
}

TEST_F(HelperContextTest, AfterACancelOnlyCleaningUpIsDone) {
  File("rest");
  fHelper.CancelHelper();
  ASSERT_EQ(fHelper.Connect(), kStatusOK);
  TString path;
  EXPECT_EQ(fHelper.CreateFolder(Text(At("")), "folder", path), kStatusCancelled);
  EXPECT_EQ(fHelper.DeletePath(Text(At("rest")), /*deleteLocked=*/false, /*deleteBusy=*/false),
            kStatusOK);
}

// -- A scripted one

int32_t Succeed(const VrelMessage&, VrelMessage&) {
  return kStatusOK;
}

int32_t Delete(TVKHelperContext& context) {
  return context.DeletePath("/item", /*deleteLocked=*/false, /*deleteBusy=*/false);
}

TEST(ScriptedHelperTest, OneConnectionShakesHandsOnce) {
  ScriptedHelper helper(Succeed);
  helper.fHandshake = [](const VrelMessage& handshake, VrelMessage&) {
    EXPECT_EQ(handshake.get(kAuthMessage), "May I?");
    return kStatusAccessDenied;
  };
  {
    TVKHelperContext context({}, "May I?");
    EXPECT_EQ(context.Connect(), kStatusAccessDenied);
    EXPECT_EQ(context.Connect(), kStatusOK);
    EXPECT_EQ(Delete(context), kStatusOK);
  }
  helper.WaitFor(kExit);
  EXPECT_THAT(helper.Received(), ElementsAre(kHandshake, kDeleteItem.request, kExit));
}

TEST(ScriptedHelperTest, PathsThatAreTooLongAreNotSent) {
  ScriptedHelper helper(Succeed);
  TVKHelperContext context;
  ASSERT_EQ(context.Connect(), kStatusOK);
  const TString path("/" + std::string(kLongestPath, 'x'));
  EXPECT_EQ(context.DeletePath(path, false, false), kStatusNoPath);
  EXPECT_EQ(context.RenamePath(path, "name", false, false), kStatusNoPath);
  EXPECT_THAT(helper.Received(), ElementsAre(kHandshake));
}

// Each way in which a helper fails, at each step.
TEST(ScriptedHelperTest, WhoeverWaitsHearsThatTheHelperIsLost) {
  ScriptedHelper* helper = nullptr;
  const ScriptedHelper::Script failures[] = {
      [&](const VrelMessage&, VrelMessage&) {
        helper->Die();
        return kStatusOK;
      },
      [&](const VrelMessage&, VrelMessage&) {
        helper->SendRubbish();
        return kStatusOK;
      },
      [&](const VrelMessage&, VrelMessage&) { return ScriptedHelper::kNoStatus; },
  };
  for (const auto& fail : failures) {
    ScriptedHelper failing(fail);
    helper = &failing;
    TVKHelperContext context;
    ASSERT_EQ(context.Connect(), kStatusOK);
    EXPECT_EQ(Delete(context), kStatusHelperLost);
    ASSERT_EQ(context.Connect(), kStatusOK);
    TString path;
    EXPECT_EQ(context.CreateFolder("/", "name", path), kStatusNoOperation);

    context.Quit();
    failing.fHandshake = fail;
    EXPECT_EQ(context.Connect(), kStatusNoOperation);
  }
}

TEST(ScriptedHelperTest, AnotherHelperTakesThePlaceOfALostOne) {
  int requests = 0;
  ScriptedHelper helper([&](const VrelMessage&, VrelMessage&) {
    if (++requests % 2 == 1) helper.Die();
    return kStatusOK;
  });
  TVKHelperContext context;
  for (int i = 0; i < 100; ++i) {
    ASSERT_EQ(context.Connect(), kStatusOK);
    TString path;
    ASSERT_EQ(i % 2 ? Delete(context) : context.RenamePath("/item", "name", false, false),
              i % 2 ? kStatusHelperLost : kStatusNoOperation);
    ASSERT_EQ(context.Connect(), kStatusOK);
    ASSERT_EQ(Delete(context), kStatusOK);
  }
}

TEST(ScriptedHelperTest, ACancelEndsWhatIsUnderWay) {
  ScriptedHelper helper([&](const VrelMessage&, VrelMessage&) {
    helper.WaitFor(kCancel);
    return kStatusCancelled;
  });
  TVKHelperContext context;
  ASSERT_EQ(context.Connect(), kStatusOK);
  const std::jthread client([&] {
    helper.WaitFor(kDeleteItem.request);
    context.CancelHelper();
  });
  EXPECT_EQ(Delete(context), kStatusCancelled);
}

TEST(ScriptedHelperTest, WhatWasAskedForBeforeTheConnectionFollowsTheHandshake) {
  ScriptedHelper helper(Succeed);
  TVKHelperContext context;
  context.PauseHelper();
  context.CancelHelper();
  EXPECT_EQ(context.Connect(), kStatusOK);
  helper.WaitFor(kCancel);
  EXPECT_THAT(helper.Received(), ElementsAre(kHandshake, kPause, kCancel));
}

TEST(ScriptedHelperTest, TheLastCommandHoldsWhicheverThreadGivesIt) {
  ScriptedHelper helper(Succeed);
  TVKHelperContext context;
  {
    std::vector<std::jthread> clients;
    for (int i = 0; i < 4; ++i)
      clients.emplace_back([&] {
        for (int k = 0; k < 200; ++k) {
          context.PauseHelper();
          context.ResumeHelper();
        }
      });
    for (int i = 0; i < 10; ++i) {
      ASSERT_EQ(context.Connect(), kStatusOK);
      EXPECT_EQ(Delete(context), kStatusOK);
      context.Quit();
    }
    ASSERT_EQ(context.Connect(), kStatusOK);
  }
  context.CancelHelper();
  helper.WaitFor(kCancel);
  auto received = helper.Received();
  std::erase(received, kCancel);
  EXPECT_NE(received.back(), kPause);
}

}  // namespace
