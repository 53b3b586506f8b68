// A fixture for tests that mount volumes under an open library. Their suites end in "AsRoot".
#pragma once

#include <sys/mount.h>

#include "nodes/GraphTest.h"
#include "nodes/globals/GlobalNodes.h"
#include "platform/volumes/Mounts.h"
#include "tests/MountedVolume.h"
#include "tests/NodeClient.h"
#include "tests/VolumeNotices.h"

class VolumeTest : public GraphTest {
 protected:
  void SetUp() override {
    if (!gMountsArePrivate) GTEST_SKIP() << "only root may mount";
    Open();
    AwaitNotices();
    fClient.Observe(TGlobalNodes::RootNode());
  }
  void TearDown() override {
    for (const std::string& path : fMountPoints) umount2(path.c_str(), MNT_DETACH);
    GraphTest::TearDown();
  }

  // Waits until the graph has handled what was mounted and unmounted so far.
  static void AwaitNotices() {
    const MountTable::Ptr mounts = MountTable::current();
    QkVolumeObserver::announce(VolumeEvent{}, mounts->root());  // no event, so this only waits
    Settle();
  }

  // Mounts a new volume in the test's folder, and gives its node once that is announced.
  TNodePtr Mount(const std::string& name, unsigned long flags = 0) {
    fMountPoints.push_back(MakeFolder(name));
    EXPECT_EQ(mount("memory", At(name).c_str(), "tmpfs", flags, "size=4m"), 0);
    const TNodeEventPtr event = fClient.WaitFor(kEventVolumeAdded, name);
    return event ? event->GetNode() : TNodePtr();
  }
  // As if it were pulled out.
  void PullOut(const std::string& name) const {
    EXPECT_EQ(umount2(At(name).c_str(), MNT_DETACH), 0);
  }

  static size_t CountInSuperRoot(const TNodePtr& node) {
    return static_cast<size_t>(std::ranges::count(TGlobalNodes::RootNode()->CopyChildren(), node));
  }

  NodeClient fClient;  // observes the super root
  std::vector<std::string> fMountPoints;
};
