#include "tamsket/Children.h"

#include <gmock/gmock.h>

#include "api/ClientTest.h"
#include "events/tasks/NodeRequest.h"
#include "nodes/sidebar/SidebarTest.h"
#include "platform/objects/Error.h"

namespace {

using testing::IsEmpty;
using testing::UnorderedElementsAre;

struct DisposeIterator {
  void operator()(NodeIteratorRef iterator) const { NodeDisposeIterator(iterator); }
};
using Iterator = std::unique_ptr<TNodeIterator, DisposeIterator>;

class ChildrenTest : public ClientTest {
 protected:
  static Iterator IteratorOf(const TRef<NodeRef>& folder, NodeRequestRef request = nullptr,
                             NodeRequestOptions options = kNoOptions) {
    NodeIteratorRef iterator = nullptr;
    EXPECT_EQ(NodeNewIterator(folder.get(), &iterator, request, options), kStatusOK);
    return Iterator(iterator);
  }
  static Names NamesIn(const Iterator& iterator) {
    Names names;
    for (TAutoRef child(NodeIteratorFirst(iterator.get())); child;
         child = TAutoRef(NodeIteratorNext(iterator.get())))
      names.push_back(NodeOf(child)->Name().Str());
    return names;
  }
};

TEST_F(ChildrenTest, AFolderIsListedAndWalkedAnyNumberOfTimes) {
  File("a");
  File(".hidden");
  const Iterator all = IteratorOf(Handle());
  EXPECT_THAT(NamesIn(all), UnorderedElementsAre("a", ".hidden"));
  EXPECT_THAT(NamesIn(all), UnorderedElementsAre("a", ".hidden"));
  EXPECT_TRUE(NodeIteratorFullyPopulated(all.get()));
  EXPECT_THAT(NamesIn(IteratorOf(Handle(), nullptr, kIterateVisibleOnly)),
              UnorderedElementsAre("a"));

  uint64_t count = 0;
  EXPECT_EQ(NodeGetChildrenCount(Handle().get(), &count), kStatusOK);
  EXPECT_EQ(count, 2u);
}

TEST_F(ChildrenTest, AnIteratorPassesOverWhatWasRemovedButKeepsItsPlace) {
  File("a");
  File("b");
  const Iterator iterator = IteratorOf(Handle());
  const TAutoRef first(NodeIteratorFirst(iterator.get()));
  NodeOf(first)->Remove(/*removeStoreProperties=*/false, /*events=*/nullptr);
  EXPECT_EQ(NamesIn(iterator).size(), 1u);
  EXPECT_EQ(NodeIteratorSize(iterator.get()), 2u);
  EXPECT_EQ(TAutoRef(NodeIteratorAtIndex(iterator.get(), 0)), first);
  EXPECT_EQ(NodeIteratorAtIndex(iterator.get(), 2), nullptr);
}

TEST_F(ChildrenTest, WithARequestAFolderIsListedInTheBackground) {
  File("a");
  const TRef<NodeRef> folder = Handle();
  const TRef<TNodeRequest*> request = TNodeRequest::Make(nullptr);
  {
    const HeldQueue held(NodeOf(folder)->GetVolumeInfo()->GetSynchingRuvoQueue());
    const Iterator early = IteratorOf(folder, request->AsHandle());
    EXPECT_FALSE(NodeIteratorFullyPopulated(early.get()));
    EXPECT_THAT(NamesIn(early), IsEmpty());
  }
  Settle();
  const Iterator later = IteratorOf(folder, request->AsHandle());
  EXPECT_TRUE(NodeIteratorFullyPopulated(later.get()));
  EXPECT_THAT(NamesIn(later), UnorderedElementsAre("a"));
}

TEST_F(ChildrenTest, WhatHasNoChildrenGivesNoIterator) {
  const TRef<NodeRef> file = FileHandle("file");
  const TRef<NodeRef> folder = Handle();
  const auto iterate = [](const TRef<NodeRef>& handle) {
    NodeIteratorRef iterator = reinterpret_cast<NodeIteratorRef>(1);
    const VKStatus status = NodeNewSortedIterator(handle.get(), &iterator, nullptr, kNoOptions);
    EXPECT_EQ(iterator, nullptr);
    return status;
  };
  const auto count = [](const TRef<NodeRef>& handle) {
    uint64_t number = 7;
    const VKStatus status = NodeGetChildrenCount(handle.get(), &number);
    EXPECT_EQ(number, 0u);
    return status;
  };
  EXPECT_EQ(iterate(file), kStatusOK);
  EXPECT_EQ(count(file), kStatusOK);
  EXPECT_EQ(iterate(nullptr), kStatusNoValue);
  EXPECT_EQ(count(nullptr), kStatusNoItem);
  EXPECT_EQ(NodeNewIterator(folder.get(), nullptr, nullptr, kNoOptions), kStatusNoValue);
  EXPECT_EQ(NodeGetChildrenCount(folder.get(), nullptr), kStatusNoValue);

  EXPECT_EQ(NodeIteratorFirst(nullptr), nullptr);
  EXPECT_EQ(NodeIteratorNext(nullptr), nullptr);
  EXPECT_EQ(NodeIteratorAtIndex(nullptr, 0), nullptr);
  EXPECT_EQ(NodeIteratorSize(nullptr), 0u);
  EXPECT_TRUE(NodeIteratorFullyPopulated(nullptr));
  NodeDisposeIterator(nullptr);

  File("child");
  NodeContextClose();
  EXPECT_EQ(iterate(folder), kStatusNoItem);
  EXPECT_EQ(count(folder), kStatusNoItem);
}

TEST_F(ChildrenTest, TheErrorOfAListingReplacesAnEarlierOne) {
  for (const auto& [node, status] :
       {std::pair(Node(), kStatusOK), std::pair(TGlobalNodes::RootNode(), kStatusNoValue),
        std::pair(TNodePtr(), kStatusNoItem)}) {
    QkErrorRef error = ZvError::withPOSIX(kEIO, nullptr).detach();
    EXPECT_EQ(NodeCopyEnumeratorError(HandleOf(node).get(), &error), status);
    EXPECT_EQ(error, nullptr);
  }
}

// -- Finding

class ChildLookupTest : public ChildrenTest {
 protected:
  // The status, and the path of the child if there is one.
  using Answer = std::pair<VKStatus, std::string>;

  Answer Found(const std::string& name) const { return {kStatusOK, At(name)}; }
  static Answer Nothing(VKStatus status = kStatusOK) { return {status, ""}; }

  Answer Find(const std::string& folder, const std::string& name,
              NodeRequestRef request = nullptr) const {
    NodeRef child = nullptr;
    const VKStatus status =
        NodeCopyChildFromName(Handle(folder).get(), Text(name).Held(), &child, request);
    return {status, PathOf(NodeOf(TAutoRef(child)))};
  }
  // What the task of a look-up ends with. The call itself must have no answer yet.
  Answer FindLater(const std::string& folder, const std::string& name) const {
    const TRef<TNodeRequest*> request = TNodeRequest::Make(nullptr);
    EXPECT_EQ(Find(folder, name, request->AsHandle()), Nothing());
    Settle();
    const NodeTaskRef task = NodeRequestGetTask(request->AsHandle());
    return {NodeTaskGetStatus(task), PathOf(NodeOf(TAutoRef(NodeTaskGetNode(task))))};
  }

 private:
  static std::string PathOf(const TNodePtr& node) { return node ? node->Path().Str() : ""; }
};

TEST_F(ChildLookupTest, AChildIsFoundByTheNameThatIsShown) {
  File("folder/a");
  File("folder/b:c");
  File("outside");
  EXPECT_EQ(Find("folder", "a"), Found("folder/a"));
  EXPECT_EQ(Find("folder", "b/c"), Found("folder/b:c"));
  for (const char* name : {"none", "", ".", "..", "../outside"})
    EXPECT_EQ(Find("folder", name), Nothing()) << name;
  EXPECT_EQ(Find("folder", std::string(255, 'x')), Nothing());
  EXPECT_EQ(Find("folder", std::string(256, 'x')), Nothing(kStatusBadName));
  EXPECT_EQ(Find("outside", "a"), Nothing(kStatusNoValue));
}

TEST_F(ChildLookupTest, ALinkToAFolderIsLookedIntoAsThatFolder) {
  File("folder/a");
  MakeLink("link", "folder");
  MakeLink("second", "link");
  MakeLink("broken", "nowhere");
  MakeLink("toFile", "folder/a");
  EXPECT_EQ(Find("link", "a"), Found("folder/a"));
  EXPECT_EQ(Find("second", "a"), Found("folder/a"));
  EXPECT_EQ(Find("broken", "a"), Nothing(kStatusNoPath));
  EXPECT_EQ(Find("toFile", "a"), Nothing(kStatusNoValue));
}

TEST_F(ChildLookupTest, WithARequestATaskFindsTheChildOrNoNode) {
  File("folder/a");
  File("folder/b/c");
  MakeLink("link", "folder/b");
  EXPECT_EQ(FindLater("folder", "a"), Found("folder/a"));
  EXPECT_EQ(FindLater("link", "c"), Found("folder/b/c"));
  EXPECT_EQ(FindLater("folder", "none"), Nothing());

  const TRef<TNodeRequest*> request = TNodeRequest::Make(nullptr);
  EXPECT_EQ(Find("folder", "a", request->AsHandle()), Found("folder/a"));
  EXPECT_EQ(Find("folder/a", "b", request->AsHandle()), Nothing(kStatusNoValue));
  EXPECT_FALSE(request->GetTask());
}

// -- Entries of the sidebar

class SidebarEntriesTest : public SidebarTest {
 protected:
  void SetUp() override {
    SidebarTest::SetUp();
    Show(GlobalNode::kPlaces);
  }

  // An entry of the favourites, for a folder or another node.
  std::pair<VKStatus, TNodePtr> Add(const TNodePtr& target, uint32_t index,
                                    NodeRequestRef request = nullptr,
                                    PropertyListRef properties = nullptr) const {
    return AddTo(fContainer, target, index, request, properties);
  }
  static std::pair<VKStatus, TNodePtr> AddTo(const TNodePtr& container, const TNodePtr& target,
                                             uint32_t index, NodeRequestRef request = nullptr,
                                             PropertyListRef properties = nullptr) {
    NodeRef entry = nullptr;
    const VKStatus status = NodeCreateNewVirtualChildAtIndexWithProperties(
        Lend(container), Lend(target), index, properties, &entry, request);
    return {status, TNode::NodeFromNodeRef(TAutoRef(entry).get())};
  }
};

TEST_F(SidebarEntriesTest, AnEntryIsAddedFoundMovedAndRemoved) {
  const auto [status, entry] = Add(FolderNode("a"), 0);
  ASSERT_EQ(status, kStatusOK);
  Add(FolderNode("b"), UINT32_MAX);
  EXPECT_EQ(Listed(), "a b");

  NodeRef found = nullptr;
  uint32_t index = 9;
  EXPECT_EQ(NodeFindVirtualChild(Lend(fContainer), Lend(Node("a")), &found, &index), kStatusOK);
  EXPECT_EQ(TAutoRef(found).get(), Lend(entry));
  EXPECT_EQ(index, 0u);
  EXPECT_EQ(NodeFindVirtualChild(Lend(fContainer), Lend(Node()), &found, &index),
            kStatusNoSuchThing);
  EXPECT_EQ(found, nullptr);

  EXPECT_EQ(NodeSetVirtualNodeIndex(Lend(entry), 1), kStatusOK);
  EXPECT_EQ(Listed(), "b a");
  EXPECT_FALSE(NodeVirtualChildLocked(Lend(entry)));
  EXPECT_EQ(NodeRemoveVirtualNode(Lend(entry)), kStatusOK);
  EXPECT_EQ(Listed(), "b");
}

TEST_F(SidebarEntriesTest, ATaskAddsOrMovesAnEntryAndEndsWithTheResult) {
  const TRef<TNodeRequest*> request = TNodeRequest::Make(nullptr);
  const auto statusOfTask = [&] {
    Settle();
    return NodeTaskGetStatus(NodeRequestGetTask(request->AsHandle()));
  };
  uint32_t end = 0;
  for (const char* name : {"a", "b", "c", "d"}) {
    EXPECT_EQ(Add(FolderNode(name), end++, request->AsHandle()).first, kStatusOK);
    EXPECT_EQ(statusOfTask(), kStatusOK);
  }
  ASSERT_TRUE(ComesToShow("a b c d"));
  EXPECT_EQ(NodeSetVirtualChildIndex(Lend(Entry("a")), 2, request->AsHandle()), kStatusOK);
  EXPECT_EQ(statusOfTask(), kStatusOK);
  EXPECT_EQ(Listed(), "b c a d");

  const TNodePtr gone = FileNode("gone");
  std::filesystem::remove(At("gone"));
  EXPECT_EQ(Add(gone, 0, request->AsHandle()).first, kStatusOK);
  EXPECT_EQ(statusOfTask(), kStatusNoItem);
}

TEST_F(SidebarEntriesTest, OnlyAListTakesEntriesAndOnlyWhatLeadsSomewhere) {
  const TNodePtr folder = FolderNode("a");
  const TNodePtr document = TNode::CreateNode(
      {}, std::make_shared<TFSInfo>(FSInfoVirtualType::Document, "mine", nullptr, TCatalogInfo()));
  EXPECT_EQ(AddTo(Node(), folder, 0).first, kStatusNoValue);
  EXPECT_EQ(Add(document, 0).first, kStatusNoValue);
  EXPECT_EQ(Add({}, 0).first, kStatusNoValue);
  NodeRef entry = nullptr;
  EXPECT_EQ(NodeCreateVirtualChildAtIndexIn(Lend(fContainer), Lend(document), 0, &entry),
            kStatusNoValue);
  EXPECT_EQ(Listed(), "");

  PropertyList properties;
  (*properties.fMap)[prKind] = TPropertyValue(TString("smb://server/share"));
  (*properties.fMap)[prName] = TPropertyValue(TString("Share"));
  EXPECT_EQ(Add(document, 0, /*request=*/nullptr, ToNodePropertyListRef(&properties)).first,
            kStatusOK);
  EXPECT_EQ(NodeCreateVirtualChildAtIndexIn(Lend(fContainer), Lend(folder), 0, &entry), kStatusOK);
  EXPECT_TRUE(TAutoRef(entry));
  EXPECT_EQ(Listed(), "a Share");
}

TEST_F(SidebarEntriesTest, AListIsCompleteWhenItIsFirstListed) {
  Add(FolderNode("a"), 0);
  fClient.reset();
  fContainer = nullptr;
  Close();
  Settle();
  Open();
  EXPECT_EQ(Children(TGlobalNodes::PlacesNode()), Names{"a"});
}

// -- Nodes of the client's own

TEST_F(ChildrenTest, NewItemsAreMadeAtOnceOrByATask) {
  const TRef<NodeRef> folder = FolderHandle("f");
  const TRef<NodeRef> target = FileHandle("target");
  const TRef<QkURLRef> url = ZvURL::withString("https://example.org/"_qk);
  const TRef<QkDictionaryRef> text =
      ZvDictionary::with({{"TEXT"_qk, ZvData::with(std::span<const uint8_t>())}});
  using Make = std::function<VKStatus(QkStringRef name, NodeRef * child, NodeRequestRef request)>;
  const Make kMakers[] = {
      [&](auto name, auto child, auto request) {
        return NodeCreateNewFolder(folder.get(), name, nullptr, nullptr, child, request,
                                   kNoOptions);
      },
      [&](auto name, auto child, auto request) {
        return NodeCreateNewAlias(folder.get(), name, nullptr, nullptr, target.get(), child,
                                  request, kNoOptions);
      },
      [&](auto name, auto child, auto request) {
        return NodeCreateNewLocation(folder.get(), name, nullptr, nullptr, url.get(), child,
                                     request, kNoOptions);
      },
      [&](auto name, auto child, auto request) {
        return NodeCreateNewClipping(folder.get(), name, nullptr, nullptr, "clpt"_4cc, text.get(),
                                     child, request, kNoOptions);
      },
      [&](auto name, auto child, auto request) {
        return NodeCreateNewFile(folder.get(), name, nullptr, nullptr, child, request, kNoOptions);
      }};
  const TRef<TNodeRequest*> request = TNodeRequest::Make(nullptr);
  for (const Make& make : kMakers) {
    const std::string number = std::to_string(&make - kMakers);
    NodeRef child = nullptr;
    EXPECT_EQ(make(TString("now " + number), &child, nullptr), kStatusOK) << number;
    EXPECT_EQ(NodeOf(TAutoRef(child))->GetParent(), NodeOf(folder)) << number;

    EXPECT_EQ(make(TString("later " + number), &child, request->AsHandle()), kStatusOK) << number;
    EXPECT_EQ(child, nullptr);
    Settle();
    const NodeTaskRef task = NodeRequestGetTask(request->AsHandle());
    EXPECT_EQ(NodeTaskGetStatus(task), kStatusOK) << number;
    const TAutoRef made(NodeTaskGetNode(task));
    EXPECT_THAT(NodeOf(made)->Name().Str(), testing::StartsWith("later " + number));
    EXPECT_TRUE(std::filesystem::exists(NodeOf(made)->Path().Str()));
  }
  NodeRef child = nullptr;
  EXPECT_EQ(kMakers[0](TString("now 0"), &child, nullptr), kStatusExists);
  EXPECT_EQ(NodeCreateNewFolder(target.get(), TString("a"), nullptr, nullptr, &child, nullptr,
                                kNoOptions),
            kStatusNoContainer);
  EXPECT_EQ(child, nullptr);
}

TEST_F(ChildrenTest, AClientMakesVirtualNodes) {
  const TRef<NodeRef> file = FileHandle("file");
  const auto make = [&](const TRef<NodeRef>& target) {
    NodeRef node = nullptr;
    EXPECT_EQ(NodeCreateNewVirtualNode(Handle().get(), "mine"_qk, target.get(), kNoOptions, &node),
              kStatusOK);
    return NodeOf(TAutoRef(node));
  };
  EXPECT_EQ(make(nullptr)->VirtualType(), FSInfoVirtualType::Document);
  EXPECT_EQ(make(nullptr)->GetParent(), Node());
  EXPECT_EQ(make(file)->GetAliasTarget(), NodeOf(file));

  NodeRef folder = nullptr;
  EXPECT_EQ(NodeCreateNewVirtualFolder(nullptr, "mine"_qk, nullptr, &folder), kStatusOK);
  EXPECT_EQ(NodeOf(TAutoRef(folder))->Name(), "mine");
  EXPECT_EQ(NodeCreateNewVirtualFolder(nullptr, nullptr, nullptr, &folder), kStatusNoValue);
  EXPECT_EQ(folder, nullptr);
}

}  // namespace
