/*
 * Follows aliases and symlinks on a real disk through TNode::FollowAlias, and checks which node
 * comes out and which target the alias keeps. Without a request the answer is found at once on the
 * caller's thread; with one, a placeholder is given until a task has run. Since a found target is
 * remembered, the order of calls within a test matters, and kResolveAgain is what forces a new
 * look.
 */
#include "events/tasks/NodeRequest.h"
#include "nodes/aliases/AliasTest.h"
#include "nodes/globals/GlobalNodes.h"

namespace {

using AliasResolutionTest = AliasTest;

TEST_F(AliasResolutionTest, EachKindOfItemLeadsWhereItShould) {
  const TNodePtr file = FileNode("file");
  const TNodePtr alias = AliasNode("alias", "file");
  const TNodePtr second = AliasNode("second", "alias");
  EXPECT_EQ(Follow(file), file);
  EXPECT_EQ(Follow(alias), file);
  EXPECT_EQ(Follow(LinkNode("link", "file")), file);
  EXPECT_EQ(Follow(second), alias);
  // The call before has stored `alias` as the target. As that is an alias itself, following deeply
  // discards it and resolves anew.
  EXPECT_EQ(Follow(second, kFollowDeeply), file);
  EXPECT_FALSE(Follow(LinkNode("broken", "nowhere")));
  EXPECT_FALSE(Follow(LinkNode("circle", "circle")));
}

TEST_F(AliasResolutionTest, AKnownTargetServesUntilItLeavesTheGraph) {
  const TNodePtr file = FileNode("file");
  const TNodePtr alias = AliasNode("alias", "file");
  EXPECT_FALSE(Follow(alias, kKnownTargetOnly));
  Follow(alias);
  EXPECT_EQ(Follow(alias, kKnownTargetOnly), file);

  std::filesystem::remove(At("file"));
  Sync(Node());
  // Starts with a value, to show that a failure empties it.
  TNodePtr target = file;
  EXPECT_EQ(alias->FollowAlias(target, nullptr, kNoOptions), kStatusNoTarget);
  EXPECT_FALSE(target || alias->GetAliasTarget());
}

TEST_F(AliasResolutionTest, WithARequestAPlaceholderStandsInUntilTheTaskHasRun) {
  const TNodePtr folder = FolderNode("folder");
  const TNodePtr alias = AliasNode("alias", "folder");
  NodeClient client;
  client.Observe(alias, kNotifySelf);
  const TRef<TNodeRequest*> request = TNodeRequest::Make(client.Notifier());

  TNodePtr placeholder;
  {
    // The task cannot run while the queues are held, so the placeholder can be looked at.
    const StQueuesHeld held(alias);
    ASSERT_EQ(alias->FollowAlias(placeholder, request->AsHandle(), kNoOptions), kStatusOK);
    EXPECT_TRUE(placeholder->IsUnresolved() && placeholder->IsContainer());
    EXPECT_EQ(placeholder->Name(), "folder");
    // A placeholder does not count as a known target, but a second call in the background gives
    // the same one.
    EXPECT_EQ(Follow(alias, kResolveInBackground), placeholder);
  }
  ASSERT_TRUE(client.WaitFor(kEventAliasResolved, alias));
  EXPECT_EQ(alias->GetAliasTarget(), folder);
}

TEST_F(AliasResolutionTest, TheTrashCanBeRefusedAtEitherEnd) {
  const TString trash = Node()->GetVolumeInfo()->TrashPath(/*create=*/true);
  // Makes sure that the files below land in the test's own home.
  ASSERT_TRUE(trash.Str().starts_with(fHome.Path()));
  const TNodePtr trashed = FileNode(trash.Str() + "/trashed");
  const TNodePtr alias = AliasNode("alias", trash.Str() + "/trashed");
  EXPECT_EQ(Follow(alias), trashed);
  // Without kResolveAgain the target known from the line before would be given, with no look at
  // where it lies.
  EXPECT_FALSE(Follow(alias, kRefuseTrashedTarget | kResolveAgain));
  EXPECT_FALSE(alias->GetAliasTarget());

  File("file");
  EXPECT_FALSE(Follow(AliasNode(trash.Str() + "/alias", "file"), kRefuseTrashedTarget));
}

TEST_F(AliasResolutionTest, AnAliasFileGetsANewTarget) {
  const TNodePtr first = FileNode("first");
  const TNodePtr second = FolderNode("second");
  const TNodePtr alias = AliasNode("alias", "first");
  EXPECT_EQ(first->SetNewAliasTarget(second), kStatusNotAlias);
  EXPECT_EQ(alias->SetNewAliasTarget({}), kStatusNotAlias);

  ASSERT_EQ(alias->SetNewAliasTarget(second), kStatusOK);
  EXPECT_EQ(alias->Validate(), kStatusOK);
  EXPECT_EQ(alias->GetAliasTarget(), second);
  // Reads the alias file again, which shows that the file was rewritten and not just the target in
  // memory.
  EXPECT_EQ(Follow(alias, kResolveAgain), second);
}

}  // namespace
