/*
 * Checks what goes along with a change of an alias's target: one event for each real change, a
 * registration on the current target and on no other, and the flags in the record. Targets are
 * mostly set by hand, without reading the alias file, so the tests can point `fAlias` at any node.
 * Observers makes the registration visible from the target's side. Settle lets running tasks
 * finish where one could still hold a node.
 */
#include "nodes/aliases/AliasTarget.h"

#include <thread>

#include "events/NotifierList.h"
#include "nodes/aliases/AliasTest.h"

namespace {

using testing::ElementsAre;
using testing::IsEmpty;

class AliasTargetTest : public AliasTest {
 protected:
  void SetUp() override {
    AliasTest::SetUp();
    fFile = FileNode("file");
    fFolder = FolderNode("folder");
    // The file leads to "file", but the node knows no target until one is set or followed.
    fAlias = AliasNode("alias", "file");
  }
  // Counts the observers with the option under which an alias registers on its target.
  static int Observers(const TNodePtr& node) { return node->GetNotifierList().Count(kNotifySelf); }

  TNodePtr fFile, fFolder, fAlias;
};

TEST_F(AliasTargetTest, OnlyAChangeOfTheTargetIsAnnounced) {
  ValueOf<TRef<IconRef>>(fAlias, prIconRef);  // or the placeholder's need of it would be news
  NodeClient client;
  client.Observe(fAlias, kNotifySelf);
  const SeenEvent changed = {kEventPropertyChanged, fAlias, prAliasTargetChanged};

  // The placeholder comes without an event, and the real target that replaces it brings one.
  // Setting that target a second time changes nothing, so `changed` is seen once.
  TAliasTarget(*fAlias).SetUnresolvedTarget();
  EXPECT_THAT(client.Take(), IsEmpty());
  fAlias->SetAliasTarget(fFile, /*notify=*/true);
  fAlias->SetAliasTarget(fFile, /*notify=*/true);
  EXPECT_THAT(client.Take(), ElementsAre(changed));
  fAlias->SetAliasTarget(fFolder, /*notify=*/false);
  EXPECT_THAT(client.Take(), IsEmpty());
  fAlias->ClearAliasTarget(/*notify=*/true);
  EXPECT_THAT(client.Take(), ElementsAre(changed));
}

TEST_F(AliasTargetTest, AnAliasObservesItsTargetAndTellsItsKind) {
  fAlias->SetAliasTarget(fFolder, /*notify=*/false);
  EXPECT_TRUE(fAlias->AliasIsContainer());
  EXPECT_EQ(Observers(fFolder), 1);

  fAlias->SetAliasTarget(fFile, /*notify=*/false);
  EXPECT_FALSE(fAlias->AliasIsContainer());
  // The registration has moved along and was not just added to the new target.
  EXPECT_EQ(Observers(fFolder), 0);
  EXPECT_EQ(Observers(fFile), 1);
}

TEST_F(AliasTargetTest, AnItemThatIsNoAliasTakesNoTarget) {
  fFile->SetAliasTarget(fFolder, /*notify=*/true);
  EXPECT_FALSE(fFile->GetAliasTarget());
}

TEST_F(AliasTargetTest, AnAliasThatEndsLetsGoOfItsTarget) {
  TNodePtr alias = TNode::CreateNode(
      {}, std::make_shared<TFSInfo>(FSInfoVirtualType::Alias, "mine", nullptr, TCatalogInfo()));
  alias->SetAliasTarget(fFile, /*notify=*/false);
  // No task may hold the alias any longer, so that the next line drops the last reference and the
  // destructor runs.
  Settle();
  alias = {};
  EXPECT_EQ(Observers(fFile), 0);
}

TEST_F(AliasTargetTest, ThreadsLeaveOneRegistrationAndNoPlaceholderOverATarget) {
  const auto repeat = [](auto step) {
    return std::jthread([step] {
      for (int i = 0; i < 500; ++i) step();
    });
  };
  // Each round ends with a set, so the last of these calls to take effect leaves a real target.
  // The third thread fills in a placeholder only while there is none, and so cannot displace it.
  const auto setTo = [&](const TNodePtr& target) {
    return repeat([&, target] {
      fAlias->ClearAliasTarget(/*notify=*/false);
      fAlias->SetAliasTarget(target, /*notify=*/false);
    });
  };
  {
    const std::jthread threads[] = {setTo(fFile), setTo(fFolder),
                                    repeat([&] { TAliasTarget(*fAlias).SetUnresolvedTarget(); })};
  }
  const TNodePtr target = fAlias->GetAliasTarget();
  ASSERT_TRUE(target == fFile || target == fFolder);
  // The comparison gives 1 for the final target and 0 for the other: no registration was left
  // behind or made twice.
  EXPECT_EQ(Observers(fFile), target == fFile);
  EXPECT_EQ(Observers(fFolder), target == fFolder);
}

TEST_F(AliasTargetTest, ASymlinkAnswersForItsTargetOnceThatIsKnown) {
  Folder("Sketcher.app");
  const TNodePtr link = LinkNode("link", "Sketcher.app");
  // Not followed yet, so the symlink says no, although it leads to a package.
  EXPECT_FALSE(TNode::IsDeferredForSymlink(link.get(), &TFSInfo::IsPackage));
  Follow(link);
  EXPECT_TRUE(TNode::IsDeferredForSymlink(link.get(), &TFSInfo::IsPackage));
}

TEST_F(AliasTargetTest, AnAliasOfAPackageStaysOneWhenItIsReadAgain) {
  Folder("Sketcher.app");
  for (const TNodePtr& alias :
       {LinkNode("link", "Sketcher.app"), AliasNode("other", "Sketcher.app")}) {
    Follow(alias);
    // Observes from here on, so that the events of the first resolution are not seen.
    NodeClient client;
    client.Observe(alias, kNotifySelf);
    // Reads the record afresh. The node passes on what it knows of the target, so old and new do
    // not differ and nothing is announced.
    Sync(alias);
    EXPECT_TRUE(ValueOf<bool>(alias, prIsPackage));
    EXPECT_THAT(client.Take(), IsEmpty());
  }
}

TEST_F(AliasTargetTest, AliasesThatLeadInCirclesEndWithTheirFolder) {
  File("folder/a");
  // "a" is a plain file at first and then becomes an alias of "b", which closes a circle of two.
  // The others lead to themselves and to the folder they lie in.
  WriteAlias("folder/b", "folder/a");
  WriteAlias("folder/a", "folder/b");
  WriteAlias("folder/itself", "folder/itself");
  MakeLink("folder/up", ".");
  // Weak pointers, since strong ones would keep alive the very nodes that have to go.
  std::vector<TWeakNodePtr> aliases;
  for (const char* name : {"folder/a", "folder/b", "folder/itself", "folder/up"}) {
    ASSERT_TRUE(Follow(Node(name)));
    aliases.emplace_back(Node(name));
  }
  Settle();
  // Aliases that hold each other as targets would never be freed unless the removal makes them let
  // go.
  fFolder->Remove(/*removeStoreProperties=*/false, /*events=*/nullptr);
  Settle();
  for (const TWeakNodePtr& alias : aliases) EXPECT_FALSE(alias.Lock());
}

TEST_F(AliasTargetTest, ASymlinkIsFollowedInTheBackgroundAndKeepsTheAnswer) {
  const TNodePtr link = LinkNode("link", "file");
  NodeClient client;
  client.Observe(link, kNotifySelf);
  // The answer does not matter here; the call starts the search in the background.
  link->AliasIsContainer();
  ASSERT_TRUE(client.WaitFor(kEventPropertyChanged, link, prIsFolder));
  EXPECT_FALSE(link->AliasIsContainer());

  // The new record knows nothing of the target, so the answer has to come from the one that the
  // node has found.
  link->SetFSInfo(Record("link"), /*keepProviderItem=*/false);
  EXPECT_FALSE(link->AliasIsContainer());
}

}  // namespace
