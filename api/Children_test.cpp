#include "tamsket/Children.h"

#include <gmock/gmock.h>

#include "api/ClientTest.h"
#include "events/tasks/NodeRequest.h"
#include "nodes/globals/GlobalNodes.h"
#include "platform/objects/Error.h"
#include "tests/HeldQueue.h"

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

TEST_F(ChildrenTest, VolumesAreWalkedLikeChildren) {
  const Iterator volumes(NewVolumeIterator());
  bool hasBoot = false;
  for (TAutoRef volume(VolumeIteratorFirst(volumes.get())); volume;
       volume = TAutoRef(VolumeIteratorNext(volumes.get())))
    hasBoot |= NodeOf(volume) == TGlobalNodes::BootNode();
  EXPECT_TRUE(hasBoot);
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
  EXPECT_EQ(NewVolumeIterator(), nullptr);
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

}  // namespace
