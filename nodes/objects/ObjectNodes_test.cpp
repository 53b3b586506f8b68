/*
 * Checks what object nodes answer about files on the disk, custom nodes and cloud libraries: their
 * place, size, type, tags, children and events. ObjectNodeTest starts with an open graph and finds
 * its nodes by URL. UnopenedObjectNodeTest leaves the opening to the test, for answers that depend
 * on what was set up or created before it.
 */
#include "nodes/objects/ObjectNodes.h"

#include <thread>

#include "foundation/Cast.h"
#include "fsaccess/items/TagEncoding.h"
#include "nodes/GraphTest.h"
#include "nodes/objects/CloudLibraryNodes.h"
#include "nodes/objects/NotingObserver.h"
#include "platform/sources/CloudAccounts.h"
#include "tamsket/objects/CustomNodes.h"
#include "tamsket/objects/NodeIterator.h"
#include "tests/FakeSources.h"

namespace {

using testing::Each;
using testing::EndsWith;
using testing::HasSubstr;
using testing::IsNull;
using testing::Not;
using testing::NotNull;

class ObjectNodeTest : public GraphTest {
 protected:
  // Takes the public way through a URL, so a name with no file behind it gives null.
  TRef<WvNode*> Object(const std::string& name = "") const {
    return WvNode::wvNodeFromURL(URL(name).get());
  }
  static Names Walk(const TRef<WvNode*>& folder, bool includeInvisible) {
    Names names;
    // The iterator is used unchecked, so this suits only nodes that have one. A plain file does,
    // and its walk is empty.
    const auto iterator = WvNodeIterator::iteratorForWvNode(folder.get(), includeInvisible);
    for (TRef<WvNode*> child = iterator->first(); child; child = iterator->next())
      names.push_back(TString(child->fileName()).Str());
    std::ranges::sort(names);  // a first listing has the order of the disk
    return names;
  }
  // Makes a library node straight from a container, so that no account or provider has to be set
  // up. The documents path may lead to a folder that does not exist.
  TRef<WvVKNode*> Library(std::optional<std::string> documents) const {
    const auto container = QXContainer::with({.identifier = "app", .documentsPath = documents});
    return WvNodeFromTNode(TNode::CreateNode({}, std::make_shared<TFSInfo>(container.get())));
  }
};

TEST_F(ObjectNodeTest, DescribesAFileAndItsFolder) {
  File("a/b.txt", "12345");
  const TRef<WvNode*> file = Object("a/b.txt");
  EXPECT_EQ(file->parent(), Object("a"));
  EXPECT_EQ(TString(file->fileURL()->path()), Text(At("a/b.txt")));
  EXPECT_EQ(file->documentSize()->int64Value(), 5);
  EXPECT_EQ(TString(file->typeIdentifier()), "text/plain");
  EXPECT_EQ(file->contentModificationDate()->absoluteTime(),
            Record("a/b.txt")->GetModificationDate());
  EXPECT_FALSE(file->isFolder());
  // A file has no count at all, which is null and not the number 0.
  EXPECT_FALSE(file->childItemCount());
  EXPECT_TRUE(file->parent()->isFolder());
  EXPECT_FALSE(Object("missing"));
}

TEST_F(ObjectNodeTest, WalksAFolderWithOrWithoutItsInvisibleItems) {
  for (const char* name : {"d/.a", "d/b"}) File(name);
  EXPECT_EQ(Walk(Object("d"), /*includeInvisible=*/true), (Names{".a", "b"}));
  EXPECT_EQ(Walk(Object("d"), /*includeInvisible=*/false), Names{"b"});
  EXPECT_EQ(Walk(Object("d/b"), /*includeInvisible=*/true), Names{});
}

TEST_F(ObjectNodeTest, GivesTagsWithTheirColours) {
  File("a");
  // A file without tags gives null, not an empty array.
  EXPECT_FALSE(Object("a")->fetchTags(/*synchronous=*/true));
  // The colour 4 is encoded into the entry along with the name, and must come out again as the
  // 16-bit number 4 under "color".
  const auto encoded = ZvArray::with({as_zv(TagEncoding::CreateEncodedTag("Work"_qk, 4))});
  ASSERT_EQ(FileRecord("b")->SetTagsAndAttributes(encoded.get(), /*alreadyEncoded=*/true, 4),
            kStatusOK);
  const TRef<QkArrayRef> tags = Object("b")->fetchTags(/*synchronous=*/true);
  ASSERT_TRUE(tags);
  const ZvObject* const tag = tags->objectAtIndex(0);
  EXPECT_TRUE(QkEqual(tag->valueForKey("label").get(), "Work"_qk));
  EXPECT_TRUE(QkEqual(tag->valueForKey("color").get(), ZvNumber::with(int16_t{4}).get()));
}

TEST_F(ObjectNodeTest, ASizeThatCannotBeReadIsZero) {
  const TRef<WvNode*> computer = WvNodeFromTNode(TNode::GetSuperRootNode());
  // The main thread does not wait, and so gets a guess.
  std::jthread([&] {
    EXPECT_EQ(computer->propertyAsNumber(prLogicalSize)->int64Value(), 0);
  }).join();
}

TEST_F(ObjectNodeTest, NeverShowsANameInItsDescription) {
  const TNodePtr node = FileNode("Divorce.txt");
  // A removed node is described as invalid, and even then the name must stay out of the text.
  node->Remove(/*removeStoreProperties=*/false, nullptr);
  const std::string text = WvNodeFromTNode(node)->debugDescription();
  EXPECT_THAT(text, Not(HasSubstr("Divorce")));
  EXPECT_THAT(text, EndsWith(", **** invalid ****>"));
}

TEST_F(ObjectNodeTest, ACustomNodeIsAFolderNamedAfterItsClass) {
  const TRef<WvNode*> node = TAutoRef(new WvCustomNode("Basket"));
  EXPECT_EQ(TString(node->displayName()), "Basket");
  EXPECT_TRUE(node->isFolder());
  EXPECT_FALSE(node->_uiParent());
  // Two nodes of one name must still have different identifiers. The first is alive while the
  // second is made, so an address in the identifier cannot be the same for both.
  EXPECT_NE(TString(node->itemIdentifier()),
            TString(TAutoRef(new WvCustomNode("Basket"))->itemIdentifier()));
}

TEST_F(ObjectNodeTest, ALibraryShowsItsDocumentsFolder) {
  File("Documents/a");
  const TRef<WvVKNode*> library = Library(At("Documents"));
  EXPECT_EQ(Walk(library, /*includeInvisible=*/true), Names{"a"});
  // Changes happen in the documents folder, so that is what has to be observed in place of the
  // library.
  EXPECT_EQ(library->nodesToObserve(), WvNode::List{Object("Documents")});

  NotingObserver observer;
  // An event of the documents folder reaches the observer as one of the library, under the
  // library's name. An event of a child keeps the child as its node.
  Tell(library, kEventPropertyChanged, Node("Documents"), observer);
  Tell(library, kEventPropertyChanged, Node("Documents/a"), observer);
  EXPECT_EQ(observer.calls, (Names{"renamed " + library->asTNode()->Name().Str(), "renamed a"}));
}

TEST_F(ObjectNodeTest, ALibraryWithoutDocumentsAnswersNothing) {
  // With no folder behind the path there is nothing to pass the questions on to. The answers are
  // then null or empty, and not the zero that other nodes give for a size that cannot be read.
  const TRef<WvVKNode*> library = Library(At("missing"));
  EXPECT_FALSE(
      library->iteratorIncludingInvisibleItems(/*includeInvisible=*/true, /*synchronous=*/true));
  EXPECT_FALSE(library->creationDate());
  EXPECT_FALSE(library->propertyAsNumber(prLogicalSize));
  EXPECT_FALSE(library->tags());
  EXPECT_FALSE(library->lastUsedDate());
  EXPECT_TRUE(library->nodesToObserve().empty());
}

class UnopenedObjectNodeTest : public ObjectNodeTest {
 protected:
  // Empty, so that the setup of the base class does not run and the test chooses when to call
  // Open().
  void SetUp() override {}
};

TEST_F(UnopenedObjectNodeTest, NodesAreFoundOnlyWhileTheLibraryIsOpen) {
  // Looks all four up anew at each call, so the same question can be put before, during and after
  // the time the library is open.
  const auto find = [this] {
    return WvNode::List{Object(), WvNode::OstrelLibrariesContainer(),
                        WvNode::dataSeparatedOstrelLibrariesContainer(),
                        WvNode::providerDomainsContainer()};
  };
  EXPECT_THAT(find(), Each(IsNull()));
  Open();
  EXPECT_THAT(find(), Each(NotNull()));
  // Fetched while the library is open and kept beyond Close(): an old reference must remain
  // usable, and its walk simply finds nothing.
  const TRef<WvNode*> boot = WvNodeFromTNode(TNode::GetBootNode());
  Close();
  EXPECT_THAT(find(), Each(IsNull()));
  EXPECT_EQ(Walk(boot, /*includeInvisible=*/true), Names{});
}

TEST_F(UnopenedObjectNodeTest, ANodeOfAClientCanHaveTasksThoughItIsOlderThanTheOpen) {
  // Made before Open(), so whatever it was given at its creation cannot have come from the open
  // library. It must reach a queue all the same.
  const TRef<WvNode*> early = TAutoRef(new WvCustomNode);
  Open();
  EXPECT_TRUE(early->asTNode()->GetVolumeInfo()->GetSynchingRuvoQueue());
}

// Sources are registered before the library opens.
TEST_F(UnopenedObjectNodeTest, EachAccountHasADefaultContainerWhoeverServesIt) {
  for (const SourceMode mode : {SourceMode::Legacy, SourceMode::ProvidersWithCloudDrive}) {
    WithSources(mode, [&](FakeSources& sources) {
      Folder("own/com~corvell~Stratafile");
      Folder("work/com~corvell~Stratafile");
      // Both branches describe the same two accounts, "own" and the data-separated "work", to
      // whichever fake serves them in this mode. The expectations below can then be shared.
      if (sources.providers) {
        sources.providers->SetDomains({{.identifier = "own",
                                        .storagePaths = {At("own")},
                                        .isCloudDrive = true,
                                        .isMain = true},
                                       {.identifier = "work",
                                        .storagePaths = {At("work")},
                                        .isCloudDrive = true,
                                        .isDataSeparated = true}});
      } else {
        sources.cloudDrive->SetAccounts(
            {{.identifier = "own", .root = At("own")},
             {.identifier = "work", .isDataSeparated = true, .root = At("work")}});
      }
      Open();
      EXPECT_EQ(WvNode::OstrelDefaultContainer(), Object("own/com~corvell~Stratafile"));
      EXPECT_EQ(WvNode::dataSeparatedOstrelDefaultContainer(),
                Object("work/com~corvell~Stratafile"));
      // The next mode creates the same folders again and should start without those of this one.
      std::filesystem::remove_all(Path());
    });
  }
}

}  // namespace
