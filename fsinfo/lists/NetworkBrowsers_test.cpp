/*
 * Checks the counting of opens and closes, and the end of browsing, with a browser that logs its
 * calls in a string. Opens and Closes work on the fixture's one node and return whether the call
 * reached the browser.
 */
#include "fsinfo/lists/NetworkBrowsers.h"

#include <gtest/gtest.h>

#include <string>

#include "fsinfo/FSInfo.h"

namespace {

class RecordingBrowser final : public HqBrowser {
 public:
  int32_t openNode(HqNodeRef, QkStringRef, unsigned long) override {
    calls += "open ";
    return status;
  }
  int32_t closeNode(HqNodeRef) override {
    calls += "close ";
    return kStatusOK;
  }
  void invalidate() override { calls += "invalidate "; }

  std::string calls;
  int32_t status = kStatusOK;
};

class NetworkBrowsersTest : public testing::Test {
 protected:
  // Browsers and counts belong to the process, so each test has to clear them for the next. The
  // fixture's members still exist at this point.
  ~NetworkBrowsersTest() override { TFSInfo::Finalize(); }

  bool Opens() {
    bool opened = false;
    EXPECT_EQ(BrowserOpenNode(fBrowser.get(), fNode.get(), nullptr, 0, opened), fBrowser->status);
    return opened;
  }
  bool Closes() {
    bool closed = false;
    EXPECT_EQ(BrowserCloseNode(fBrowser.get(), fNode.get(), closed), kStatusOK);
    return closed;
  }

  const TAutoRef<RecordingBrowser*> fBrowser{new RecordingBrowser};
  const TRef<HqNodeRef> fNode = HqBrowserNode::make({});
};

TEST_F(NetworkBrowsersTest, OnlyTheFirstOpenAndTheLastCloseReachTheBrowser) {
  EXPECT_TRUE(Opens());
  EXPECT_FALSE(Opens());
  EXPECT_FALSE(Closes());
  EXPECT_TRUE(Closes());
  // A surplus close does not push the count below 0, so the next open reaches the browser again.
  EXPECT_FALSE(Closes());
  EXPECT_TRUE(Opens());
  EXPECT_EQ(fBrowser->calls, "open close open ");
}

TEST_F(NetworkBrowsersTest, AFailedOpenIsTriedAgain) {
  fBrowser->status = kStatusIOError;
  EXPECT_FALSE(Opens());
  fBrowser->status = kStatusOK;
  EXPECT_TRUE(Opens());
}

TEST_F(NetworkBrowsersTest, FinalizingEndsAllBrowsing) {
  SetNetworkNearbyBrowserRef(fBrowser.get());
  Opens();
  TFSInfo::Finalize();
  EXPECT_EQ(fBrowser->calls, "open close invalidate ");
  EXPECT_FALSE(CopyNetworkBrowserRef(FSInfoVirtualType::NetworkSidebar));
}

TEST_F(NetworkBrowsersTest, ABrowserBeforeTheFirstOpenIsFatal) {
  // This style runs the test binary anew for the child instead of relying on a fork with threads
  // running.
  GTEST_FLAG_SET(death_test_style, "threadsafe");
  TFSInfo::Validate();
  SetSkimletBrowserRef(fBrowser.get());
  EXPECT_DEATH(TFSInfo::Validate(), "");
}

}  // namespace
