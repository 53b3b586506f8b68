/*
 * Checks the listing of a folder's children against real files, mostly both by the iterator and by
 * the directory read. The fixture's Fetch runs a new synchronizer and leaves the children by name
 * in fChildren and the unread names in fUnread, where the next Fetch replaces them. Changes and
 * errors in the middle of a listing are made by intercepting system calls, and those tests are
 * skipped where that is impossible. The last test has a fake provider fill the folder.
 */
#include "fsinfo/sync/ChildrenFetcher.h"

#include <map>
#include <set>

#include "foundation/StoreNames.h"
#include "fsinfo/RecordTest.h"
#include "platform/files/FolderChanges.h"
#include "tests/FakeSources.h"
#include "tests/InterceptedCalls.h"
#include "tests/MountedVolume.h"

namespace {

using testing::ElementsAre;
using testing::IsEmpty;
using testing::Key;
using testing::UnorderedElementsAre;
using Options = TFSInfoSynchronizer::Options;

constexpr Options kIterator = {};
// A whole list is answered with kStatusNotFetched here, where the iterator answers kStatusOK.
constexpr Options kDirectoryRead = {.useDirectoryRead = true};

class ChildrenFetcherTest : public RecordTest {
 protected:
  // The map sorts the children by name and would hide a name listed twice, so tests of the order
  // must call Next themselves. Next has to answer null both before the fetch and after the last
  // child.
  int32_t Fetch(const TFSInfo::Ptr& folder, const Options& options) {
    TFSInfoSynchronizer fetcher(folder);
    EXPECT_FALSE(fetcher.Next());
    const int32_t status = fetcher.FetchChildren(options);
    fChildren.clear();
    while (const TFSInfo::Ptr child = fetcher.Next()) fChildren[child->Name().Str()] = child;
    EXPECT_FALSE(fetcher.Next());
    fUnread = fetcher.UnreadNames();
    return status;
  }

  std::map<std::string, TFSInfo::Ptr> fChildren;
  std::vector<TString> fUnread;
};

// The lone byte E9 is not valid UTF-8, so this also shows that a name comes through byte for byte.
// The expected keys stand in the map's order, not the disk's.
TEST_F(ChildrenFetcherTest, BothWaysListFilesFoldersAndSymlinksButNotTheStoreDraft) {
  for (const char* name : {"file", "caf\xE9", kStoreFileName, kStoreDraftName}) File(name);
  Folder("folder");
  MakeLink("link", "nowhere");
  ASSERT_EQ(Files::MakePipe(Path("pipe"), 0600), kNoError);
  ASSERT_EQ(Files::MakeSocket(Path("socket"), 0600), kNoError);

  for (const Options& options : {kIterator, kDirectoryRead}) {
    EXPECT_EQ(Fetch(Record(), options), options.useDirectoryRead ? kStatusNotFetched : kStatusOK);
    ASSERT_THAT(fChildren, ElementsAre(Key(kStoreFileName), Key("caf\xE9"), Key("file"),
                                       Key("folder"), Key("link")));
    EXPECT_THAT(fUnread, IsEmpty());
    for (const auto& [name, child] : fChildren) {
      EXPECT_EQ(child->Has(RecordFlag::kNeverFetched), options.useDirectoryRead);
      EXPECT_EQ(child->Has(RecordFlag::kVisible), name != kStoreFileName);
      EXPECT_EQ(child->IsContainer(), name == "folder");
      EXPECT_EQ(child->IsSymlink(), name == "link");
      EXPECT_EQ(child->Path(), Text(Path(name)));
    }
  }
}

TEST_F(ChildrenFetcherTest, LaunchPropertiesAreFetchedOnRequest) {
  File("file");
  for (const XjProperties properties : {XjProperties::Skip, XjProperties::Fetch}) {
    ASSERT_EQ(Fetch(Record(), {.properties = properties}), kStatusOK);
    EXPECT_EQ(fChildren.at("file")->Has(RecordFlag::kLaunchPropertiesFetched),
              properties == XjProperties::Fetch);
  }
}

// The status is not checked, as it is kStatusNotFetched even on success. The identifier has to
// agree with that of a record made on its own, whichever kind of URL the child holds.
TEST_F(ChildrenFetcherTest, ADirectoryReadGivesFileReferencesOnRequest) {
  File("file");
  for (const bool references : {false, true}) {
    Fetch(Record(), {.useDirectoryRead = true, .useReferenceURLs = references});
    EXPECT_EQ(fChildren.at("file")->ItemURL()->isFileReferenceURL(), references);
    EXPECT_EQ(fChildren.at("file")->GetObjectIdentifier(), Record("file")->GetObjectIdentifier());
  }
}

// The record is made while the folder can still be read. Without permission the directory read
// answers an empty list and the iterator an error; once the folder is gone, both report that. A
// null container simply has no children.
TEST_F(ChildrenFetcherTest, AFolderThatCannotBeOpened) {
  const TFSInfo::Ptr folder = FolderRecord("folder");
  SetMode("folder", 0);
  EXPECT_EQ(Fetch(folder, kDirectoryRead), kStatusOK);
  EXPECT_EQ(Fetch(folder, kIterator), kStatusAccessDenied);
  std::filesystem::remove(Path("folder"));
  EXPECT_EQ(Fetch(folder, kDirectoryRead), kStatusNotFound);
  EXPECT_EQ(Fetch(folder, kIterator), kStatusNotFound);
  EXPECT_EQ(Fetch(nullptr, kIterator), kStatusOK);
}

TEST_F(ChildrenFetcherTest, AReadErrorIsNotTheEndOfTheFolder) {
  if (!CanInterceptCalls()) GTEST_SKIP() << "no seccomp filters";
  File("file");
  const TFSInfo::Ptr folder = Record();
  for (const Options& options : {kIterator, kDirectoryRead}) {
    int reads = 0;
    // For so small a folder the first call brings the entries and the second would answer that
    // there are no more. A failure in its place must not pass for that end, or a part of a folder
    // would count as the whole.
    InterceptCalls(
        {SYS_getdents64}, [&] { return ++reads == 2 ? EIO : kLetCallPass; },
        [&] { EXPECT_EQ(Fetch(folder, options), kStatusIOError); });
  }
}

TEST_F(ChildrenFetcherTest, ChildrenThatCannotBeReadAreNamed) {
  for (const char* name : {"a", "b", kStoreDraftName}) File(std::string("folder/") + name);
  // Read permission without search permission: the names can be listed, but no item's status can
  // be read. The store's draft is unreadable too, yet must not be named.
  SetMode("folder", 0400);
  EXPECT_EQ(Fetch(Record("folder"), kIterator), kStatusOK);
  SetMode("folder", 0700);
  EXPECT_THAT(fChildren, IsEmpty());
  EXPECT_THAT(fUnread, UnorderedElementsAre("a", "b"));
}

TEST_F(ChildrenFetcherTest, AChildThatGoesMeanwhileIsNotNamed) {
  if (!CanInterceptCalls()) GTEST_SKIP() << "no seccomp filters";
  File("stays");
  File("goes");
  const TFSInfo::Ptr folder = Record();
  int reads = 0;
  const auto removeAfterTheNamesWereRead = [&] {
    // By the second call the names have been read, but not yet the items' values. The file is
    // therefore missed at its own turn, and being gone, it must appear neither as a child nor as
    // unread.
    if (++reads == 2) std::filesystem::remove(Path("goes"));
    return kLetCallPass;
  };
  InterceptCalls({SYS_getdents64}, removeAfterTheNamesWereRead,
                 [&] { EXPECT_EQ(Fetch(folder, kIterator), kStatusOK); });
  EXPECT_THAT(fChildren, ElementsAre(Key("stays")));
  EXPECT_THAT(fUnread, IsEmpty());
}

TEST_F(ChildrenFetcherTest, ChildrenThatAreRenamedMeanwhileAreListedOnce) {
  if (!CanInterceptCalls()) GTEST_SKIP() << "no seccomp filters";
  const TFSInfo::Ptr folder = Record();
  const std::multiset identifiers = {FileRecord("a")->GetObjectIdentifier(),
                                     FileRecord("b")->GetObjectIdentifier()};
  const auto renameBoth = [&](const std::string& from, const std::string& to) {
    for (const char* name : {"a", "b"}) std::filesystem::rename(Path(name + from), Path(name + to));
  };
  // Before each call in turn, so that neither, one or both have been read by then.
  for (int moment = 1;; ++moment) {
    int calls = 0;
    const auto renameAtTheMoment = [&] {
      if (++calls == moment) renameBoth("", " renamed");
      return kLetCallPass;
    };
    InterceptCalls({SYS_statx}, renameAtTheMoment,
                   [&] { EXPECT_EQ(Fetch(folder, kIterator), kStatusOK); });
    // Either name is right, depending on the moment, so the identifiers are compared. A multiset
    // keeps duplicates, and so shows a file that was listed under both its old and its new name.
    std::multiset<uint64_t> listed;
    for (const auto& [name, child] : fChildren) listed.insert(child->GetObjectIdentifier());
    EXPECT_EQ(listed, identifiers) << moment;
    if (calls < moment) break;
    // Reached only when the rename took place, so the files to be renamed back are there.
    renameBoth(" renamed", "");
  }
}

TEST_F(ChildrenFetcherTest, OnlyAChildThatShowsProgressHasItsIconAtOnce) {
  File("done");
  File("copying");
  // This must be set before the fetch: MakeChild asks for the icon while it makes the record, and
  // only if the record shows progress by then.
  Set("copying", _kQkURLWayfenInfoKey, ZvData::with(WayfenInfoWith("brok"_4cc, "KVRN"_4cc)).get());
  ASSERT_EQ(Fetch(Record(), kIterator), kStatusOK);
  EXPECT_TRUE(fChildren.at("copying")->CopyIconRef());
  EXPECT_FALSE(fChildren.at("done")->CopyIconRef());
}

TEST_F(ChildrenFetcherTest, ALargeFolderKeepsTheOrderOfItsEntries) {
  // More than two batches of 384 records, so that several threads may fill them. Each record goes
  // into the slot of its index, which keeps the order whichever batch is done first.
  for (int i = 0; i < 1000; ++i) Write(std::to_string(i));
  TFSInfoSynchronizer fetcher(Record());
  ASSERT_EQ(fetcher.FetchChildren(kIterator), kStatusOK);
  for (const auto& entry : std::filesystem::directory_iterator(Path())) {
    const TFSInfo::Ptr child = fetcher.Next();
    ASSERT_TRUE(child);
    ASSERT_EQ(child->Name().Str(), entry.path().filename());
  }
  EXPECT_FALSE(fetcher.Next());
}

using ChildrenFetcherAsRoot = ChildrenFetcherTest;

TEST_F(ChildrenFetcherAsRoot, EntriesWithoutAKindAreAskedForIt) {
  // Without the filetype feature the file system's entries do not tell their kind, so the
  // directory read must ask for each item's status. Only from that does it learn that the pipe is
  // to be left out.
  const MountedVolume volume("mkfs.ext2 -O ^filetype", "rw", 4 << 20);
  if (!volume.IsMounted()) GTEST_SKIP() << "may not mount";
  File(volume.Path("a/file"));
  Folder(volume.Path("a/folder"));
  ASSERT_EQ(Files::MakePipe(volume.Path("a/pipe"), 0600), kNoError);
  EXPECT_EQ(Fetch(Record(volume.Path("a")), kDirectoryRead), kStatusNotFetched);
  ASSERT_THAT(fChildren, ElementsAre(Key("file"), Key("folder")));
  EXPECT_TRUE(fChildren.at("folder")->IsContainer());

  // Made before the interception, so that only the listing meets the failing calls.
  const TFSInfo::Ptr folder = Record(volume.Path("a"));
  if (InterceptCalls(
          {SYS_statx}, [] { return EIO; }, [&] { Fetch(folder, kDirectoryRead); })) {
    // The pipe is named as well, since its kind was never learnt. An error other than ENOENT means
    // that the item may still be there.
    EXPECT_THAT(fUnread, UnorderedElementsAre("file", "folder", "pipe"));
  }
}

TEST(ChildrenFetcherWithProviders, ADatalessFolderIsListedOnlyOnceItsEntriesAreThere) {
  WithSources(SourceMode::Providers, [](FakeSources& sources) {
    const TemporaryFolder root;
    sources.providers->SetDomains({{.identifier = "domain", .storagePaths = {root.Path()}}});
    MakeDataless(root.MakeFolder("folder"));
    const auto folder = std::make_shared<TFSInfo>();
    ASSERT_EQ(folder->Initialize(root.Path("folder").c_str()), kStatusOK);

    // The provider reports a failure both times, but the second time it has done the work.
    for (const bool bringsEntries : {false, true}) {
      // In the first round the folder stays dataless, so the provider's ENOSPC comes back as
      // kStatusDiskFull. In the second the attribute is gone by the time of the reply; the folder
      // is asked again, found to be filled, and listed in spite of the error.
      sources.providers->materializer.Set([&](tamsket::Path path, bool, auto reply) {
        if (bringsEntries) {
          root.Write("folder/file");
          removexattr(path.c_str(), tamsket::kDatalessAttribute);
        }
        reply(tamsket::Failure{.code = ENOSPC});
        return nullptr;
      });
      // The folder's record is the same in both rounds, but a synchronizer serves only one fetch.
      TFSInfoSynchronizer fetcher(folder);
      EXPECT_EQ(fetcher.FetchChildren(kIterator), bringsEntries ? kStatusOK : kStatusDiskFull);
      EXPECT_EQ(fetcher.Next() != nullptr, bringsEntries);
    }
  });
}

}  // namespace
