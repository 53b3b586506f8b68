/*
 * Checks what links do when their target is deleted, moved, renamed or shared. The links and the
 * target lie in separate folders, and the client observes only the links, so what it receives is
 * what the links tell after following the target. The target's events are handled on another
 * queue, so most checks wait.
 */
#include "events/NotifierList.h"
#include "nodes/GraphTest.h"
#include "tests/NodeClient.h"

namespace {

class InternalNotifierTest : public GraphTest {
 protected:
  void SetUp() override {
    Open();
    fTarget = FileNode("targets/target");
    // A folder apart from the target's, so a test can rename that one and leave the paths of the
    // links alone.
    Folder("links");
  }

  // Both lead to the target, and the client observes them.
  TNodePtr Symlink() {
    std::filesystem::create_symlink(At("targets/target"), At("links/symlink"));
    return Followed("links/symlink");
  }
  TNodePtr AliasFile() {
    const TString name = "alias";
    TFSInfo::Ptr made;
    EXPECT_EQ(Record("links")->SetAlias(fTarget->GetFSInfo().get(), &name, nullptr, made),
              kStatusOK);
    return Followed("links/alias");
  }
  TNodePtr Followed(const std::string& name) {
    const TNodePtr alias = Node(name);
    TNodePtr target;
    // Following the alias gives it the target that the tests then ask for.
    EXPECT_EQ(alias->FollowAlias(target, nullptr, kNoOptions), kStatusOK);
    EXPECT_EQ(target, fTarget);
    fClient.Observe(alias, kNotifySelf);
    return alias;
  }

  TNodePtr fTarget;
  NodeClient fClient;
};

TEST_F(InternalNotifierTest, ALinkLetsGoOfATargetThatWasDeleted) {
  const TNodePtr symlink = Symlink();
  std::filesystem::remove(At("targets/target"));
  // An empty list shows that the link has also taken back its registration, and has not just
  // forgotten the target.
  EXPECT_TRUE(fClient.WaitUntil([&] { return !fTarget->GetNotifierList().Notifiers(); }));
  EXPECT_FALSE(symlink->GetAliasTarget());
}

TEST_F(InternalNotifierTest, AnAliasFileFollowsAMovedTargetAndASymlinkDoesNot) {
  const TNodePtr alias = AliasFile(), symlink = Symlink();
  // Only the event is sent and the file stays where it is. The target is thus not in the trash,
  // and the alias has no reason to let go.
  fTarget->SendNotification(kEventMoved, fTarget);
  EXPECT_TRUE(fClient.WaitFor(kEventPropertyChanged, symlink, prAliasTargetChanged));
  // The symlink's event says nothing of the alias, whose handling must also be over before the
  // check that it kept its target.
  Settle();
  EXPECT_FALSE(symlink->GetAliasTarget());
  EXPECT_EQ(alias->GetAliasTarget(), fTarget);
}

TEST_F(InternalNotifierTest, ASymlinkDoesNotFollowATargetThatAnotherProgramRenames) {
  const TNodePtr alias = AliasFile(), symlink = Symlink();
  std::filesystem::rename(At("targets/target"), At("targets/backup"));
  ASSERT_TRUE(fClient.WaitUntil([&] { return !symlink->GetAliasTarget(); }));
  // The alias must lead to the node that the new name gives.
  EXPECT_EQ(alias->GetAliasTarget(), Node("targets/backup"));
}

TEST_F(InternalNotifierTest, ASymlinkLetsGoOfATargetWhoseFolderWasRenamed) {
  const TNodePtr alias = AliasFile(), symlink = Symlink();
  // The target keeps its own name, but the path that the symlink names no longer exists.
  std::filesystem::rename(At("targets"), At("renamed"));
  EXPECT_TRUE(fClient.WaitUntil([&] { return !symlink->GetAliasTarget(); }));
  EXPECT_EQ(alias->GetAliasTarget(), fTarget);
}

TEST_F(InternalNotifierTest, AnAliasShowsThatItsTargetIsShared) {
  const TNodePtr alias = AliasFile();
  // Reaches the alias as a change of another property, its icon, which is what the client waits
  // for.
  fTarget->SendNotification(kEventPropertyChanged, fTarget, prIsTopLevelSharedItem);
  EXPECT_TRUE(fClient.WaitFor(kEventPropertyChanged, alias, prIconRef));
}

TEST_F(InternalNotifierTest, ATargetDoesNotKeepItsAliasAlive) {
  std::filesystem::create_symlink(At("targets/target"), At("links/symlink"));
  TNodePtr symlink = TNode::CreateNode({}, Record("links/symlink"));
  symlink->SetAliasTarget(fTarget, /*notify=*/false);
  // Without this, the last check would pass even if no registration had ever been made.
  ASSERT_TRUE(fTarget->GetNotifierList().Notifiers());
  // Gives up the test's reference. The wait below ends only if the registration does not keep the
  // symlink alive.
  symlink = {};
  EXPECT_TRUE(fClient.WaitUntil([&] { return !fTarget->GetNotifierList().Notifiers(); }));
}

}  // namespace
