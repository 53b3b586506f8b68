/*
 * Creates items through TNode::CreateNewChild and compares three things: the status, the disk and
 * the graph. The fixture offers a call that returns node and status together, and one that expects
 * success in the root folder of the test. Where the user's rights do not suffice, a global maker
 * supplies a fake helper, and a global hook runs code between the making of the folder and the
 * creation of its node. Both globals outlast a test, so they have to be cleared.
 */
#include <gmock/gmock.h>

#include "nodes/GraphTest.h"
#include "nodes/children/ChildCreator.h"
#include "nodes/globals/GlobalNodes.h"
#include "tests/FakeHelper.h"
#include "tests/NodeClient.h"

namespace {

using Kind = TChildCreator::Kind;

class CreatingChildren : public GraphTest {
 protected:
  // Keeps a helper set by one test from reaching the next.
  ~CreatingChildren() override { gHelperMaker = nullptr; }

  // The new node, or the status in its place.
  static std::pair<TNodePtr, int32_t> Create(const TNodePtr& folder, const TChildCreator& request) {
    TNodePtr child;
    const int32_t status = folder->CreateNewChild(request, child);
    return {child, status};
  }
  TNodePtr Create(const TChildCreator& request) const {
    const auto [child, status] = Create(Node(), request);
    EXPECT_EQ(status, kStatusOK);
    return child;
  }

  // Adds a plus sign to the current name at each call: "a", "a+", "a++".
  static TUniqueNamer Numbers() {
    return TUniqueNamer([](const BrindaUniStr255* current, const BrindaUniStr255*,
                           NodeNameSyntaxHint, BrindaUniStr255* next) {
      (TString(*current) + "+").CopyToBrindaUniStr255(next);
      return kStatusOK;
    });
  }
};

TEST_F(CreatingChildren, EachKindIsOnTheDiskAndInTheGraph) {
  const TNodePtr target = FileNode("target", "text");
  Children(Node());

  // The slash in the requested name is a colon on the disk and in lookups by name.
  const TNodePtr folder = Create({.kind = Kind::Folder, .name = "new/folder"});
  EXPECT_TRUE(std::filesystem::is_directory(At("new:folder")));
  EXPECT_EQ(folder->GetParent(), Node());
  // The lookup must give the same node, not a second one for the same folder.
  EXPECT_EQ(Node("new:folder"), folder);

  const TNodePtr alias = Create({.kind = Kind::Alias, .name = "alias", .aliasTarget = target});
  EXPECT_TRUE(alias->IsAlias());
  TNodePtr found;
  EXPECT_EQ(alias->FollowAlias(found, nullptr, kResolveAgain), kStatusOK);
  EXPECT_EQ(found, target);

  const TRef<QkURLRef> url = ZvURL::withString("https://example.org/"_qk);
  const TNodePtr location = Create({.kind = Kind::Location, .name = "page", .locationURL = url});
  TRef<QkURLRef> kept;
  EXPECT_EQ(location->GetFSInfo()->CopyLocationDataFromFile(kept), kStatusOK);
  EXPECT_TRUE(QkEqual(kept.get(), url.get()));
  // The URL is written after the file was made, so the size must already include it. If the record
  // were older than the contents, the sync would change the value.
  const auto size = ValueOf<int64_t>(location, prLogicalSize);
  Sync(Node());
  EXPECT_EQ(ValueOf<int64_t>(location, prLogicalSize), size);

  const TNodePtr file = Create({.kind = Kind::EmptyFile, .name = "file"});
  EXPECT_TRUE(std::filesystem::is_empty(At("file")));
  EXPECT_EQ(file->GetFSInfo()->GetType(), "brok"_4cc);
}

TEST_F(CreatingChildren, ATakenNameGivesWayOnlyWithANamer) {
  Folder("a");
  // The request names no kind, which makes a folder.
  EXPECT_EQ(Create(Node(), {.name = "a"}).second, kStatusExists);
  EXPECT_EQ(Create({.name = "a", .uniqueNamer = Numbers()})->Name(), "a+");
}

TEST_F(CreatingChildren, WhatCannotBeMadeLeavesNothing) {
  // The first row has two faults, an empty name and a file as its folder, and shows that the name
  // is judged first. A virtual folder answers kStatusNoItem for a folder and kStatusNoValue for a
  // clipping. The last two rows lack the alias target and the URL.
  const TNodePtr file = FileNode("file");
  const TNodePtr virtualFolder = TGlobalNodes::RootNode();
  const std::tuple<TNodePtr, TChildCreator, int32_t> kCases[] = {
      {file, {.name = ""}, kStatusBadName},
      {file, {.name = "a"}, kStatusNoContainer},
      {virtualFolder, {.name = "a"}, kStatusNoItem},
      {virtualFolder, {.kind = Kind::Clipping, .name = "a"}, kStatusNoValue},
      {Node(), {.kind = Kind::Alias, .name = "a"}, kStatusNoItem},
      {Node(), {.kind = Kind::Location, .name = "a"}, kStatusNoValue},
  };
  for (const auto& [folder, request, status] : kCases) {
    const auto answer = Create(folder, request);
    EXPECT_EQ(answer.second, status);
    EXPECT_FALSE(answer.first);
  }
  // The attempts must leave no half-made item on the disk.
  EXPECT_THAT(Children(Node()), testing::ElementsAre("file"));
}

TEST_F(CreatingChildren, ANewFolderIsEmptyAndItsParentsObserversHearOfIt) {
  NodeClient client;
  client.Observe(Node(), kNotifyChildren);
  // Lets the events of the set-up arrive and drops them, so that the later Take sees just what the
  // creation caused.
  Settle();
  client.Take();
  const auto properties = std::make_shared<PropertyMap>();
  properties->emplace(prWayfenComment, TPropertyValue(TString("new")));
  const TNodePtr folder = Create({.name = "a", .properties = properties});
  EXPECT_EQ(ValueOf<int64_t>(folder, prPhysicalSize), 0);
  EXPECT_EQ(ValueOf<TString>(folder, prWayfenComment), "new");
  EXPECT_THAT(client.Take(), testing::Contains(SeenEvent{kEventChildAdded, folder}));
}

// Runs when the helper has made the folder but CreateNewChild has not yet seen it.
std::function<void()> gWhenMade;

// Stands in for a helper with more rights by opening the folder's mode first. The mode stays at
// 0700 afterwards, so a test that needs another refusal must set it again. A taken name gives
// kStatusExists, which makes the caller try the next one.
class MakingHelper final : public FakeHelper {
  int32_t CreateFolder(const TString& folder, const TString& name, TString& path) override {
    chmod(folder.c_str(), 0700);
    path = folder + "/" + name;
    if (!std::filesystem::create_directory(path.Str())) return kStatusExists;
    if (gWhenMade) gWhenMade();
    return kStatusOK;
  }
};

TEST_F(CreatingChildren, TheHelperMakesTheFolderThatTheUserMayNot) {
  const TNodePtr folder = FolderNode("f");
  Folder("f/a");
  // 0500 allows reading and entering but not writing, so the direct attempt is denied.
  SetMode("f", 0500);
  const TChildCreator request{.name = "a", .uniqueNamer = Numbers()};
  // No helper maker is set yet, so the refusal stands.
  EXPECT_EQ(Create(folder, {.name = "b"}).second, kStatusAccessDenied);
  gHelperMaker = [](bool) -> std::unique_ptr<IHelper> { return std::make_unique<MakingHelper>(); };
  // "a" is taken, so the namer's "a+" must reach the helper as well.
  const auto [made, status] = Create(folder, request);
  EXPECT_EQ(status, kStatusOK);
  ASSERT_TRUE(made);
  EXPECT_EQ(made->Name(), "a+");

  // Whoever finds the new item first has its node.
  SetMode("f", 0500);
  TNodePtr found;
  // Looks the folder up as soon as it exists, which gives it a node before CreateNewChild makes
  // its own. That first node must be the one returned, and it must not be removed as a namesake.
  gWhenMade = [&] { found = Node("f/new"); };
  EXPECT_EQ(Create(folder, {.name = "new"}).first, found);
  EXPECT_FALSE(found->IsRemoved());
  // The hook refers to a local of this test and must not outlive it.
  gWhenMade = nullptr;
}

}  // namespace
