/*
 * Checks property stores against real folders in a temporary place. A test changes one store,
 * flushes or releases it, and then opens a second store on the same folder, so that the result
 * shows what reached the file and not what the first holds in memory. Many expectations join the
 * client's calls in gHeard and the saved records into one string, such as "+-a:cmmt". The last
 * test lets processes and threads write to one folder at once.
 */
#include "nodes/stores/BrindaPlusPropertyStore.h"

#include <gmock/gmock.h>
#include <sys/stat.h>

#include <thread>

#include "Storage/SampleRecords.h"
#include "fsaccess/items/URLInfo.h"
#include "tests/FileSizeLimit.h"
#include "tests/Processes.h"
#include "tests/TemporaryFolder.h"
#include "tests/VolumeRecords.h"

namespace {

using Store = TBrindaPlusPropertyStore;
using testing::UnorderedElementsAre;

constexpr Property kComment = "cmmt"_4cc;

std::string gHeard;  // by the client's callback: "+" for dirty, "-" for clean

TQkURLInfo::Ptr Item(const std::string& path) {
  auto item = std::make_shared<TQkURLInfo>();
  EXPECT_EQ(item->Initialize(path.c_str()), 0);
  return item;
}

Store::Ptr Open(const std::string& folder) {
  return Store::CreatePropertyStore(Item(folder), true, true);
}

// Gives back the store's status: 0 for a change, kStatusNothingChanged when the same text is there
// already, kStatusNoOperation for an empty name.
int32_t Set(Store& store, const TString& name, Property code = kComment, TString text = "text") {
  return store.SetProperty(name, code, &text, false);
}

std::string Records(Store& store) {
  return Describe(store.GetProperties().Records());
}

std::string Saved(const std::string& folder) {
  return Records(*Open(folder));
}

class PropertyStoreTest : public testing::Test {
 protected:
  // This body runs before fStore is destroyed, so a store that is still dirty by then tells
  // nobody.
  ~PropertyStoreTest() override { gInstantOffCallback = nullptr; }

  static void Listen() {
    gHeard.clear();
    // The callback is a plain function pointer, so the lambda can capture nothing and writes to a
    // global.
    gInstantOffCallback = [](bool isDirty) { gHeard += isDirty ? '+' : '-'; };
  }
  // Hides the function of the same name, which the tests therefore call as ::Saved for other
  // folders.
  std::string Saved() const { return ::Saved(fFolder.Path()); }

  // Must stand before fStore: it is made first and destroyed last, so the store still finds its
  // folder when it writes its last changes.
  TemporaryFolder fFolder;
  Store::Ptr fStore = Open(fFolder.Path());
};

TEST_F(PropertyStoreTest, IsDirtyFromAChangeUntilItIsWritten) {
  Listen();
  EXPECT_EQ(Set(*fStore, "a"), 0);
  EXPECT_EQ(Set(*fStore, "a"), kStatusNothingChanged);
  EXPECT_EQ(Set(*fStore, "b"), 0);
  // Two changes give one "+", since the second finds the mark set. Nothing is saved before the
  // flush.
  EXPECT_EQ(gHeard + Saved(), "+");
  fStore->FlushChanges();
  EXPECT_EQ(gHeard + Saved(), "+-a:cmmt b:cmmt");

  // Neither another code nor the name in other case matches a record, so the store stays clean.
  EXPECT_EQ(fStore->RemoveProperty("a", "Iloc"_4cc), kStatusNothingChanged);
  EXPECT_FALSE(fStore->RemovePropertiesForName("A"));
  EXPECT_FALSE(fStore->IsDirty());
  EXPECT_EQ(fStore->RemoveProperty("a", kComment), 0);
  EXPECT_TRUE(fStore->RemovePropertiesForName("b"));
  // Releasing the store writes the two removals without a flush. The file stays, though it has no
  // records left.
  fStore = nullptr;
  EXPECT_EQ(gHeard + Saved(), "+-+-");
  EXPECT_TRUE(fFolder.Has(kStoreFileName));
}

TEST_F(PropertyStoreTest, WritesAQuietChangeWithTheNextOther) {
  // A quiet change alone does not get the file written. It waits in memory until the change to "a"
  // does.
  EXPECT_EQ(fStore->SetProperty({"quiet", kComment, TPropertyValue(true)}, true), 0);
  fStore->FlushChanges();
  EXPECT_EQ(Saved(), "");
  Set(*fStore, "a");
  fStore->FlushChanges();
  EXPECT_EQ(Saved(), "a:cmmt quiet:cmmt");
}

TEST_F(PropertyStoreTest, ReadsItsFileOnlyWhenItMust) {
  // The temporary store writes its file as it goes, at the end of this statement. fStore was made
  // earlier and has not read it.
  Set(*Open(fFolder.Path()), "a", kComment, "saved");
  TString text;
  TPropertyReference value(&text);
  EXPECT_EQ(Set(*fStore, ""), kStatusNoOperation);
  // With false as the last argument only the memory is searched, so the saved record is not found
  // and the file stays unread. IsEmpty, too, speaks of the memory alone.
  EXPECT_EQ(fStore->GetProperty("a", kComment, value, false), kStatusNoProperty);
  EXPECT_TRUE(fStore->IsEmpty());
  EXPECT_FALSE(fStore->IsOpen());

  EXPECT_EQ(fStore->GetProperty("a", kComment, value, true), 0);
  EXPECT_EQ(text, "saved");
  EXPECT_FALSE(fStore->IsEmpty());
  EXPECT_EQ(fStore->GetProperty("A", kComment, value, true), kStatusNoProperty);
}

TEST_F(PropertyStoreTest, RecordsFollowAnItemToItsNewName) {
  for (const Property code : {"Iloc"_4cc, "dilc"_4cc, "pAdd"_4cc}) Set(*fStore, "a", code);
  Set(*fStore, "a", kComment, "mine");
  Set(*fStore, "A", kComment, "another item's");
  // "a" has four records here, and two are left without the icon positions.
  EXPECT_EQ(fStore->CopyPropertiesForName("a", true).size(), 2u);
  EXPECT_THAT(fStore->UniqueNameList(), UnorderedElementsAre("a", "A"));
  EXPECT_THAT(fStore->UniqueNameList("Iloc"_4cc), UnorderedElementsAre("a"));

  bool hadComment = false;
  TString comment;
  EXPECT_EQ(fStore->RenameProperties("a", "a", hadComment, comment), 0);
  EXPECT_EQ(fStore->RenameProperties("none", "b", hadComment, comment), kStatusNothingChanged);
  EXPECT_FALSE(hadComment);
  EXPECT_EQ(fStore->RenameProperties("a", "b", hadComment, comment), 0);
  // The positions and the comment went along to "b", but not pAdd. "A" is another name and keeps
  // its record.
  EXPECT_EQ(Records(*fStore), "A:cmmt b:Iloc b:cmmt b:dilc");
  EXPECT_TRUE(hadComment);
  EXPECT_EQ(comment, "mine");
}

TEST_F(PropertyStoreTest, PutsNoFileIntoAPackage) {
  // A package itself, a folder deep inside one, and a folder inside one with another kind of name.
  for (const char* name : {"Tool.app", "Tool.app/Contents/Resources", "Text.sb-1a2b/inside"}) {
    Listen();
    const std::string folder = fFolder.MakeFolder(name);
    Store::Ptr store = Open(folder);
    Set(*store, "a");
    store->FlushChanges();
    // The flush writes nothing and leaves the mark set. Only the end of the store clears it, so
    // that the client still hears its "-".
    EXPECT_TRUE(store->IsInPackage() && store->IsDirty()) << name;
    store = nullptr;
    EXPECT_EQ(gHeard + ::Saved(folder), "+-");
  }

  const Store::Ptr store = Open(fFolder.MakeFolder("later"));
  EXPECT_FALSE(store->IsInPackage());
  Set(*store, "a");
  std::filesystem::rename(fFolder.Path("later"), fFolder.Path("Later.app"));
  // The folder has become a package since the store was opened, and the flush must go by what it
  // is now.
  store->FolderIsNowAt(Item(fFolder.Path("Later.app"))->URL());
  store->FlushChanges();
  EXPECT_EQ(::Saved(fFolder.Path("Later.app")), "");
}

TEST_F(PropertyStoreTest, BecomesCleanWhereItMayNotWrite) {
  const std::string closed = fFolder.MakeFolder("closed");
  // The owner may list and enter the folder but not make a file in it. This does not hold back
  // root.
  chmod(closed.c_str(), 0500);
  for (const Store::Ptr& store : {Store::CreateReadOnlyPropertyStore(Item(fFolder.Path())),
                                  Store::CreatePropertyStore(nullptr, true, true), Open(closed)}) {
    Set(*store, "a");
    store->FlushChanges();
    // Unlike in a package, the mark is cleared although nothing was written. The records stay in
    // memory.
    EXPECT_FALSE(store->IsDirty());
    EXPECT_EQ(Records(*store), "a:cmmt");
  }
  EXPECT_EQ(Saved() + ::Saved(closed), "");
}

TEST_F(PropertyStoreTest, IsWrittenOnAServerOnlyInTheUsersOwnFolders) {
  EXPECT_TRUE(Store::CreatePropertyStore(Item(fFolder.Path()), true, false)->HasPersistentStore());
  EXPECT_FALSE(Store::CreatePropertyStore(Item("/usr"), true, false)->HasPersistentStore());
}

TEST_F(PropertyStoreTest, StaysDirtyWhileTheDiskIsFull) {
  Set(*fStore, "a");
  fStore->FlushChanges();
  const std::string before = fFolder.Read(kStoreFileName);
  Listen();
  Set(*fStore, "b");
  {
    // The limit ends with this block. The flush under it must leave the old file as it was and the
    // mark set, so that the next one can write both records.
    const FileSizeLimit full(1000);
    fStore->FlushChanges();
  }
  EXPECT_EQ(fFolder.Read(kStoreFileName), before);
  EXPECT_EQ(gHeard, "+");
  fStore->FlushChanges();
  EXPECT_EQ(gHeard + Saved(), "+-a:cmmt b:cmmt");
}

TEST_F(PropertyStoreTest, FollowsItsFolderWhenThatIsRenamed) {
  const std::string place = fFolder.MakeFolder("place");
  // Nobody tells the store of the new path, so it needs a file reference to find its folder.
  if (!QkURLCreateFileReferenceURL(Item(place)->URL())->isFileReferenceURL())
    GTEST_SKIP() << "no file references in " << place;
  const Store::Ptr store = Open(place);
  Set(*store, "a");
  std::filesystem::rename(place, fFolder.Path("renamed"));
  // A store that went by the path would write into this new folder.
  fFolder.MakeFolder("place");
  store->FlushChanges();
  EXPECT_EQ(::Saved(place) + "|" + ::Saved(fFolder.Path("renamed")), "|a:cmmt");
}

TEST_F(PropertyStoreTest, WaitsForItsFolderWhenThatWasMovedAway) {
  const std::string place = fFolder.MakeFolder("place");
  const TemporaryFolder farAway;
  const std::string moved = farAway.Path("moved");
  const Store::Ptr store = Open(place);
  Set(*store, "a");
  std::filesystem::rename(place, moved);
  fFolder.MakeFolder("place");
  // This is not the store's folder either, so it must write to neither and keep its changes.
  store->FolderIsNowAt(Item(fFolder.MakeFolder("other"))->URL());
  store->FlushChanges();
  EXPECT_EQ(::Saved(place) + ::Saved(fFolder.Path("other")), "");
  EXPECT_TRUE(store->IsDirty());

  store->FolderIsNowAt(Item(moved)->URL());
  store->FlushChanges();
  EXPECT_EQ(::Saved(moved), "a:cmmt");
  EXPECT_EQ(store->ParentRef()->Path(), moved.c_str());
}

TEST_F(PropertyStoreTest, LearnsWhereOthersTookItemsOfTheTrashFrom) {
  Set(*fStore, "mine", "ptbL"_4cc, "here");
  fStore->FlushChanges();
  Store::Ptr others = Open(fFolder.Path());
  for (const Property code : {"ptbL"_4cc, "ptbN"_4cc, "Iloc"_4cc}) {
    for (const char* name : {"mine", "theirs"}) Set(*others, name, code, "there");
  }
  others = nullptr;
  const std::string file = fFolder.Path(kStoreFileName);
  // Without this the file could bear the same time as after the flush of fStore, and the change
  // would go unnoticed.
  std::filesystem::last_write_time(
      file, std::filesystem::last_write_time(file) + std::chrono::seconds(1));

  fStore->SyncOutOfProcessChanges();
  // Of the six records in the file two are taken: ptbL and ptbN of "theirs". Iloc is left out, and
  // "mine", which has a record here, keeps its own text.
  EXPECT_EQ(Records(*fStore), "mine:ptbL theirs:ptbL theirs:ptbN");
  EXPECT_EQ(Set(*fStore, "mine", "ptbL"_4cc, "here"), kStatusNothingChanged);
  EXPECT_TRUE(fStore->IsDirty());

  fStore->RemovePropertiesForName("theirs");
  // If the file were read again, "theirs" would come back.
  fStore->SyncOutOfProcessChanges();  // the file is no news any more
  EXPECT_EQ(Records(*fStore), "mine:ptbL");
}

TEST_F(PropertyStoreTest, IsMadeAndFlushedByItsVolume) {
  const VolumeRecords records;
  Store::InstallInVolumes();
  const TFSVolumeInfo::Ptr volume = VolumeRecords::VolumeAt(fFolder.Path());
  // The cast is unchecked and relies on InstallInVolumes having run.
  const auto store = std::static_pointer_cast<Store>(
      volume->GetExtendedPropertyStore(VolumeRecords::Item(fFolder.Path()), true));
  ASSERT_TRUE(store);
  Set(*store, "a");
  volume->Flush(true);
  EXPECT_EQ(Saved(), "a:cmmt");
  EXPECT_FALSE(store->IsDirty());
  volume->FlushPropertyStores();
}

TEST(DirtyMark, OutlastsAFlushThatBeganBeforeTheLastChange) {
  TDirtyMark mark;
  mark.Set();
  // The state goes from 0 to 3 with the first Set and to 2 when cleared. The second Set makes it
  // 5, which differs from the 3 noted here, so the late clearing does nothing.
  const TDirtyMark::State slowFlush = mark.Now();
  mark.ClearUnlessSetSince(mark.Now());
  EXPECT_FALSE(mark.IsSet());
  mark.Set();
  mark.ClearUnlessSetSince(slowFlush);
  EXPECT_TRUE(mark.IsSet());
}

// ./endurance asks for more.
TEST_F(PropertyStoreTest, HoldsWhatAllOfItsWritersSet) {
  const int items = Runs(200);
  const auto write = [&](Store& store, const std::string& name) {
    for (int i = 0; i < items; ++i) {
      Set(store, name + std::to_string(i));
      // Flushes after items 9, 19 and so on. The loop that follows repeats, since a change by
      // another thread during a flush keeps the mark set.
      if (i % 10 == 9) store.FlushChanges();
    }
    while (store.IsDirty()) store.FlushChanges();
  };
  const pid_t first = StartProcess([&] { write(*Open(fFolder.Path()), "one"); });
  const pid_t second = StartProcess([&] { write(*Open(fFolder.Path()), "two"); });
  {
    const std::jthread third([&] { write(*Open(fFolder.Path()), "three"); });
    // This thread and the next share one store, while the other writers have their own. All three
    // are joined at the end of the block.
    const std::jthread fourth([&] { write(*fStore, "four"); });
    const std::jthread fifth([&] { write(*fStore, "five"); });
  }
  EXPECT_EQ(WaitForProcess(first), 0);
  EXPECT_EQ(WaitForProcess(second), 0);
  // The names differ between writers, so with 200 items each there must be 1000.
  EXPECT_EQ(Open(fFolder.Path())->UniqueNameList().size(), 5u * static_cast<unsigned>(items));
}

}  // namespace
