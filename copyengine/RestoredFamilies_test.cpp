/*
 * Restores small made-up backups on a mounted volume and checks that the copies have the right
 * text and share data as their sources did. Derive and hard links make the sources share, Partial
 * and Preserve write the attributes that tell the restore about it, and Restore runs the copy.
 * Partial has to come after the data is in place, because it records the extents as they are at
 * that moment. The hooks resolve, answer, cancel and Meanwhile step in while a restore runs.
 */
#include "copyengine/RestoredFamilies.h"

#include <unistd.h>

#include "copyengine/SharingTest.h"
#include "fsaccess/items/XattrNames.h"
#include "platform/formats/PropertyList.h"

namespace {

using Members = std::vector<std::vector<std::string>>;

// A backup on a volume where files can share their data. "home" in it is restored to "to/home".
class RestoredFamiliesAsRoot : public SharingTest {
 protected:
  // The two shapes a family's list can have: a dictionary from a number to the names of one file,
  // or a flat array of paths, which can't tell hard links from clones.
  enum class Form { ByNumber, ByPath };

  void SetUp() override {
    SharingTest::SetUp();
    // A skip in the base class only leaves the base's SetUp, so this one has to stop by itself
    // before it touches the volume.
    if (IsSkipped()) return;
    Folder(Source("folder"));
    Folder(fVolume.Path("to"));
  }

  // Store, machine, date and disk are the levels that PathToBackupOfVolume counts. Paths in the
  // attributes are relative to disk and so begin with home/.
  std::string Backup(const std::string& path) const {
    return fVolume.Path("Backups.tessarydb/machine/2026-12-27/disk/" + path);
  }
  std::string Source(const std::string& name) const { return Backup("home/" + name); }
  std::string Restored(const std::string& name) const { return fVolume.Path("to/home/" + name); }
  int32_t Restore(FileOperationMask options = kFSNoOptions) {
    return Run(kFSRestore, Backup("home"), fVolume.Path("to"), options);
  }

  // A clone with another start.
  void Derive(const std::string& from, const std::string& to) {
    // Of 200,000 bytes the first 8,192 become the clone's own. About 192,000 stay shared, well
    // above the 150,000 that the tests ask for.
    Overwrite(Clone(from, to).descriptor(), 0, 8192);
  }

  void Preserve(const std::string& path, const std::string& attribute, const ZvObject* list) {
    const TRef<ZvData*> data = QkPropertyListWrite(list, QkPropertyListFormat::Binary);
    SetAttribute(path, attribute, {data->bytes().begin(), data->bytes().end()});
  }
  // {{"a"}, {"b", "folder/link"}} gives 1: [home/a] and 2: [home/b, home/folder/link] by number,
  // and an array of all three paths by path.
  TRef<ZvObject*> ListOf(const Members& members, Form form) const {
    std::vector<TRef<ZvObject*>> all;
    ZvDictionary::Map byNumber;
    for (size_t i = 0; i < members.size(); ++i) {
      std::vector<TRef<ZvObject*>> paths;
      for (const std::string& name : members[i]) paths.push_back(TString("home/" + name).Held());
      all.insert(all.end(), paths.begin(), paths.end());
      byNumber.emplace(TString(std::to_string(i + 1)).Held(), ZvArray::with(paths));
    }
    if (form == Form::ByPath) return ZvArray::with(all);
    return ZvDictionary::with(byNumber);
  }
  void Partial(const Members& members, Form form = Form::ByNumber) {
    const TRef<ZvObject*> list = ListOf(members, form);
    for (const auto& names : members) {
      // The first name is enough, since hard links of a file share its attributes.
      const std::string path = Source(names[0]);
      const std::vector<TExtent> extents = ExtentsOf(path);
      Preserve(path, PreservedCloneFamilyXattrName(), list.get());
      SetAttribute(path, PreservedCloneExtentsXattrName(),
                   {reinterpret_cast<const char*>(extents.data()), extents.size() * 24});
    }
  }
  // Three files that share most of their data.
  void MakeFamily(const std::string& prefix = "", Form form = Form::ByNumber) {
    File(Source(prefix + "a"), Noise(200'000));
    Derive(Source(prefix + "a"), Source(prefix + "b"));
    Derive(Source(prefix + "a"), Source("folder/" + prefix + "c"));
    Partial({{prefix + "a"}, {prefix + "b"}, {"folder/" + prefix + "c"}}, form);
  }

  void ExpectRestored(const std::string& name) const {
    // The check for existence comes first, so that a missing copy fails here under its name and is
    // not read.
    EXPECT_TRUE(std::filesystem::exists(Restored(name)) &&
                TextOf(Restored(name)) == TextOf(Source(name)))
        << name;
  }
  // Of a restore with nothing else in the backup.
  void ExpectProgressToEndAtTheTotal() const {
    // Searched from the end, because the last status of the preparing stage has the full total.
    const auto total =
        std::ranges::find(statuses.rbegin(), statuses.rend(), kStagePreparing, &Status::stage);
    ASSERT_NE(total, statuses.rend());
    EXPECT_EQ(statuses.back().bytes, total->bytes);
    EXPECT_EQ(statuses.back().items, total->items);
  }
  uint64_t Shared(const std::string& a, const std::string& b) const {
    return SharingTest::Shared(Restored(a), Restored(b));
  }
};

TEST_F(RestoredFamiliesAsRoot, FilesThatSharedPartsShareThemAgain) {
  for (const Form form : {Form::ByNumber, Form::ByPath}) {
    // Both forms use the same names, so what the first round left has to go.
    std::filesystem::remove_all(Backup("home"));
    std::filesystem::remove_all(Restored(""));
    Folder(Source("folder"));
    MakeFamily("", form);
    SetMode(Source("b"), 0440);
    // Set after the family is made. The restore has to put c into a folder that its owner can't
    // write to, and still leave it with this mode and its old date.
    SetMode(Source("folder"), 0555);
    ASSERT_EQ(Restore(), kStatusOK);
    for (const char* const name : {"a", "b", "folder/c"}) {
      ExpectRestored(name);
      EXPECT_EQ(ModeOf(Restored(name)), ModeOf(Source(name)));
      EXPECT_EQ(StatusOf(Restored(name)).modified, StatusOf(Source(name)).modified);
      EXPECT_FALSE(Item(Restored(name))->IsLockFile());
    }
    EXPECT_GT(Shared("a", "b"), 150'000u);
    EXPECT_GT(Shared("a", "folder/c"), 150'000u);
    ExpectProgressToEndAtTheTotal();
    EXPECT_EQ(ModeOf(Restored("folder")), 0555u);
    EXPECT_EQ(StatusOf(Restored("folder")).modified, StatusOf(Source("folder")).modified);
  }
}

// Root could write there anyway.
TEST_F(RestoredFamiliesAsRoot, MembersReachReadOnlyFoldersOfOrdinaryUsers) {
  MakeFamily();
  SetMode(Source("folder"), 0555);
  constexpr uid_t kSomebody = 65534;
  const std::string volume = fVolume.Path();
  // The folder around the mounted volume must let the other user pass, or nothing below it can be
  // reached.
  SetMode(volume.substr(0, volume.rfind('/')), 0755);
  ASSERT_TRUE(MountedVolume::Run("chown -R 65534:65534 " + volume));
  // Only the effective user changes, so the process can become root again. The status is kept and
  // checked after that, because a failed ASSERT leaves the test at once and later tests would run
  // as the wrong user.
  ASSERT_EQ(seteuid(kSomebody), 0);
  const int32_t status = Restore();
  ASSERT_EQ(seteuid(0), 0);
  ASSERT_EQ(status, kStatusOK);
  for (const char* const name : {"a", "b", "folder/c"}) ExpectRestored(name);
  EXPECT_GT(Shared("a", "folder/c"), 150'000u);
  EXPECT_EQ(ModeOf(Restored("folder")), 0555u);
}

TEST_F(RestoredFamiliesAsRoot, AFamilyDoesWithoutWhatTheClientSkips) {
  MakeFamily();
  // The skipped file is the one the others were derived from. They have to share with each other
  // without it.
  resolve = [&](const std::string& path, QkURLRef*, QkURLRef*) {
    return path.ends_with("/a") ? kPreProcSkip : kPreProcCopy;
  };
  ASSERT_EQ(Restore(), kStatusOK);
  EXPECT_EQ(Names(Restored("")), "b folder folder/c");
  for (const char* const name : {"b", "folder/c"}) ExpectRestored(name);
  EXPECT_GT(Shared("b", "folder/c"), 150'000u);
}

TEST_F(RestoredFamiliesAsRoot, HardLinksOfAMemberStayLinks) {
  File(Source("a"), Noise(200'000));
  Derive(Source("a"), Source("b"));
  std::filesystem::create_hard_link(Source("b"), Source("folder/link"));
  std::filesystem::create_hard_link(Source("b"), Source("unknown"));
  // The name unknown is left out of the list on purpose. It has the attribute of b through the
  // link, but is no member by its path and only has to get the right text.
  Partial({{"a"}, {"b", "folder/link"}});
  ASSERT_EQ(Restore(), kStatusOK);
  for (const char* const name : {"a", "b", "folder/link", "unknown"}) ExpectRestored(name);
  EXPECT_EQ(StatusOf(Restored("b")).inode, StatusOf(Restored("folder/link")).inode);
  EXPECT_EQ(TextOf(Restored("unknown")), TextOf(Source("unknown")));
  EXPECT_GT(Shared("a", "b"), 150'000u);
}

TEST_F(RestoredFamiliesAsRoot, AMergeReplacesOldVersionsOfMembers) {
  MakeFamily();
  // An old version stands where a member goes. The names at the end show that it was replaced and
  // that nothing temporary was left beside it.
  File(Restored("a"), "old");
  ASSERT_EQ(Restore(kFSMerge), kStatusOK);
  for (const char* const name : {"a", "b", "folder/c"}) ExpectRestored(name);
  EXPECT_EQ(Names(Restored("")), "a b folder folder/c");
}

TEST_F(RestoredFamiliesAsRoot, LocksAreRestored) {
  MakeFamily();
  File(Source("other"), "text");
  // The file b is put off and gets its lock from CopyPutOff, while other belongs to no family and
  // is copied the usual way.
  for (const char* const name : {"b", "other"}) Lock(Source(name));
  ASSERT_EQ(Restore(), kStatusOK);
  EXPECT_TRUE(IsLocked(Restored("other")));
  EXPECT_TRUE(IsLocked(Restored("b")));
  EXPECT_FALSE(IsLocked(Restored("a")));
}

// Status 0 means that only what the client has skipped is missing.
TEST_F(RestoredFamiliesAsRoot, AFailureCostsNoOtherFiles) {
  MakeFamily("1");
  MakeFamily("2");
  File(Source("plain"), "text");
  // Somebody takes one of the names just before the family is made.
  Meanwhile([&] {
    // The name is taken once plain is there but neither 1a nor 1b is, which is the time between
    // the ordinary files and those put off.
    if (std::filesystem::exists(Restored("plain")) && !std::filesystem::exists(Restored("1b")) &&
        !std::filesystem::exists(Restored("1a")))
      File(Restored("1b"), "precious");
  });
  // This answer lets the restore go on after the error, so it ends with 0 although 1b was not
  // made.
  answer = [](const std::string&, VKStatus) { return kStatusOK; };
  EXPECT_EQ(Restore(), kStatusOK);
  EXPECT_EQ(TextOf(Restored("1b")), "precious");
  EXPECT_THAT(errors, testing::ElementsAre(testing::Pair("1b", kStatusExists)));
  for (const char* const name : {"plain", "1a", "folder/1c", "2a", "2b", "folder/2c"})
    ExpectRestored(name);
}

TEST_F(RestoredFamiliesAsRoot, AMemberIsMarkedUntilItIsWhole) {
  File(Source("a"), Noise(20'000'000));
  Derive(Source("a"), Source("b"));
  Partial({{"a"}, {"b"}});
  int looks = 0, unmarked = 0;
  Meanwhile([&] {
    for (const char* const name : {"a", "b"}) {
      if (!std::filesystem::exists(Restored(name))) continue;
      // The copy gets the source's date at the end, so another date means that it is still being
      // written and has to be marked.
      const bool isWhole = StatusOf(Restored(name)).modified == StatusOf(Source(name)).modified;
      if (isWhole) continue;
      ++looks;
      if (!Item(Restored(name))->IsLockFile()) ++unmarked;
    }
  });
  ASSERT_EQ(Restore(), kStatusOK);
  // Without a single look at an unfinished file the next check would pass and prove nothing.
  EXPECT_GT(looks, 0);
  EXPECT_EQ(unmarked, 0);
}

TEST_F(RestoredFamiliesAsRoot, ACancelledRestoreLeavesNothing) {
  MakeFamily();
  cancel = [&] { return std::filesystem::exists(Restored("a")); };
  EXPECT_EQ(Restore(), kStatusCancelled);
  EXPECT_EQ(Names(fVolume.Path("to")), "");
}

// The backup's volume could not clone, so it has hard links in place of clones.
TEST_F(RestoredFamiliesAsRoot, LinksThatStoodForClonesAreClonesAgain) {
  // Two files with two names each. In the backup all four names are links to one file, so an
  // attribute set on a1 is on all of them.
  const Members members = {{"a1", "a2"}, {"b1", "folder/b2"}};
  for (const bool hasRecords : {false, true}) {
    std::filesystem::remove_all(Backup("home"));
    std::filesystem::remove_all(Restored(""));
    Folder(Source("folder"));
    File(Source("a1"), Noise(100'000));
    for (const char* const name : {"a2", "b1", "folder/b2"})
      std::filesystem::create_hard_link(Source("a1"), Source(name));
    if (hasRecords) {
      Preserve(Source("a1"), PreservedPerfectCloneXattrName(),
               ListOf(members, Form::ByNumber).get());
    } else {
      // This marker names no members, so the restore can't know which names were links and makes
      // each later one a clone.
      SetAttribute(Source("a1"), PreservedPerfectCloneXattrName(), "1");
    }
    ASSERT_EQ(Restore(), kStatusOK);
    const auto inode = [&](const char* name) { return StatusOf(Restored(name)).inode; };
    for (const char* const name : {"a1", "a2", "b1", "folder/b2"}) {
      ExpectRestored(name);
      EXPECT_GT(Shared("a1", name), 90'000u) << name;
    }
    EXPECT_NE(inode("a1"), inode("b1"));
    EXPECT_EQ(inode("a1") == inode("a2"), hasRecords);
    EXPECT_EQ(inode("b1") == inode("folder/b2"), hasRecords);
    uint32_t links = 0, clones = 0;
    for (const auto& [name, itsFlags] : flags) {
      links += itsFlags == kPostProcRestoredLink;
      clones += itsFlags == kPostProcRestoredClone;
    }
    ExpectProgressToEndAtTheTotal();
    // With records, a1 is copied, b1 or folder/b2 is cloned and the other two names are linked.
    // Without them, one name is copied and three are cloned.
    EXPECT_EQ(links, hasRecords ? 2u : 0u);
    EXPECT_EQ(clones, hasRecords ? 1u : 3u);
  }
}

// The client may change a file as soon as it hears of it.
TEST_F(RestoredFamiliesAsRoot, AChangedFileIsNoSourceForClones) {
  File(Source("a"), Noise(100'000));
  std::filesystem::create_hard_link(Source("a"), Source("b"));
  SetAttribute(Source("a"), PreservedPerfectCloneXattrName(), "1");
  std::string changed;
  Meanwhile([&] {
    for (const char* const name : {"a", "b"}) {
      if (changed.empty() && std::filesystem::exists(Restored(name)) &&
          StatusOf(Restored(name)).modified == StatusOf(Source(name)).modified) {
        // Only the first file that is finished gets edited. The other one must then come from the
        // backup and not from the edited copy.
        changed = name;
        File(Restored(name), "edited");
      }
    }
  });
  ASSERT_EQ(Restore(), kStatusOK);
  ASSERT_FALSE(changed.empty());
  ExpectRestored(changed == "a" ? "b" : "a");
}

}  // namespace
