/*
 * Checks folder stores by URL, bulk icon positions and mapped stores, mostly through the C
 * functions that clients call. FolderStore works on a temporary folder and compares what was set
 * with what an enumeration gives back. IconPositions uses nodes and marks each position by its
 * first byte, with 99 for a slot that was not written. Several tests depend on their order, as
 * later lines read what earlier ones left behind.
 */
#include "tamsket/PropertyStore.h"

#include <gmock/gmock.h>

#include "Storage/StoreFile.h"
#include "api/ClientTest.h"
#include "api/PropertyStoreHandle.h"
#include "foundation/PropertyList.h"
#include "nodes/globals/GlobalNodes.h"
#include "nodes/volumes/VolumeTest.h"
#include "tamsket/Properties.h"
#include "tests/NodeClient.h"

namespace {

using testing::ElementsAre;

// A code that a client made up, to show that a store keeps properties it need not know.
constexpr VKProperty kTheirOwn = VK_CODE('m', 'i', 'n', 'e');

// -- The store of a folder, without an open context

class FolderStore : public testing::Test {
 protected:
  PropertyStoreRef Create() const { return _CreatePropertyStoreAtURL(URL().get()); }
  PropertyStoreRef Copy() const { return _CopyPropertyStoreWithURL(URL().get()); }

  // Fills the map of the list directly, then releases the list right after the call, so the store
  // has to hold values of its own.
  static void Set(PropertyStoreRef store, const char* name, const PropertyMap& values) {
    const auto list = new PropertyList;
    *list->fMap = values;
    _SetPropertyListForName(store, TString(name).Held(), ToNodePropertyListRef(list));
    NodePropertyListRelease(ToNodePropertyListRef(list));
  }

  // Each value as "name:code", its type and its bytes.
  struct Value {
    std::string place;
    VKPropertyType type;
    std::string bytes;
    bool operator==(const Value&) const = default;
  };
  // At most so many.
  static std::vector<Value> ValuesOf(PropertyStoreRef store, size_t limit = 100) {
    // The callback is a plain function pointer and cannot capture anything, so the results and the
    // limit travel through its `info` pointer.
    struct Reading {
      std::vector<Value> values;
      size_t limit;
    } reading{{}, limit};
    const PropertyStoreBlock block{
        [](void* info, const char* name, VKProperty code, VKPropertyType type, VKStatus status,
           uint32_t length, const void* bytes) {
          Reading& sofar = *static_cast<Reading*>(info);
          EXPECT_EQ(status, kStatusOK);
          std::string place = std::string(name) + ":";
          // Takes the code apart from its highest byte down, which gives back the four characters
          // in reading order, such as "cmmt".
          for (int shift = 24; shift >= 0; shift -= 8) place += static_cast<char>(code >> shift);
          // The length is passed on because the bytes may contain zeros, at which a plain C string
          // would end.
          sofar.values.push_back({place, type, {static_cast<const char*>(bytes), length}});
          // False ends the enumeration. With a limit of 1 the first value is kept, 1 < 1 is false,
          // and no second call comes.
          return sofar.values.size() < sofar.limit;
        },
        {&reading, nullptr, nullptr}};
    _EnumerateProperties(store, &block);
    return reading.values;
  }

  TRef<ZvURL*> URL() const { return ZvURL::fileURL(TString(fFolder.Path()).Held(), true); }

  const TemporaryFolder fFolder;
};

// The bytes as they lie in memory, so numbers are compared exactly in the form the enumeration
// hands out.
template <class T>
std::string BytesOf(const T& value) {
  return {reinterpret_cast<const char*>(&value), sizeof value};
}

TEST_F(FolderStore, IsWrittenWhenItIsReleased) {
  const PropertyStoreRef written = Create();
  Set(written, "a",
      {{prWayfenComment, TPropertyValue(TString("hi"))}, {prDateAdded, TPropertyValue(5e8)}});
  Set(written, "b", {{Property{kTheirOwn}, TPropertyValue(int32_t{-7})}});
  // Nothing is on disk while the store is still held; the release in the next line causes the
  // write.
  EXPECT_FALSE(fFolder.Has(kStoreFileName));
  _ReleasePropertyStore(written);

  const PropertyStoreRef read = Copy();
  // ElementsAre also checks the order. The text "hi" is two 16-bit units, so it has 4 bytes, and
  // the explicit length keeps the zeros in the expected string.
  EXPECT_THAT(ValuesOf(read), ElementsAre(Value{"a:cmmt", kVKPropertyString, {"h\0i\0", 4}},
                                          Value{"a:pAdd", kVKPropertyTime, BytesOf(5e8)},
                                          Value{"b:mine", kVKPropertyInt32, BytesOf(int32_t{-7})}));
  EXPECT_EQ(ValuesOf(read, /*limit=*/1).size(), 1u);

  // Starts at 1 so that the 0 after the failed call for "b" can only come from the function.
  QkAbsoluteTime date = 1;
  EXPECT_TRUE(_CopyDateAddedForName(read, "a"_qk, &date));
  EXPECT_EQ(date, 5e8);
  EXPECT_FALSE(_CopyDateAddedForName(read, "b"_qk, &date));
  EXPECT_EQ(date, 0);
  EXPECT_TRUE(QkEqual(TAutoRef(_CopyCommentForName(read, "a"_qk)).get(), "hi"_qk));
  EXPECT_FALSE(_CopyCommentForName(read, "b"_qk));
  _ReleasePropertyStore(read);
}

TEST_F(FolderStore, ACopyIsNeverWritten) {
  const PropertyStoreRef store = Create();
  Set(store, "a", {{prWayfenComment, TPropertyValue(TString("hi"))}});
  _ReleasePropertyStore(store);
  // The file as the writable store left it, to be compared after the copy has been changed and
  // released.
  const std::string before = fFolder.Read(kStoreFileName);

  const PropertyStoreRef copy = Copy();
  Set(copy, "b", {{prWayfenComment, TPropertyValue(TString("ho"))}});
  // The copy does take the change in memory, next to the value it read from the file; only the
  // file stays as it was.
  EXPECT_EQ(ValuesOf(copy).size(), 2u);
  _ReleasePropertyStore(copy);
  EXPECT_EQ(fFolder.Read(kStoreFileName), before);
}

TEST_F(FolderStore, NamesEachTypeByFourCharacters) {
  // The first member is an int because the last row goes one past kVKPropertyData to try a type
  // that no kind has.
  const std::pair<int, uint32_t> kTypes[] = {
      {kVKPropertyObject, "null"_4cc},   {kVKPropertyBool, "bool"_4cc},
      {kVKPropertyByte, "tiny"_4cc},     {kVKPropertyInt16, "shor"_4cc},
      {kVKPropertyInt32, "long"_4cc},    {kVKPropertyInt64, "comp"_4cc},
      {kVKPropertyCode, "type"_4cc},     {kVKPropertyPoint, "tpnt"_4cc},
      {kVKPropertyDateTime, "dutc"_4cc}, {kVKPropertyTime, "qkat"_4cc},
      {kVKPropertyString, "ustr"_4cc},   {kVKPropertyData, "blob"_4cc},
      {kVKPropertyData + 1, "null"_4cc},
  };
  for (const auto& [type, code] : kTypes)
    EXPECT_EQ(VKPropertyTypeToPropertyReferenceDataType(VKPropertyType(type)), code) << type;
}

TEST_F(FolderStore, NeedsAFolderAndToleratesNull) {
  const auto missing = ZvURL::fileURL(TString(fFolder.Path("missing")).Held(), true);
  // A string constant posing as a URL, to show that the type of the object is checked and not just
  // null.
  const auto noURL = reinterpret_cast<QkURLRef>(kQkURLTagNamesKey);
  EXPECT_FALSE(_CreatePropertyStoreAtURL(missing.get()));
  EXPECT_FALSE(_CreatePropertyStoreAtURL(nullptr));
  EXPECT_FALSE(_CreatePropertyStoreAtURL(noURL));
  EXPECT_FALSE(_CopyPropertyStoreWithURL(nullptr));
  EXPECT_FALSE(_CopyPropertyStoreWithURL(noURL));
  // The same missing folder that _CreatePropertyStoreAtURL refused gives a valid, empty store
  // here.
  const PropertyStoreRef empty = _CopyPropertyStoreWithURL(missing.get());
  ASSERT_TRUE(empty);

  QkAbsoluteTime date = 1;
  // A null handle and an empty store must behave alike in all these calls, including the release
  // at the end.
  for (const PropertyStoreRef store : {PropertyStoreRef(), empty}) {
    EXPECT_TRUE(ValuesOf(store).empty());
    _SetPropertyListForName(store, nullptr, nullptr);
    Set(store, "", {{prWayfenComment, TPropertyValue(TString("hi"))}});
    EXPECT_FALSE(_CopyCommentForName(store, nullptr));
    EXPECT_FALSE(_CopyDateAddedForName(store, "a"_qk, nullptr));
    EXPECT_FALSE(_CopyDateAddedForName(store, "a"_qk, &date));
    // The null store zeroes the date as well; it was 1 before the first round.
    EXPECT_EQ(date, 0);
    _EnumerateProperties(store, nullptr);
    _ReleasePropertyStore(store);
  }
}

// -- The positions of many icons

class IconPositions : public ClientTest {
 protected:
  using Handles = std::vector<TRef<NodeRef>>;
  using Places = std::vector<uint8_t>;
  using Result = std::pair<Places, VKStatus>;

  // The twelve bytes that are not named are zero. Only the first one is looked at again, in Get.
  static NodeSpatialData Place(uint8_t place) { return {{place, 1, 2, 3}}; }
  // Borrows the handles without retaining them, so the vector of TRefs has to outlive the result.
  // The temporaries made in Set and Get last until the call they are passed to returns.
  static std::vector<NodeRef> Plain(const Handles& handles) {
    std::vector<NodeRef> plain;
    for (const auto& handle : handles) plain.push_back(handle.get());
    return plain;
  }
  static VKStatus Set(const TRef<NodeRef>& folder, const Handles& children, const Places& places) {
    std::vector<NodeSpatialData> values;
    for (const uint8_t place : places) values.push_back(Place(place));
    return _NodeSetSpatialDataBulk(folder.get(), prIconSpatialLocation,
                                   static_cast<uint32_t>(children.size()), Plain(children).data(),
                                   values.data());
  }
  // One that is not written is 99.
  static Result Get(const TRef<NodeRef>& folder, const Handles& children) {
    // Filled with 99 beforehand, so a slot that the function skipped can be told from one it
    // wrote.
    std::vector<NodeSpatialData> values(children.size(), Place(99));
    const VKStatus status = _NodeGetSpatialDataBulk(folder.get(), prIconSpatialLocation,
                                                    static_cast<uint32_t>(children.size()),
                                                    Plain(children).data(), values.data());
    Places places;
    for (const NodeSpatialData& value : values) places.push_back(value.bytes[0]);
    return {places, status};
  }

  void Observe(const TNodePtr& folder) {
    fClient.Observe(folder);
    // Waits for the first sync, so that the events a test counts later come from its own calls.
    ASSERT_TRUE(fClient.WaitFor(kEventSyncCompleted));
  }
  // Since the last call.
  int64_t TimesAnnounced() {
    // Take hands over the events seen so far, so each count starts afresh.
    return std::ranges::count(fClient.Take(), kEventIconPositionsWritten, &SeenEvent::kind);
  }

  NodeClient fClient;
};

TEST_F(IconPositions, AreSetAndReadForManyChildren) {
  const auto folder = Handle();
  const auto a = FileHandle("a"), b = FileHandle("b"), c = FileHandle("c");
  const auto elsewhere = FileHandle("other/d");
  Observe(Node());
  EXPECT_EQ(Get(folder, {a, b}), Result({99, 99}, kStatusOK)) << "no store";

  EXPECT_EQ(Set(folder, {a, b}, {1, 2}), kStatusOK);
  EXPECT_EQ(Set(folder, {a, b}, {1, 2}), kStatusOK) << "nothing has changed";
  // One for each call and not for each child; the second call is announced although it changed
  // nothing.
  EXPECT_EQ(TimesAnnounced(), 2);
  // The results follow the order of the children asked for, and c, which has no position, keeps
  // its 99.
  EXPECT_EQ(Get(folder, {c, b, a}), Result({99, 2, 1}, kStatusOK));

  // Sets a to 3 and stops at the child of another folder, so b keeps its 2.
  EXPECT_EQ(Set(folder, {a, elsewhere, b}, {3, 3, 3}), kStatusNoValue);
  // Sets b to 4 and stops at null, so a keeps the 3 from the call before.
  EXPECT_EQ(Set(folder, {b, nullptr, a}, {4, 4, 4}), kStatusNoItem);
  EXPECT_EQ(TimesAnnounced(), 0);
  EXPECT_EQ(Get(folder, {a, b, elsewhere}), Result({3, 4, 99}, kStatusNoValue));
  // Reading stops at null too: b has a position of 4, but its slot is never reached.
  EXPECT_EQ(Get(folder, {a, nullptr, b}), Result({3, 99, 99}, kStatusNoItem));
}

TEST_F(IconPositions, AreWrittenToTheFile) {
  const auto folder = Handle();
  // The first child is written before the null one fails, which leaves something to be flushed in
  // spite of the status.
  EXPECT_EQ(Set(folder, {FileHandle("a"), nullptr}, {1, 1}), kStatusNoItem);
  Settle();
  // Reads the folder through a separate store, so the check does not depend on what the node's own
  // store holds in memory.
  const PropertyStoreRef store = _CopyPropertyStoreWithURL(URL("").get());
  EXPECT_FALSE(store->fStore->IsEmpty()) << "what was set before the failure stands";
  _ReleasePropertyStore(store);
}

TEST_F(IconPositions, AShorterValueIsFilledUpWithZeros) {
  const auto a = FileHandle("a");
  // A value of only 4 bytes under a code that the bulk functions read as 16.
  Put(NodeOf(a), prIconSpatialLocation, Point{1, 2});
  const NodeRef child = a.get();
  NodeSpatialData value = Place(99);
  EXPECT_EQ(_NodeGetSpatialDataBulk(Handle().get(), prIconSpatialLocation, 1, &child, &value),
            kStatusOK);
  // The coordinates 1 and 2 take two bytes each, low byte first. The other twelve are zeros and
  // not 3s or 99s, so the whole value was replaced.
  EXPECT_THAT(value.bytes, ElementsAre(1, 0, 2, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0));
}

TEST_F(IconPositions, InAVirtualContainerTheFirstFailureIsTold) {
  const auto container = HandleOf(TGlobalNodes::RootNode());
  const auto a = FileHandle("a"), b = FileHandle("b");
  // The container itself has no store and null is no item. The first of the two failures is
  // returned, but b after them is still set, as the next line shows.
  EXPECT_EQ(Set(container, {a, container, nullptr, b}, {1, 9, 9, 2}), kStatusNoStore);
  // The two failing children keep their 99 and the status is still kStatusOK, since reading from a
  // virtual container tells no failures.
  EXPECT_EQ(Get(container, {a, container, nullptr, b}), Result({1, 99, 99, 2}, kStatusOK));
  // Both values are the ones already stored, so the "nothing changed" status of each child has to
  // be turned into success.
  EXPECT_EQ(Set(container, {a, b}, {1, 2}), kStatusOK) << "nothing has changed";
}

using IconPositionsAsRoot = VolumeTest;

// A volume keeps its own position although it is a child of the folder. Written in bulk and read
// singly, then the other way round, it must be the same value both times.
TEST_F(IconPositionsAsRoot, OfAVolumeAreTheSameOneByOne) {
  const TNodePtr volume = Mount("volume");
  ASSERT_TRUE(volume);
  const NodeRef child = Lend(volume);
  const NodeSpatialData first = {{1}}, second = {{2}};
  EXPECT_EQ(_NodeSetSpatialDataBulk(Lend(Node()), prIconSpatialLocation, 1, &child, &first),
            kStatusOK);
  NodeSpatialData value = {};
  size_t size = 0;
  EXPECT_EQ(NodeGetPropertyAsData(child, prIconSpatialLocation, sizeof value, &size, &value,
                                  /*request=*/nullptr),
            kStatusOK);
  EXPECT_EQ(value.bytes[0], 1);

  // Now the single setter writes 2, and the bulk getter has to find it instead of the 1 it wrote
  // earlier.
  EXPECT_EQ(NodeSetPropertyAsData(child, prIconSpatialLocation, sizeof second, &second,
                                  /*request=*/nullptr, kNoOptions),
            kStatusOK);
  EXPECT_EQ(_NodeGetSpatialDataBulk(Lend(Node()), prIconSpatialLocation, 1, &child, &value),
            kStatusOK);
  EXPECT_EQ(value.bytes[0], 2);
}

TEST_F(IconPositions, RefuseWhatTheyCannotUse) {
  const auto folder = Handle();
  const auto a = FileHandle("a");
  const NodeRef child = a.get();
  NodeSpatialData value = Place(1);
  struct Case {
    VKStatus expected;
    VKProperty code;
    uint32_t count;
    const NodeRef* children;
    NodeSpatialData* values;
    NodeRef folder;
  };
  // An object that is not null but no node either, which has to end as kStatusNoItem.
  const NodeRef noNode = reinterpret_cast<NodeRef>(kQkBooleanTrue);
  // Each row but the last two breaks off in an earlier check than the one for the node. The second
  // has a count of 0, so its null pointers do not matter; the last is sound and uses the other
  // position code.
  for (const auto& [expected, code, count, children, values, where] : std::to_array<Case>({
           {kStatusNoProperty, prDisplayName, 1, &child, &value, folder.get()},
           {kStatusOK, prIconSpatialLocation, 0, nullptr, nullptr, nullptr},
           {kStatusNoValue, prIconSpatialLocation, 1, nullptr, &value, folder.get()},
           {kStatusNoValue, prIconSpatialLocation, 1, &child, nullptr, folder.get()},
           {kStatusNoItem, prDesktopIconSpatialLocation, 1, &child, &value, noNode},
           {kStatusOK, prDesktopIconSpatialLocation, 1, &child, &value, folder.get()},
       })) {
    EXPECT_EQ(_NodeSetSpatialDataBulk(where, code, count, children, values), expected);
    // The same status is expected from both directions because they share WithPositions. In the
    // last row the getter reads what the setter has just written.
    EXPECT_EQ(_NodeGetSpatialDataBulk(where, code, count, children, values), expected);
  }
}

// -- Mapped stores

using MappedStores = ClientTest;

TEST_F(MappedStores, ServeAnotherFolderUntilTheMappingsAreCleared) {
  const auto folder = FolderHandle("folder"), source = FolderHandle("source");
  // Both files are called "a", since the mapped store is asked for the item by its name.
  Put(FileNode("source/a"), prWayfenComment, TString("theirs"));
  const TNodePtr item = FileNode("folder/a");
  Put(item, prWayfenComment, TString("own"));

  EXPECT_EQ(_NodeMapVKStore(folder.get(), source.get()), kStatusOK);
  EXPECT_EQ(ValueOf<TString>(item, prWayfenComment), "theirs");
  // Clears through the source, not the folder that was mapped: the call works on the volume that
  // both lie on.
  EXPECT_EQ(_NodeClearVKStoreMappings(source.get()), kStatusOK);
  // The folder's own value was hidden by the mapping and not overwritten.
  EXPECT_EQ(ValueOf<TString>(item, prWayfenComment), "own");

  // A handle whose item is gone must be refused as source and when clearing; null is tried as the
  // folder.
  const auto removed = RemovedHandle();
  EXPECT_EQ(_NodeMapVKStore(folder.get(), removed.get()), kStatusNoItem);
  EXPECT_EQ(_NodeMapVKStore(nullptr, source.get()), kStatusNoItem);
  EXPECT_EQ(_NodeClearVKStoreMappings(removed.get()), kStatusNoItem);
}

}  // namespace
