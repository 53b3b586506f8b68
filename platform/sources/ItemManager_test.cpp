/*
 * Checks the item manager against a fake provider whose manner of answering can be changed: once,
 * twice, late, or not at all. WithProviders sets up two domains and passes on the fake and the
 * manager. The tests then compare outcomes as short texts and count the fetches that reached the
 * source, which shows when a question was answered without it.
 */
#include "platform/sources/ItemManager.h"

#include "platform/threads/Dispatch.h"
#include "tests/FakeSources.h"

namespace {

using namespace std::chrono_literals;
using Manner = FakeProviders::Manner;
using tamsket::Failure;

// Two domains: "d" at /d, which has a file and an item without a path, and "e" at /e.
void WithProviders(const std::function<void(FakeProviders&, YBItemManager&)>& steps) {
  WithSources(SourceMode::Providers, [&](FakeSources& sources) {
    FakeProviders& source = *sources.providers;
    source.SetDomains(
        {{.identifier = "d", .storagePaths = {"/d"}}, {.identifier = "e", .storagePaths = {"/e"}}});
    source.Add({"d", tamsket::kRootItemIdentifier, "/d"});
    source.Add({"d", "file", "/d/file"});
    source.Add({"d", "remote"});
    source.Add({"e", "other", "/e/other"});
    steps(source, *YBItemManager::defaultManager());
  });
}

TRef<ZvURL*> URL(const char* path) {
  return URLFrom(path, /*isDirectory=*/false);
}

// The item's identifier, the error's code, or "nothing".
std::string Outcome(const TRef<YBItem*>& item, const TRef<QkErrorRef>& error) {
  // A fetch may give neither, but never both.
  EXPECT_FALSE(item && error);
  return item ? item->value().identifier : error ? std::to_string(error->code()) : "nothing";
}

// Waits without a practical limit unless told otherwise, so a time-out in these tests comes from a
// limit of 0 s or from a domain that is already silent.
std::string Fetch(const char* path, YBItemManager::Limit limit = kForEver) {
  TRef<QkErrorRef> error;
  const TRef<YBItem*> item =
      YBItemManager::defaultManager()->itemForURL(URL(path).get(), &error, limit);
  return Outcome(item, error);
}

const std::string kTimedOut = std::to_string(ETIMEDOUT);

TEST(ItemManagerTest, FetchesByPathAndByIdentifier) {
  WithProviders([](FakeProviders& source, YBItemManager& manager) {
    EXPECT_EQ(Fetch("/d/file"), "file");
    EXPECT_EQ(Fetch("/d/missing"), std::to_string(Failure::kNoSuchItem));
    const TRef<YBItem*> root =
        manager.rootItemForProviderDomain(*YBProviderDomain::allDomains()[0]);
    EXPECT_TRUE(root && root->isRootContainer());

    const TRef<YBItem*> remote = YBItem::with({"d", "remote"});
    // This path is handed out just when the fetch demands one, so the same item has no URL in the
    // first call and "/d/remote" in the second.
    source.pathsOnDemand.Put("remote", "/d/remote");
    EXPECT_EQ(manager.URLForItem(*remote, /*creatingPlaceholderIfMissing=*/false), nullptr);
    EXPECT_EQ(
        PathForSource(manager.URLForItem(*remote, /*creatingPlaceholderIfMissing=*/true).get()),
        "/d/remote");
  });
}

TEST(ItemManagerTest, WhatNoDomainHasIsAnsweredInlineWithoutTheSource) {
  WithProviders([](FakeProviders& source, YBItemManager& manager) {
    std::vector<std::string> outcomes;
    const auto note = [&](auto item, auto error) { outcomes.push_back(Outcome(item, error)); };
    // "/door" begins with the characters of "/d" but is not inside that folder.
    manager.fetchItemForURL(URL("/door").get(), note);
    manager.fetchItemForURL(nullptr, note);
    manager.fetchItemForItemID({"unknown", "file"}, note);
    EXPECT_EQ(outcomes, (std::vector<std::string>{"nothing", "nothing",
                                                  std::to_string(Failure::kProviderNotFound)}));
    EXPECT_EQ(source.fetches, 0);
  });
}

TEST(ItemManagerTest, ACompletionRunsOnceWhateverTheSourceDoes) {
  WithProviders([](FakeProviders& source, YBItemManager& manager) {
    std::vector<std::string> outcomes;
    const auto note = [&](auto item, auto error) { outcomes.push_back(Outcome(item, error)); };
    for (const Manner manner : {Manner::AnswersTwice, Manner::DropsReplies, Manner::KeepsSilent}) {
      source.manner = manner;
      manager.fetchItemForURL(URL("/d/file").get(), note, kForEver);
    }
    // The second of the two answers is ignored and the dropped reply becomes EIO. The silent fetch
    // is still pending, so there are two outcomes and not three or four.
    EXPECT_EQ(outcomes.size(), 2u);
    source.AnswerLate();
    EXPECT_EQ(outcomes, (std::vector<std::string>{"file", std::to_string(EIO), "file"}));
  });
}

TEST(ItemManagerTest, AnExceptionIsTheAnswerThoughTheSourceHasKeptTheReply) {
  WithProviders([](FakeProviders& source, YBItemManager&) {
    EXPECT_EQ(Fetch("/d/file"), "file");
    source.manner = Manner::KeepsSilent;
    gFakeSourcesThrow = true;
    EXPECT_EQ(Fetch("/d/file"), std::to_string(EIO));
    // The waiting frame has returned with EIO, so this late reply must not write to it.
    source.AnswerLate();  // the caller has gone
  });
}

TEST(ItemManagerTest, AfterATimeOutTheDomainFailsAtOnceUntilItsSourceAnswers) {
  WithProviders([](FakeProviders& source, YBItemManager&) {
    source.manner = Manner::KeepsSilent;
    // With a limit of 0 s the deadline has passed as soon as the timer is made.
    EXPECT_EQ(Fetch("/d/file", 0s), kTimedOut);
    source.manner = Manner::Answers;
    // The source would answer now, but it is not asked, and the count of fetches stays at 1.
    EXPECT_EQ(Fetch("/d/file"), kTimedOut);
    EXPECT_EQ(source.fetches, 1);
    // Silence belongs to one domain, so "e" is still asked.
    EXPECT_EQ(Fetch("/e/other"), "other");

    // The answer has no completion left to run, yet it ends the silence of "d".
    source.AnswerLate();
    EXPECT_EQ(Fetch("/d/file"), "file");
  });
}

TEST(ItemManagerTest, ASilentDomainIsAskedAgainAfterThirtySeconds) {
  WithProviders([](FakeProviders& source, YBItemManager&) {
    source.manner = Manner::KeepsSilent;
    EXPECT_EQ(Fetch("/d/file", 0s), kTimedOut);
    source.manner = Manner::Answers;
    // Without a late answer only the clock can end the silence, and exactly 30 s is enough.
    AdvanceClock(30s);
    EXPECT_EQ(Fetch("/d/file"), "file");
  });
}

}  // namespace
