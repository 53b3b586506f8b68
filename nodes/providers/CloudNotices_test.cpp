#include "nodes/providers/CloudNotices.h"

#include "nodes/GraphTest.h"
#include "platform/threads/NotificationCenter.h"

namespace {

class DownloadNotices : public GraphTest {
 protected:
  void Announce(const std::string& name) const {
    QkNotificationCenter::distributed().post(kDownloadChangedNotification, Text(At(name)).Held(),
                                             nullptr);
    Settle();
  }
};

TEST_F(DownloadNotices, SynchroniseTheNodeBehindASymlink) {
  const TNodePtr file = FileNode("real/a", "x");
  std::filesystem::create_symlink("real", At("link"));
  Children(Node());
  ASSERT_EQ(ValueOf<int64_t>(file, prLogicalSize), 1);

  File("real/a", "xyz");
  Announce("link/a");
  EXPECT_EQ(file->GetFSInfo()->GetLogicalSize(), 3);
}

TEST_F(DownloadNotices, ForAPathThatLeavesTheGraphChangeNothing) {
  const TNodePtr folder = FolderNode("known");
  const TFSInfo::Ptr before = folder->GetFSInfo();
  ASSERT_NE(before->GetMode() & 0777, 0711);
  File("known/a");
  SetMode("known", 0711);

  Announce("known/a");
  TNode::DownloadChangedCallback(nullptr);
  EXPECT_EQ(folder->GetFSInfo(), before);
  EXPECT_FALSE(folder->FindChildButDontSynchronize("a"));
}

}  // namespace
