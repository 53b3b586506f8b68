/*
 * Checks what outlasts a last close and what the next open brings back: the home node, comments in
 * the stores, observed folders, volumes and the observers of settings. Each test opens the graph
 * itself and mostly closes and opens it again while it holds nodes from before. Those are then
 * compared with freshly looked-up ones or asked whether they are still valid. The last test does
 * this while other threads use the graph.
 */
#include "nodes/globals/StartAndStop.h"

#include <gmock/gmock.h>

#include <thread>

#include "fsaccess/items/URLInfo.h"
#include "nodes/volumes/VolumeTest.h"
#include "platform/items/DisplayName.h"
#include "platform/threads/NotificationCenter.h"
#include "platform/types/Applications.h"
#include "tests/TestPreferences.h"

namespace {

using testing::Contains;
using testing::ElementsAre;
using testing::Field;
using testing::Not;

class Reopening : public VolumeTest {
 protected:
  // Replaces the inherited set-up, so that each test chooses what happens before its first open.
  void SetUp() override {}

  static void Reopen() {
    Close();
    Open();
  }

  void ExpectTheGraphToSurvive() {
    fHome.Write("note");
    const TString comment = "keep me";
    Open();
    // Held across the close, so that the later comparison shows that the same node is found again
    // and not an equal new one.
    const TNodePtr home = TGlobalNodes::HomeNode();
    const Names top = Children(TGlobalNodes::BootNode());
    ASSERT_THAT(top, Contains("etc"));
    ASSERT_THAT(Children(home), Contains("note"));
    ASSERT_EQ(Put(Node(fHome.Path("note")), prWayfenComment, comment), kStatusOK);

    Reopen();
    EXPECT_EQ(home->Validate(), kStatusOK);
    EXPECT_EQ(Node(fHome.Path()), home);
    EXPECT_THAT(Children(TGlobalNodes::BootNode()), Contains("etc"));
    EXPECT_THAT(Children(home), Contains("note"));
    // The note is looked up anew, since the close may have dropped its old node; the comment then
    // has to come from the store.
    EXPECT_EQ(ValueOf<TString>(Node(fHome.Path("note")), prWayfenComment), comment);
  }
};

TEST_F(Reopening, KeepsHomeTheListingsAndTheStores) {
  ExpectTheGraphToSurvive();
}

// Off the main thread a look-up opens stores, and for that asks for the home node being made.
TEST_F(Reopening, WorksOnAWorkerThreadToo) {
  std::thread([&] {
    TContext::sOpenVKStoreOnEnumeration = true;
    ExpectTheGraphToSurvive();
  }).join();
}

TEST_F(Reopening, TheLastCloseWritesTheStores) {
  Open();
  const TNodePtr file = FileNode("a");
  // The second comment follows the first at once, so it is the one that would be lost if the close
  // didn't write what is still pending.
  for (const char* const comment : {"first", "second, too soon to be written at once"})
    ASSERT_EQ(Put(file, prWayfenComment, TString(comment)), kStatusOK);
  const TNode::Volume volume = file->GetVolumeInfo();
  Close();
  volume->FlushPropertyStores();
  Open();
  EXPECT_EQ(ValueOf<TString>(Node("a"), prWayfenComment), "second, too soon to be written at once");
}

TEST_F(Reopening, OnlyObservedFoldersKeepTheirChildren) {
  Open();
  const TNodePtr seen = FileNode("observed/a");
  const TNodePtr below = FileNode("observed/folder/b");
  const TNodePtr unseen = FileNode("other/c");
  NodeClient client;
  // The observed folder keeps its direct children, which are a and folder. The registration
  // doesn't reach further down, so b inside folder isn't kept by it.
  client.Observe(Node("observed"));
  const TNodePtr empty = FolderNode("empty");
  client.Observe(empty);
  Children(Node("observed/folder"));
  Settle();

  // The count goes from one to two and back to one, so nothing may be removed yet.
  Open();
  Close();
  EXPECT_EQ(unseen->Validate(), kStatusOK) << "that was not the last close";
  Reopen();
  EXPECT_EQ(Node("observed/a"), seen);
  EXPECT_EQ(Node("empty"), empty);
  // The node of b is gone although its parent was kept, since that parent has no observer of its
  // own. The listing at the end shows that the parent is populated afresh and finds b again.
  EXPECT_EQ(below->Validate(), kStatusNoItem);
  EXPECT_EQ(unseen->Validate(), kStatusNoItem);
  EXPECT_THAT(Children(Node("observed/folder")), ElementsAre("b"));
}

TEST_F(Reopening, BringsTheVolumesBackWithoutPopulatingTheComputerAgain) {
  Open();
  NodeClient client;
  client.Observe(TGlobalNodes::RootNode());
  AwaitNotices();
  Close();
  // Drops the events from before the reopening, so that what is seen next comes from the second
  // open.
  client.Take();

  Open();
  EXPECT_TRUE(client.WaitFor(kEventVolumeAdded, TGlobalNodes::BootNode()));
  EXPECT_THAT(TGlobalNodes::RootNode()->CopyChildren(), Contains(TGlobalNodes::BootNode()));
  // The computer is already observed, so a second population would show up here as a started sync.
  EXPECT_THAT(client.Take(), Not(Contains(Field(&SeenEvent::kind, kEventSyncStarted))));
}

TEST_F(Reopening, WorksWithoutAHomeFolder) {
  // The last argument makes setenv replace the HOME that is already set. The folder named here
  // doesn't exist.
  setenv("HOME", Path("missing").c_str(), 1);
  Open();
  Reopen();
  NodeClient client;
  client.Observe(FolderNode("folder"));
  ASSERT_TRUE(client.WaitFor(kEventSyncCompleted));
  File("folder/a");
  EXPECT_TRUE(client.WaitFor(kEventChildAdded, "a"));
  // The downloads folder lies in the home folder, so it has no node either.
  EXPECT_FALSE(TGlobalNodes::DownloadsNode());
}

TEST_F(Reopening, TheSettingToShowExtensionsIsFollowedOnce) {
  TestPreferences preferences;
  Open();
  // If the observers were added at each open, there would be two by now and the name change would
  // be reported twice.
  Reopen();
  ASSERT_TRUE(TNode::GetPlacesFileList());
  const TNodePtr file = FileNode("a.txt");
  TNodePtr favorite;
  // The favorite stands for the same file, so a change of names passes through the sidebar too.
  // The file must still report its own change just once.
  ASSERT_EQ(TGlobalNodes::PlacesNode()->CreateNewVirtualChildProxy(file, 0, favorite, nullptr),
            kStatusOK);
  NodeClient client;
  client.Observe(file, kNotifySelf);
  Settle();
  client.Take();

  preferences.set("com.corvell.rivenset"_qk, "ShowAllExtensions"_qk, ZvNumber::with(1));
  QkNotificationCenter::local().post(kXjShowAllExtensionsChangedNotification, nullptr, nullptr);
  EXPECT_TRUE(TQkURLInfo::ShowAllExtensions());
  EXPECT_THAT(client.Take(),
              Contains(SeenEvent{kEventPropertyChanged, file, prDisplayName}).Times(1));
}

TEST_F(Reopening, DoesNotHangAgainstThreadsThatUseTheGraph) {
  File("folder/a");
  Open();
  std::atomic<bool> isDone = false;
  // The work is captured by value, because the thread outlives this call and its parameter. The
  // flag is captured by reference and must outlive the threads.
  const auto repeat = [&](std::function<void()> work) {
    return std::jthread([&isDone, work] {
      while (!isDone) work();
    });
  };
  // Declared after the flag and therefore destroyed before it. A jthread joins when it is
  // destroyed, so the flag has to be set before the end of the test, or the join would wait
  // forever.
  const std::jthread threads[] = {
      repeat([] { TNode::GetProjectsFileList(); }),
      repeat([] { Children(TGlobalNodes::PlacesNode()); }),
      repeat([&] {
        NodeClient client;
        // The look-up may give null while another thread has the graph closed.
        if (const TNodePtr folder = Node("folder"))
          client.Observe(folder, kNotifyChildren | kNotifyDeepChildren);
      }),
  };
  for (int round = 0; round < 50; ++round) Reopen();
  isDone = true;
  EXPECT_THAT(Children(Node("folder")), ElementsAre("a"));
}

}  // namespace
