/*
 * Runs the property calls as a client would, on handles of files that the fixture creates. Values
 * that are not known yet come from handles listed by name alone, and Settle() lets the background
 * work finish before a result is checked again. Many tests start a result with a value that the
 * call must replace or must leave alone, so that both can be told apart. SortRecordsTest adds rows
 * that embed a sort record, and gives up their strings after each check.
 */
#include "tamsket/Properties.h"

#include <gmock/gmock.h>

#include <thread>

#include "api/ClientTest.h"
#include "events/tasks/NodeRequest.h"
#include "fsinfo/metadata/PwItemRecord.h"
#include "nodes/globals/GlobalNodes.h"
#include "platform/files/FileSecurity.h"
#include "tamsket/Legacy.h"

namespace {

using testing::Each;
using testing::ElementsAre;

constexpr VKProperty kOther = VK_CODE('o', 't', 'h', 'r');  // kept by the folder's store

class PropertiesTest : public ClientTest {
 protected:
  // Of a file that was listed by its name alone.
  TRef<NodeRef> UnfetchedHandle(const std::string& name, const std::string& text = "") const {
    // The file is made first, so that a later fetch finds it, while the node's record still says
    // that nothing was fetched.
    File(name, text);
    return HandleOf(TNode::CreateNode(Node(), NeverFetched(name)));
  }
  // Takes over the reference, so a string must not be used after it was passed here. Null reads
  // "<null>", which keeps it apart from an empty string. This function hides the inherited ones of
  // the same name, hence the using declaration below.
  static std::string Text(QkStringRef string) {
    const TAutoRef owned(string);
    return string ? TString(string).Str() : "<null>";
  }
  static std::string CopyText(const TRef<NodeRef>& node, VKProperty code) {
    QkStringRef string = nullptr;
    EXPECT_EQ(NodeCopyPropertyAsQkString(node.get(), code, &string, nullptr, kNoOptions),
              kStatusOK);
    return Text(string);
  }
  using RecordTest::Text;

  const TRef<TNodeRequest*> fRequest = TNodeRequest::Make(/*notifier=*/nullptr);
  // Has to stay below fRequest, since members are initialized in the order of their declaration.
  const NodeRequestRef fRequestRef = fRequest->AsHandle();
};

TEST_F(PropertiesTest, AnObjectIsNotMadeOfAValueThatIsNotKnownYet) {
  const TRef<NodeRef> node = UnfetchedHandle("a", "12345");
  QkNumberRef number = nullptr;
  QkDateRef date = nullptr;
  // Called once before and once after the fetch, with the same request.
  const auto copySize = [&] {
    return NodeCopyPropertyAsQkNumber(node.get(), prLogicalSize, &number, kQkNumberSInt64,
                                      fRequestRef, kNoOptions);
  };
  // A request turns the pending state into kStatusOK; only the null object shows that the value is
  // missing.
  EXPECT_EQ(copySize(), kStatusOK);
  EXPECT_FALSE(number);
  EXPECT_EQ(
      NodeCopyPropertyAsQkDate(UnfetchedHandle("b").get(), prModificationDate, &date, fRequestRef),
      kStatusOK);
  EXPECT_FALSE(date);

  Settle();
  EXPECT_EQ(copySize(), kStatusOK);
  // The text "12345" has 5 bytes.
  EXPECT_EQ(QkNumberGetInt64(TAutoRef(number).get()), 5);
}

TEST_F(PropertiesTest, AGetterWithoutARequestSaysThatItsValueIsPending) {
  const TRef<NodeRef> node = UnfetchedHandle("a", "12345");
  int64_t size = 7;
  // Starts as a real request, so that the null checked below must come from the call.
  NodeRequestRef request = fRequestRef;
  EXPECT_EQ(GetNodePropertyAsInt64(node.get(), prLogicalSize, &size, &request), kStatusPending);
  // A pending value leaves the client's variable as it was.
  EXPECT_EQ(size, 7);
  EXPECT_EQ(request, nullptr);
  Settle();
  EXPECT_EQ(GetNodePropertyAsInt64(node.get(), prLogicalSize, &size, nullptr), kStatusOK);
  EXPECT_EQ(size, 5);
}

TEST_F(PropertiesTest, AValueThatNobodyWritesIsZero) {
  // Starts as true, so that false must have been written by the getter.
  bool isShared = true;
  EXPECT_EQ(NodeGetPropertyAsBool(FileHandle("a").get(), prIsTopLevelSharedItem, &isShared, nullptr,
                                  kNoOptions),
            kStatusOK);
  EXPECT_FALSE(isShared);
}

// Of a file that is not shared, the person's name stays as the buffer has it.
TEST_F(PropertiesTest, AStringIsNeverReadBeyondItsCapacity) {
  uint16_t buffer[] = {'a', 'b', 'c', 'd'};
  // Comes in as 4, more than the capacity of 2. The reported length must be cut to 2, or a client
  // would go on to use units beyond what it offered.
  size_t length = 4;
  EXPECT_EQ(NodeGetPropertyAsString(FileHandle("a").get(), prOstrelSharePerson, /*capacity=*/2,
                                    &length, buffer, nullptr, kNoOptions),
            kStatusOK);
  EXPECT_EQ(length, 2u);
}

TEST_F(PropertiesTest, ABufferThatIsTooSmallTellsTheSizeNeeded) {
  const TRef<NodeRef> node = FileHandle("name");
  uint16_t units[4] = {};
  size_t length = 0;
  // The buffer has room for 4 units; the capacity alone decides what may be written.
  const auto getName = [&](size_t capacity, uint16_t* buffer) {
    return NodeGetPropertyAsString(node.get(), prName, capacity, &length, buffer, nullptr,
                                   kNoOptions);
  };
  // One unit short: the call fails but still gives the full length. With exactly 4 the name fits,
  // as no terminating zero is added.
  EXPECT_EQ(getName(3, units), kStatusBufferTooSmall);
  EXPECT_EQ(length, 4u);
  EXPECT_EQ(getName(4, units), kStatusOK);
  EXPECT_THAT(units, ElementsAre('n', 'a', 'm', 'e'));
  // The capacity would do, but there is nowhere to write.
  EXPECT_EQ(getName(4, nullptr), kStatusNoValue);

  NodeSetPropertyAsData(node.get(), kOther, 3, "abc", nullptr, kNoOptions);
  // With a capacity of 0 a null buffer is allowed, which is how a client asks for the size alone.
  EXPECT_EQ(NodeGetPropertyAsData(node.get(), kOther, 0, &length, nullptr, nullptr),
            kStatusBufferTooSmall);
  EXPECT_EQ(length, 3u);
}

TEST_F(PropertiesTest, EmptyDataIsNoObject) {
  const TRef<NodeRef> node = FileHandle("a");
  // Returns the plain pointer without releasing it, which is enough here because null is expected
  // each time.
  const auto copy = [&](VKProperty code) {
    QkDataRef data = nullptr;
    const VKStatus status = NodeCopyPropertyAsQkData(node.get(), code, &data, nullptr, kNoOptions);
    return std::pair(status, data);
  };
  EXPECT_EQ(NodeSetPropertyAsData(node.get(), kOther, 0, nullptr, nullptr, kNoOptions), kStatusOK);
  EXPECT_EQ(copy(kOther), std::pair(kStatusOK, QkDataRef()));
  // The size is a number and is not handed out as bytes. The object is null after this error too.
  EXPECT_EQ(copy(prLogicalSize), std::pair(kStatusWrongType, QkDataRef()));
}

TEST_F(PropertiesTest, AnItemThatIsGoneKeepsItsNameAndTakesNoChanges) {
  const TRef<NodeRef> node = RemovedHandle("gone");
  EXPECT_EQ(CopyText(node, prDisplayName), "gone");
  EXPECT_EQ(NodeSetPropertyAsInt16(node.get(), prLabel, 1, nullptr), kStatusNoItem);
  EXPECT_EQ(RemoveNodePropertyValue(node.get(), kOther), kStatusNoItem);
  // Fixes only that being gone is not the reason for an answer here, whatever else the status may
  // be.
  EXPECT_NE(NodeSetPropertyAsBool(node.get(), prHideInWayfenSidebar, true, nullptr), kStatusNoItem);
}

TEST_F(PropertiesTest, NothingCanBeSetForTheComputer) {
  const TRef<NodeRef> computer = HandleOf(TNode::GetSuperRootNode());
  const std::string name = CopyText(computer, prName);
  // The call reports success although the name stays the same, so a client cannot tell from the
  // status.
  EXPECT_EQ(NodeSetPropertyAsQkString(computer.get(), prName, "other"_qk, nullptr), kStatusOK);
  EXPECT_EQ(CopyText(computer, prName), name);
}

TEST_F(PropertiesTest, AChangeWithARequestIsMadeInTheBackground) {
  const TRef<NodeRef> node = FileHandle("a");
  EXPECT_EQ(NodeSetPropertyAsQkString(node.get(), prWayfenComment, "text"_qk, fRequestRef),
            kStatusOK);
  // The change was only handed over with the request; the comment can be relied on after this.
  Settle();
  EXPECT_EQ(CopyText(node, prWayfenComment), "text");
  EXPECT_EQ(RemoveNodePropertyValue(node.get(), prWayfenComment), kStatusOK);
  QkStringRef string = nullptr;
  // Read by itself, a missing comment is an error. In a sort record it becomes an empty string.
  EXPECT_EQ(NodeCopyPropertyAsQkString(node.get(), prWayfenComment, &string, nullptr, kNoOptions),
            kStatusNoProperty);
}

TEST_F(PropertiesTest, WhatCannotBeSetOrMadeIsRefused) {
  const TRef<NodeRef> node = FileHandle("a");
  // A number with a fraction cannot be set.
  const double half = 0.5;
  const TAutoRef fraction(QkNumberCreate(kQkNumberDouble, &half));
  // A number disguised as an array, to show that the object's real type is checked and not the
  // pointer's.
  const auto wrong = reinterpret_cast<QkArrayRef>(fraction.get());
  EXPECT_EQ(NodeSetPropertyAsQkNumber(node.get(), kOther, fraction.get(), nullptr), kStatusNoValue);
  EXPECT_EQ(NodeSetPropertyAsQkArray(node.get(), kOther, wrong, nullptr), kStatusNoValue);
  EXPECT_EQ(NodeSetPropertyAsQkDate(node.get(), kOther, nullptr, nullptr), kStatusNoValue);
  EXPECT_EQ(NodeSetPropertyAsString(node.get(), kOther, 1, nullptr, nullptr), kStatusNoValue);
  // Borrowed from fraction, which still releases it. The getter must overwrite the pointer with
  // null even though it refuses the type.
  QkNumberRef number = fraction.get();
  EXPECT_EQ(NodeCopyPropertyAsQkNumber(node.get(), prLogicalSize, &number, kQkNumberDouble, nullptr,
                                       kNoOptions),
            kStatusNoValue);
  EXPECT_FALSE(number);
}

TEST_F(PropertiesTest, PermissionsAreSetByRecordOrAsAnObject) {
  const TRef<NodeRef> node = FileHandle("a");
  const auto mode = [&] {
    QkFileSecurityRef copy = nullptr;
    EXPECT_EQ(NodeCopyPropertyAsQkSecurity(node.get(), prSecurityRef, &copy, nullptr, kNoOptions),
              kStatusOK);
    // The temporary TAutoRef releases the copy once the mode is read.
    return TAutoRef(copy)->mode.value();
  };
  FSPermissionInfo info = {};
  // With -1 neither owner nor group is set, so only the mode changes.
  info.owner = info.group = static_cast<uint32_t>(-1);
  info.mode = 0640;
  EXPECT_EQ(NodeSetPermissionInfo(node.get(), &info, nullptr), kStatusOK);
  EXPECT_EQ(mode(), 0640u);
  const TAutoRef security(QkFileSecurityCreate(info.owner, info.group, 0600));
  // The record's own mode is still 0640 while the object says 0600. Reading back 0600 proves that
  // the object wins.
  info.security = security.get();
  EXPECT_EQ(NodeSetPermissionInfo(node.get(), &info, nullptr), kStatusOK);
  EXPECT_EQ(mode(), 0600u);
  EXPECT_EQ(NodeSetPermissionInfo(node.get(), nullptr, nullptr), kStatusNoValue);
}

// -- One property of many nodes

TEST_F(PropertiesTest, OnePropertyOfManyNodesIsNullOrZeroWhereItIsMissing) {
  const TRef<NodeRef> a = FileHandle("a"), b = FileHandle("b");
  // The null in the middle must not stop the loop or shift the results after it.
  const NodeRef nodes[] = {a.get(), nullptr, b.get()};
  QkStringRef names[3];
  EXPECT_EQ(
      NodeCopyPropertyForNodesAsQkStrings(nodes, 3, prDisplayName, names, nullptr, kNoOptions),
      kStatusOK);
  EXPECT_EQ(Text(names[0]) + Text(names[1]) + Text(names[2]), "a<null>b");
  // The array can be used again because Text has released the strings of the first call.
  NodeCopyPropertiesAsQkStrings(nodes, 3, prName, names);
  EXPECT_EQ(Text(names[0]) + Text(names[1]) + Text(names[2]), "a<null>b");

  NodeSetPropertyAsInt32(b.get(), kOther, 7, nullptr);
  // Start at 1, so that each 0 in the result was written by the call.
  int32_t values[] = {1, 1, 1};
  EXPECT_EQ(NodeGetPropertyForNodesAsInt32s(nodes, 3, kOther, values, nullptr, kNoOptions),
            kStatusOK);
  EXPECT_THAT(values, ElementsAre(0, 0, 7));
  EXPECT_EQ(NodeGetPropertyForNodesAsInt32s(nodes, 3, kOther, nullptr, nullptr, kNoOptions),
            kStatusNoValue);
  EXPECT_EQ(NodeGetPropertyForNodesAsInt32s(nullptr, 3, kOther, values, nullptr, kNoOptions),
            kStatusNoValue);
}

// A listing of a server's folder reads only the names.
TEST_F(PropertiesTest, ReadingOneChildOnAServerFetchesItsSiblingsToo) {
  // Makes the test's local volume pass for a server's by changing its traits in place.
  const TNode::Volume volume = Node()->GetVolumeInfo();
  TFSVolumeInfo::SetPopulationPrefs(/*noNetworkStores=*/true, /*canUseReadDir=*/true,
                                    /*timeIterations=*/false);
  const_cast<VolumeTraits&>(volume->Traits()).fIsLocal = false;
  // Without listings by name alone the children would be fetched at once, and there would be
  // nothing to show.
  if (!volume->ShouldUseReadDir()) GTEST_SKIP();
  File("f/a", "123");
  File("f/b");
  const TNodePtr folder = Node("f");
  ASSERT_EQ(Children(folder).size(), 2u);
  // Looked up without a synchronization, which could fetch the properties before the call under
  // test does.
  const TNodePtr sibling = folder->FindChildButDontSynchronize("b");
  ASSERT_TRUE(sibling->GetFSInfo()->Has(RecordFlag::kNeverFetched));

  const TRef<NodeRef> child = HandleOf(folder->FindChildButDontSynchronize("a"));
  const NodeRef nodes[] = {child.get()};
  QkAbsoluteTime date = 0;
  NodeGetPropertiesAsQkAbsoluteTimes(nodes, 1, prModificationDate, &date);
  EXPECT_GT(date, 0);
  // Only the child "a" was asked for, so the sibling can have been fetched only through the
  // listing of their folder.
  EXPECT_FALSE(sibling->GetFSInfo()->Has(RecordFlag::kNeverFetched));
}

TEST_F(PropertiesTest, DatesOfVeryManyNodesAreNotFetched) {
  const TRef<NodeRef> node = FileHandle("a");
  // The same node 1000 times over: the limit looks at the count, not at how many different nodes
  // there are.
  const std::vector<NodeRef> nodes(1000, node.get());
  std::vector<QkAbsoluteTime> dates(nodes.size());
  // On a thread of its own, because on the main thread dates are not fetched for any count. The
  // call with 1000 comes first, while the date is still unknown; 999 is the largest count that
  // fetches.
  std::jthread([&] {
    NodeGetPropertiesAsQkAbsoluteTimes(nodes.data(), 1000, prLastUsedDate, dates.data());
    EXPECT_THAT(dates, Each(0));
    NodeGetPropertiesAsQkAbsoluteTimes(nodes.data(), 999, prLastUsedDate, dates.data());
    EXPECT_GT(dates[0], 0);
  }).join();
}

// -- Sort records

class SortRecordsTest : public PropertiesTest {
 protected:
  // A client's row with data behind the record. The 7 must survive, which shows that nothing past
  // the record is written.
  struct Row {
    NodeSortRecord record = {};
    int64_t ownData = 7;
  };

  // The record holds a plain pointer, so fHandles keeps the node alive. The returned row is valid
  // only until the next Add, which may move the vector's rows.
  Row& Add(const TRef<NodeRef>& node) {
    fHandles.push_back(node);
    Row& row = fRows.emplace_back();
    row.record.node = node.get();
    return row;
  }
  // Needs at least one row, as it takes the address of the first.
  VKStatus Fill(VKProperty stringCode, VKProperty numberCode) {
    return _NodeCopyValuesForSortRecordArray(static_cast<uint32_t>(fRows.size()), &fRows[0].record,
                                             sizeof(Row), stringCode, numberCode);
  }
  // "name/display name/string", and gives up the strings.
  std::string Strings(size_t row) {
    // Setting the fields to null also clears the display name, so the next Fill does not pass over
    // this row.
    NodeSortRecord& record = fRows[row].record;
    return Text(std::exchange(record.name, nullptr)) + "/" +
           Text(std::exchange(record.displayName, nullptr)) + "/" +
           Text(std::exchange(record.string, nullptr));
  }

  std::vector<TRef<NodeRef>> fHandles;
  std::vector<Row> fRows;
};

TEST_F(SortRecordsTest, HaveNamesAndOneStringAndOneNumberOrDate) {
  Add(FileHandle("a.txt", "12345"));
  Add(FileHandle("b"));
  NodeSetPropertyAsQkAbsoluteTime(fHandles[1].get(), prModificationDate, 1000, nullptr);
  NodeSetPropertyAsQkString(fHandles[1].get(), prWayfenComment, "text"_qk, nullptr);

  // The first file has no comment, which gives an empty string and not an error.
  EXPECT_EQ(Fill(prWayfenComment, prLogicalSize), kStatusOK);
  EXPECT_EQ(Strings(0), "a.txt/a.txt/");
  EXPECT_EQ(Strings(1), "b/b/text");
  EXPECT_EQ(fRows[0].record.number, 5);
  EXPECT_EQ(fRows[0].ownData, 7);

  // Without a string property the field stays null, shown as "<null>" and not as an empty string.
  EXPECT_EQ(Fill(prNullProperty, prModificationDate), kStatusOK);
  EXPECT_EQ(fRows[1].record.date, 1000);
  EXPECT_EQ(Strings(1), "b/b/<null>");
  EXPECT_EQ(Strings(0), "a.txt/a.txt/<null>");
}

TEST_F(SortRecordsTest, EndAtTheFirstStringThatCannotBeRead) {
  Add(FileHandle("a"));
  Add(FileHandle("b"));
  // The first record already has its names when its string fails; the second is never reached.
  EXPECT_EQ(Fill(kOther, prNullProperty), kStatusNoProperty);
  EXPECT_EQ(Strings(0), "a/a/<null>");
  EXPECT_EQ(Strings(1), "<null>/<null>/<null>");
  // The same missing property is forgiven once a number is asked for too, so both records are
  // filled.
  EXPECT_EQ(Fill(kOther, prLogicalSize), kStatusOK);
  EXPECT_EQ(Strings(1), "b/b/<null>");
  // Called only to release the strings of the first row.
  Strings(0);
}

TEST_F(SortRecordsTest, OneThatHasADisplayNameIsPassedOver) {
  // Name and string must stay null, as the record counts as filled already.
  Add(FileHandle("a")).record.displayName = "old"_qk;
  EXPECT_EQ(Fill(prName, prLogicalSize), kStatusOK);
  EXPECT_EQ(Strings(0), "<null>/old/<null>");
}

TEST_F(SortRecordsTest, AHitHasNoNameButTheNameOfItsLabel) {
  const TRef<NodeRef> file = FileHandle("a");
  NodeSetPropertyAsInt16(file.get(), prLabel, kLabelRed, nullptr);
  const TRef<PwItemRef> item = PwItemCreateWithURL(URL("a").get());
  // A node made from a metadata item counts as a query hit, which is what leaves the name empty
  // and turns the label into text.
  Add(HandleOf(TNode::CreateNode({}, std::make_shared<TFSInfo>(TPwItemRecord::Make(item.get())))));
  EXPECT_EQ(Fill(prLabel, prNullProperty), kStatusOK);
  EXPECT_EQ(Strings(0), "/a/Red");
}

TEST_F(SortRecordsTest, NeedAPlaceForEachRecord) {
  Add(FileHandle("a"));
  NodeSortRecord* const first = &fRows[0].record;
  const auto fill = [](uint32_t count, NodeSortRecord* records, size_t stride) {
    return _NodeCopyValuesForSortRecordArray(count, records, stride, prNullProperty,
                                             prNullProperty);
  };
  EXPECT_EQ(fill(0, first, sizeof(Row)), kStatusNoValue);
  EXPECT_EQ(fill(1, nullptr, sizeof(Row)), kStatusNoValue);
  // One byte less than a record, so that neighbours would overlap.
  EXPECT_EQ(fill(1, first, sizeof(NodeSortRecord) - 1), kStatusNoValue);
}

// -- Permissions, icons and use

TEST_F(PropertiesTest, PermissionsKeepTheBitsThatAreGranted) {
  // Asks for two permissions; the one not granted for a plain file must be taken out of the
  // result.
  Permissions permissions = kPermissionRead | kPermissionAddFiles;
  EXPECT_EQ(NodeGetPermissions(FileHandle("a").get(), &permissions), kStatusOK);
  EXPECT_EQ(permissions, kPermissionRead);
}

TEST_F(PropertiesTest, AnIconIsFetchedOnceItIsNoGuess) {
  const TRef<NodeRef> node = UnfetchedHandle("a.txt");
  // A file known by name alone has only a provisional icon, yet the call below still hands one
  // out.
  EXPECT_FALSE(_NodeIconIsFetched(node.get()));
  IconRef icon = nullptr;
  EXPECT_EQ(_NodeGetUnbadgedIconRef(node.get(), &icon), kStatusOK);
  EXPECT_TRUE(icon);
  QkRelease(icon);
  // False for an item that is gone, where there is no icon to wait for.
  EXPECT_FALSE(_NodeIconIsFetched(RemovedHandle().get()));
}

TEST_F(PropertiesTest, OnlyFilesAndFoldersAreMarkedAsUsed) {
  const TRef<NodeRef> node = FileHandle("a");
  NodeSetPropertyAsQkAbsoluteTime(node.get(), prModificationDate, 1000, nullptr);
  EXPECT_EQ(_NodeMarkAsUsed(node.get()), kStatusOK);
  // Marking only requests a task, so the date is read after that has run.
  Settle();
  QkAbsoluteTime used = 0;
  EXPECT_EQ(NodeGetPropertyAsQkAbsoluteTime(node.get(), prLastUsedDate, &used, nullptr, kFetchNow),
            kStatusOK);
  EXPECT_GT(used, 1000);
  EXPECT_EQ(_NodeMarkAsUsed(RemovedHandle().get()), kStatusNoItem);
  EXPECT_EQ(_NodeMarkAsUsed(HandleOf(TNode::GetPlacesNode()).get()), kStatusNoValue);
  // No node at all is accepted, unlike a removed item or the virtual node for places.
  EXPECT_EQ(_NodeMarkAsUsed(nullptr), kStatusOK);
}

}  // namespace
