/*
 * Calls the older C functions as a client would and checks their status, their results and who
 * owns what comes back. The fixture's helpers make files and lend handles. Taken turns a returned
 * handle back into the node behind it, so a test compares nodes, whatever form the item went
 * through. Text goes in as counted UTF-16 units, built by Units. Lists, iterators, descriptors and
 * event queues are disposed of by the test that made them.
 */
#include "tamsket/Legacy.h"

#include "api/ClientTest.h"
#include "nodes/globals/GlobalNodes.h"
#include "platform/threads/RunLoop.h"
#include "tests/HeldQueue.h"

namespace {

// UTF-16 text, as older programs hand it over.
struct Units {
  // Widens each char to one unit, which is right for ASCII only. No terminator is added, so size()
  // is the exact count that the functions expect.
  explicit Units(const std::string& ascii) : text(ascii.begin(), ascii.end()) {}
  const uint16_t* data() const { return text.data(); }
  size_t size() const { return text.size(); }
  std::vector<uint16_t> text;
};

class LegacyTest : public ClientTest {
 protected:
  // Adopts the reference that a function handed over. It is dropped when the call returns, while
  // the TNodePtr keeps the node itself.
  static TNodePtr Taken(NodeRef node) { return NodeOf(TAutoRef(node)); }
};

TEST_F(LegacyTest, EachFormOfAnItemLeadsBackToIt) {
  const TNodePtr file = FileNode("a");
  const NodeRef handle = Lend(file);
  QkURLRef url = nullptr;
  ASSERT_EQ(GetNodeAsURL(handle, &url), kStatusOK);
  EXPECT_EQ(Taken(GetURLAsNode(TAutoRef(url).get())), file);
  FSRef reference;
  ASSERT_EQ(GetNodeAsFSRef(handle, &reference), kStatusOK);
  EXPECT_EQ(Taken(GetFSRefAsNode(&reference)), file);
  // The path is passed by count and pointer, since Units has no terminator to stop at.
  const Units path(At("a"));
  EXPECT_EQ(Taken(GetPathNameAsNode(path.size(), path.data())), file);

  ZqDesc descriptor;
  ASSERT_EQ(GetNodeAsZqDesc(handle, &descriptor), kStatusOK);
  EXPECT_EQ(Taken(GetZqDescAsNode(&descriptor)), file);
  // Disposed of before ZqCreateDesc fills the same variable again, or the first descriptor's data
  // would be lost.
  ZqDisposeDesc(&descriptor);
  const std::string text = "file://" + At("a");
  ASSERT_EQ(ZqCreateDesc(kZqTypeFileURL, text.data(), text.size(), &descriptor), kStatusOK);
  EXPECT_EQ(Taken(GetZqDescAsNode(&descriptor)), file);
  ZqDisposeDesc(&descriptor);
  // A disposed descriptor has to give no node, not the one it held before.
  EXPECT_EQ(GetZqDescAsNode(&descriptor), nullptr);
}

TEST_F(LegacyTest, APathNeedsABufferThatIsLongerByOne) {
  const TNodePtr file = FileNode("a");
  const Units path(At("a"));
  std::vector<uint16_t> buffer(path.size());
  size_t length = 0;
  const auto get = [&](const TNodePtr& node, size_t capacity) {
    return GetNodeAsPathName(Lend(node), /*isPOSIX=*/true, capacity, &length, buffer.data());
  };
  // For a path of 10 units, capacities 0 and 10 are both refused, yet the length comes back as 10.
  // A client can therefore ask with 0 first and then allocate 11.
  for (const size_t tooSmall : {size_t{0}, path.size()}) {
    // Reset so that a length left by the round before can't pass the check.
    length = 0;
    EXPECT_EQ(get(file, tooSmall), kStatusBufferTooSmall);
    EXPECT_EQ(length, path.size());
  }
  EXPECT_EQ(get(file, path.size() + 1), kStatusOK);
  EXPECT_EQ(buffer, path.text);
  // The capacity that was too small for the file gives kStatusNoValue here: having no path at all
  // is a different answer from having no room.
  EXPECT_EQ(get(TGlobalNodes::PlacesNode(), path.size()), kStatusNoValue);
}

TEST_F(LegacyTest, WellKnownNodesHaveFunctionsOfTheirOwn) {
  EXPECT_EQ(Taken(GetRootNode()), TGlobalNodes::RootNode());
  EXPECT_EQ(Taken(GetBootNode()), TGlobalNodes::BootNode());
  EXPECT_EQ(Taken(GetHomeNode()), TGlobalNodes::HomeNode());
  // The test's folder lies on the boot volume, so its volume node is the boot node itself.
  EXPECT_EQ(Taken(GetVolumeNode(Handle().get())), TGlobalNodes::BootNode());
  const TAutoRef own(CreateClientNodeRef());
  EXPECT_TRUE(NodeIsClientNodeRef(own.get()));
  EXPECT_FALSE(NodeIsClientNodeRef(Handle().get()));
}

TEST_F(LegacyTest, AChildIsFoundByItsName) {
  const TNodePtr file = FileNode("a");
  const Units present("a");
  const Units missing("b");
  NodeRef child = nullptr;
  // The name is one unit long, hence the 1. The child comes back with a reference that Taken uses
  // up.
  EXPECT_EQ(NodeFindChildNew(Handle().get(), 1, present.data(), &child), kStatusOK);
  EXPECT_EQ(Taken(child), file);
  bool hasChild = false;
  EXPECT_EQ(NodeHasChildNew(Handle().get(), 1, present.data(), &hasChild), kStatusOK);
  EXPECT_TRUE(hasChild);
  // A missing child is an answer and not an error: the status stays kStatusOK and the true left by
  // the call before is overwritten.
  EXPECT_EQ(NodeHasChildNew(Handle().get(), 1, missing.data(), &hasChild), kStatusOK);
  EXPECT_FALSE(hasChild);
  // An empty name is refused outright, rather than reported as a child that wasn't found.
  EXPECT_EQ(NodeFindChildNew(Handle().get(), 0, nullptr, &child), kStatusNoValue);
}

TEST_F(LegacyTest, AFolderIsListedNowOrInTheBackground) {
  File("a");
  const TRef<NodeRef> folder = Handle();
  // Makes a fresh iterator for each count, because the size depends on what is known of the folder
  // at that moment.
  const auto count = [&](uint32_t waits) {
    NodeIteratorRef iterator = nullptr;
    EXPECT_EQ(NewNodeIterator(folder.get(), &iterator, /*request=*/nullptr, waits), kStatusOK);
    const uint64_t size = NodeIteratorSize(iterator);
    DisposeNodeIterator(iterator);
    return size;
  };
  {
    // While the volume's queue is held, the background listing can't run, so an iterator that
    // doesn't wait sees 0 children although "a" is on disk.
    const HeldQueue held(NodeOf(folder)->GetVolumeInfo()->GetSynchingRuvoQueue());
    EXPECT_EQ(count(/*waits=*/0), 0u);
  }
  // With the queue released and its work done, the listing is known, and waiting or not makes no
  // difference.
  Settle();
  EXPECT_EQ(count(/*waits=*/0), 1u);
  EXPECT_EQ(count(/*waits=*/1), 1u);
}

TEST_F(LegacyTest, VolumesAreWalkedLikeChildren) {
  const NodeIteratorRef volumes = NewVolumeIterator();
  bool hasBoot = false;
  // Each step returns a reference that the TAutoRef adopts, and a null handle ends the walk.
  for (TAutoRef volume(VolumeIteratorFirst(volumes)); volume;
       volume = TAutoRef(VolumeIteratorNext(volumes)))
    hasBoot |= NodeOf(volume) == TGlobalNodes::BootNode();
  EXPECT_TRUE(hasBoot);
  DisposeVolumeIterator(volumes);

  // Comes last, after the iterator is gone, as the check below needs a closed context.
  NodeContextClose();
  EXPECT_EQ(NewVolumeIterator(), nullptr);
}

TEST_F(LegacyTest, ALocationFileGivesItsURL) {
  const auto address = TAutoRef(QkURLCreateWithString("https://example.org/"_qk));
  ASSERT_EQ(FileRecord("a.webloc")->AddURLData(address.get()), kStatusOK);
  QkURLRef url = nullptr;
  EXPECT_EQ(GetNodeDataAsURL(Handle("a.webloc").get(), &url), kStatusOK);
  EXPECT_TRUE(QkEqual(TAutoRef(url).get(), address.get()));
  // A file without a location in it reports kStatusNoSuchThing, not success with a null URL.
  EXPECT_EQ(GetNodeDataAsURL(FileHandle("b").get(), &url), kStatusNoSuchThing);
}

TEST_F(LegacyTest, OnlyTheObjectTypeOfGroupsMeansAGroup) {
  const Units root("root");
  constexpr uint16_t kUser = 4;
  // Starts at 1 so that the 0 expected for root must have been written by the call.
  uint32_t id = 1;
  // The 4 is the length of "root" and unrelated to kUser. Since kUser isn't kObjectTypeGroup, the
  // name is looked up among users.
  EXPECT_EQ(NodeMapNameToUserOrGroupIDNew(Handle().get(), 4, root.data(), kUser, &id), kStatusOK);
  EXPECT_EQ(id, 0u);
  const Units group("daemon");
  QkStringRef name = nullptr;
  ASSERT_EQ(NodeMapNameToUserOrGroupIDNew(Handle().get(), 6, group.data(), kObjectTypeGroup, &id),
            kStatusOK);
  // The number of a group may differ between systems, so the test maps it back to its name instead
  // of comparing it.
  EXPECT_EQ(NodeCopyUserOrGroupIDToName(Handle().get(), /*isGroup=*/true, id, &name), kStatusOK);
  EXPECT_TRUE(QkEqual(TAutoRef(name).get(), "daemon"_qk));
}

TEST_F(LegacyTest, AListTakesOverAllValuesOfAnother) {
  PropertyListRef from = nullptr;
  PropertyListRef to = nullptr;
  // The new list comes back twice, as the result and through the pointer.
  EXPECT_EQ(CreatePropertyList(&from), from);
  CreatePropertyList(&to);
  SetListPropertyAsInt32(from, prLabel, 3);
  SetListPropertyAsInt32(to, prType, 1);
  // The copy replaces and doesn't merge: prType, set only in the target, is gone afterwards. It is
  // also detached, so the label stays 3 when the source changes to 4.
  EXPECT_EQ(CopyPropertyList(from, to), kStatusOK);
  SetListPropertyAsInt32(from, prLabel, 4);

  int32_t value = 0;
  EXPECT_EQ(GetListPropertyAsInt32(to, prLabel, &value), kStatusOK);
  EXPECT_EQ(value, 3);
  EXPECT_EQ(GetListPropertyAsInt32(to, prType, &value), kStatusNoProperty);
  DisposePropertyList(from);
  DisposePropertyList(to);
}

TEST_F(LegacyTest, ARegistrationEndsByItsInfoAlone) {
  // Static, because a lambda without captures, which a plain function pointer requires, can still
  // reach it. Its address also serves as the client's info.
  static int wakeUps = 0;
  NodeNotificationRecord client{&wakeUps, 0, [](OpaqueEventQueue) { ++wakeUps; }};
  const TRef<NodeRef> file = FileHandle("a");
  // The record's queue is still 0, and without a queue there is nowhere to deliver to.
  EXPECT_EQ(NodeRegisterPropertyChangedNotification(file.get(), &client, nullptr), kStatusNoValue);
  ASSERT_EQ(NodeEventNewEventQueue(nullptr, &client.queue), kStatusOK);
  uint64_t token = 1;
  EXPECT_EQ(NodeRegisterPropertyChangedNotification(file.get(), &client, &token), kStatusOK);
  // The token is set to 0, so it can't identify the registration. Ending it takes the same node
  // and info pointer, as below.
  EXPECT_EQ(token, 0u);

  NodeEventSendPropertyChangedEvent(file.get(), prLabel);
  EXPECT_TRUE(RunLoop::main()->runUntil([] { return wakeUps > 0; }));
  NodeEventRef event = nullptr;
  ASSERT_TRUE(NodeEventBlockUntilNextEventNew(&event, client.queue));
  void* info = nullptr;
  EXPECT_EQ(NodeEventGetClientRef(event, &info), kStatusOK);
  EXPECT_EQ(info, &wakeUps);

  EXPECT_EQ(NodeUnRegisterPropertyChangedNotification(file.get(), &wakeUps), kStatusOK);
  NodeEventSendPropertyChangedEvent(file.get(), prLabel);
  // The change sent after the registration ended must leave the queue empty.
  EXPECT_FALSE(NodeEventBlockUntilNextEventNew(&event, client.queue));
  NodeEventDisposeEventQueue(client.queue);
}

TEST_F(LegacyTest, OlderClientsHearOfTheirCopies) {
  File("from/a");
  int copied = 0;
  const NodeClientContext context = {&copied, nullptr, nullptr};
  // Generic because the operations take different callback types. Each call copies the same folder
  // under a new name, so that no run meets the result of another.
  const auto copy = [&](const auto& operate, const auto& callbacks, QkStringRef name) {
    return operate(this, kFSCopy, URL("from").get(), URL().get(), nullptr, name, kFSNoOptions,
                   callbacks, 0, &context);
  };
  const auto count = [](const void*, QkURLRef, QkURLRef, NodeNodeOperationPostProcResultFlags,
                        void* info) { ++*static_cast<int*>(info); };
  _NodeOperationCopyCallbacks first = {};
  first.postprocess = count;
  _NodeOperationCopyCallbacksV2 second = {};
  second.postprocess = count;
  _NodeOperationCopyCallbacksV4 fourth = {};
  fourth.postprocess = count;
  EXPECT_EQ(copy(_NodeOperation, first, "1"_qk), kStatusOK);
  // How often one copy calls back isn't fixed here, only that the four versions agree: if the
  // first counts 2, the total must be 8.
  const int each = copied;
  EXPECT_GT(each, 0);
  EXPECT_EQ(copy(_NodeOperationV2, &second, "2"_qk), kStatusOK);
  EXPECT_EQ(copy(_NodeOperationV3, &second, "3"_qk), kStatusOK);
  EXPECT_EQ(copy(_NodeOperationV4, &fourth, "4"_qk), kStatusOK);
  EXPECT_EQ(copied, 4 * each);

  // Skipping every item still counts as success, but "5/a" never arrives, while "4/a" from the run
  // before does exist.
  fourth.resolve = [](const void*, QkURLRef, QkURLRef, QkURLRef*, void*) { return kPreProcSkip; };
  EXPECT_EQ(copy(_NodeOperationV4, &fourth, "5"_qk), kStatusOK);
  EXPECT_TRUE(Has("4/a"));
  EXPECT_FALSE(Has("5/a"));
  const _NodeOperationCopyCallbacksV4* const none = nullptr;
  EXPECT_EQ(copy(_NodeOperationV4, none, "6"_qk), kStatusNoValue);
}

}  // namespace
