#include "helper/HelperTest.h"
#include "helper/Refusals.h"
#include "platform/objects/Values.h"
#include "tests/HomeFolder.h"
#include "tests/MountedVolume.h"

using namespace HelperProtocol;
using testing::ElementsAre;
using testing::Pair;

namespace {

class HelperTrashTest : public HelperTest {
 protected:
  HelperTrashTest() { SetMode(fTrash, 0700); }

  // The store comes first in no listing that matters: it goes last.
  void ThrowAway(std::initializer_list<const char*> names) const {
    for (const char* name : names) File(fTrash + "/" + name);
    File(fTrash + "/.VK_Store");
  }
  bool HasTrash(const std::string& name) const { return Has(fTrash + "/" + name); }

  int32_t Empty(const std::string& folder, int64_t answer = kStatusOK) {
    client.answer = [answer](const VrelMessage&) { return answer; };
    return Send(Request(kRunTrash.request, folder)
                    .set(kUserVisibleItemsCompleted, 10)
                    .set(kItemsCompleted, 20));
  }

  const HomeFolder fHome;
  const std::string fTrash = fHome.MakeFolder(".Trash");
};

TEST_F(HelperTrashTest, IsEmptiedAndStays) {
  File("outside/file");
  ThrowAway({"a", "folder/b"});
  std::filesystem::create_directory_symlink(At("outside"), fTrash + "/link");
  EXPECT_EQ(Empty(fTrash), kStatusOK);
  EXPECT_TRUE(std::filesystem::is_empty(fTrash));
  EXPECT_TRUE(Has("outside/file"));
  EXPECT_EQ(client.last[kTrashStatus].get(kFSItemsTotal), 24);
  EXPECT_EQ(client.last[kTrashStatus].get(kUserVisibleItemsCompleted), 14);
}

TEST_F(HelperTrashTest, NoOtherFolderIsEmptied) {
  File("documents/file");
  std::filesystem::create_directory_symlink(fTrash, At("link"));
  ThrowAway({"a"});
  for (const std::string& folder : {At("documents"), At("link"), fTrash + "/..", fHome.Path()})
    EXPECT_EQ(Empty(folder), kStatusNoItem) << folder;
  EXPECT_TRUE(Has("documents/file") && HasTrash("a"));
}

TEST_F(HelperTrashTest, WhatIsSkippedKeepsItsPutBackPlace) {
  ThrowAway({"a", "locked", "z"});
  Lock(fTrash + "/locked");
  EXPECT_EQ(Empty(fTrash, kStatusItemLocked), kStatusOK);
  EXPECT_THAT(Questions(), ElementsAre(Pair("locked", kStatusItemLocked)));
  EXPECT_TRUE(HasTrash("locked") && HasTrash(".VK_Store"));
  EXPECT_FALSE(HasTrash("a") || HasTrash("z"));
}

TEST_F(HelperTrashTest, StopLeavesTheRest) {
  ThrowAway({"a", "b"});
  Lock(fTrash + "/a");
  Lock(fTrash + "/b");
  EXPECT_EQ(Empty(fTrash, kStatusCancelled), kStatusCancelled);
  EXPECT_EQ(client.questions.size(), 1u);
  EXPECT_TRUE(HasTrash("a") && HasTrash("b") && HasTrash(".VK_Store"));
}

TEST_F(HelperTrashTest, OldItemsAreThoseThatCameBeforeTheDate) {
  ThrowAway({"a"});
  std::filesystem::last_write_time(fTrash + "/a", {});  // the file is old, but has just come
  const QkAbsoluteTime now = QkAbsoluteTimeGetCurrent();
  EXPECT_EQ(client.RemoveTrashItemsOlderThanDate(Text(fTrash), now - 1000), kStatusOK);
  EXPECT_TRUE(HasTrash("a"));
  EXPECT_EQ(client.RemoveTrashItemsOlderThanDate(Text(fTrash), now + 1000), kStatusOK);
  EXPECT_FALSE(HasTrash("a"));
  File("documents/file");
  EXPECT_EQ(client.RemoveTrashItemsOlderThanDate(Text(At("documents")), now + 1000), kStatusNoItem);
}

TEST_F(HelperTrashTest, OnlyTheUsersOwnIsRepaired) {
  Folder("documents");
  SetMode("documents", 0755);
  SetMode(fTrash, 0755);
  EXPECT_EQ(client.RepairTrash(Text(At("documents"))), kStatusNoItem);
  EXPECT_EQ(client.RepairTrash(Text(fTrash)), kStatusOK);
  EXPECT_EQ(ModeOf("documents"), 0755u);
  EXPECT_EQ(ModeOf(fTrash), 0700u);
}

using HelperTrashAsRoot = HelperTrashTest;

TEST_F(HelperTrashAsRoot, AVolumeInsideIsLeftAlone) {
  ThrowAway({"folder/volume/covered"});
  const std::string volume = fTrash + "/folder/volume";
  if (mount("memory", volume.c_str(), "tmpfs", 0, "") != 0) GTEST_SKIP() << "may not mount";
  File(volume + "/file");
  EXPECT_EQ(Empty(fTrash), kStatusOK);
  EXPECT_THAT(Questions(), ElementsAre(Pair("volume", kStatusBusy)));
  EXPECT_TRUE(Has(volume + "/file"));
  umount2(volume.c_str(), MNT_DETACH);
}

}  // namespace
