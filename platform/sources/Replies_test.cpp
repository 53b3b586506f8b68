/*
 * Tests the rules for notices and for sources that throw. The first two tests drive RelayNotices
 * with hand-made watches and use semaphores to fix the order of events between threads. The others
 * let the fake sources throw and check what the library's own calls answer then.
 */
#include "platform/sources/Replies.h"

#include <gtest/gtest.h>

#include <thread>

#include "platform/items/ResourceValues.h"
#include "platform/sources/CloudAccounts.h"
#include "platform/sources/CloudURLs.h"
#include "platform/sources/Collaboration.h"
#include "platform/sources/ProviderDomain.h"
#include "platform/sources/ProviderItem.h"
#include "platform/sources/SourceKeys.h"
#include "platform/threads/Dispatch.h"
#include "tests/FakeSources.h"

namespace {

using tamsket::Notice;
using tamsket::Token;

TEST(RepliesTest, ANoticeInsideTheRegisteringCallComesAfterItOnAnotherThread) {
  const TRef<DispatchSemaphore*> heard = DispatchSemaphore::make(0);
  std::atomic<bool> hasRegistered = false;
  const std::thread::id caller = std::this_thread::get_id();
  const auto watch = [&](const Notice& notice) {
    // The relay is not open yet, so this is only noted as owed. RelayNotices delivers it once the
    // watch has returned.
    notice();
    hasRegistered = true;
    return Token();
  };
  // The semaphore is captured by value, so it still exists while signal finishes, even if the test
  // has already returned.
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
  // A shared pointer calls its deleter even for null. This one therefore signals when the last
  // copy of the listener that captures it is destroyed.
  Token signalsItsEnd(nullptr, [gone](void*) { gone->signal(); });
  Token token = RelayNotices(watch, [&, entered, resumed, end = std::move(signalsItsEnd)] {
    // A wrong second call is counted but does not block on the semaphore, so the test fails at the
    // end instead of hanging.
    if (++calls > 1) return;
    entered->signal();
    resumed->wait();
  });

  post();
  entered->wait();
  post();  // waits behind the first
  // The first delivery is still inside the listener here, which shows that dropping the token does
  // not wait for it. The second finds the relay closed and calls nothing.
  token = nullptr;
  EXPECT_TRUE(sourceWatch.expired());
  post();  // from a source that goes on all the same
  resumed->signal();
  // The running delivery holds the last copy of the listener, so this returns only after that call
  // has ended.
  gone->wait();
  EXPECT_EQ(calls, 1);
}

TEST(RepliesTest, ASourceThatThrowsHasNothingToSay) {
  WithSources(SourceMode::ProvidersWithCloudDrive, [](FakeSources&) {
    gFakeSourcesThrow = true;
    const TRef<ZvURL*> url = URLFrom("/", /*isDirectory=*/true);
    EXPECT_FALSE(YBIsStratafileWithYBFSEnabled());
    EXPECT_FALSE(YBItemDecoration::with({})->labelsWithItem(*YBItem::with({})));
    EXPECT_FALSE(QXAccountDescriptor::mainAccountDescriptor());
    EXPECT_TRUE(QXContainer::documentsContainersInBackupHomeAtURL(url.get()).empty());
    EXPECT_FALSE(CloudStateOf(url.get()));
    QXDaemonConnectionInvalidate();
    EXPECT_TRUE(YqHighlightCenter::make()->highlights().empty());
    EXPECT_FALSE(FyDocumentWorkflows::isSupportedContentType("application/pdf"_qk));
    EXPECT_FALSE(FyDocumentAttributes::documentAttributesForFileAtURL(url.get()));
    EXPECT_TRUE(FyDocumentAttributes::removeDocumentAttributesForFileAtURL(url.get()));
    TRef<ZvObject*> policy;
    QkURLCopyResourcePropertyForKey(url.get(), _kQkURLApplicationVarnholmPolicyKey, policy);
    EXPECT_FALSE(policy);

    // This one is asked on a queue, and the first list comes all the same.
    const TRef<DispatchSemaphore*> heard = DispatchSemaphore::make(0);
    const Token watch =
        YBProviderDomain::beginMonitoringProviderDomainChanges([heard](auto) { heard->signal(); });
    heard->wait();
  });
}

TEST(RepliesTest, TheLastListOfDomainsStandsWhileTheSourceThrows) {
  WithSources(SourceMode::Providers, [](FakeSources& sources) {
    sources.providers->SetDomains({{"a"}});
    EXPECT_EQ(YBProviderDomain::allDomains().size(), 1u);
    sources.providers->SetDomains({{"a"}, {"b"}});
    gFakeSourcesThrow = true;
    // The source has two domains by now, but the list from the last successful question is given,
    // not an empty one.
    EXPECT_EQ(YBProviderDomain::allDomains().size(), 1u);
    gFakeSourcesThrow = false;
    EXPECT_EQ(YBProviderDomain::allDomains().size(), 2u);
  });
}

}  // namespace
