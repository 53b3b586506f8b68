/*
 * Checks that copies and moves keep modes, dates, owners, attributes, access lists, hard links and
 * holes. TraitsOf flattens a tree into a map of texts, at the source and then at the target, and
 * Lost names the entries that differ. TraitsOfNew has to take the first snapshot, since looking at
 * a new tree can itself change access dates. The tests on mounted volumes first work out what may
 * change with the volume, the kind of operation and the options, and then compare.
 */
#include <sys/stat.h>
#include <unistd.h>

#include <iomanip>
#include <sstream>

#include "copyengine/CopyTest.h"
#include "platform/files/RawAttributes.h"
#include "tests/MountedVolume.h"
#include "tests/SampleAccessList.h"

namespace {

using testing::IsEmpty;

// What the items of a tree have: "/folder/file mode" is "755".
using Traits = std::map<std::string, std::string>;

std::string Decimal(const FileTime& time) {
  std::ostringstream text;
  text << time.seconds << "." << std::setw(9) << std::setfill('0') << time.nanoseconds;
  return text.str();
}

std::string Octal(mode_t mode) {
  std::ostringstream text;
  text << std::oct << mode;
  return text.str();
}

// The names of those that the second has not, or has otherwise.
std::vector<std::string> Lost(const Traits& before, const Traits& after) {
  // One-sided: what only `after` has is not named. A test that wants both trees equal has to ask a
  // second time with the arguments swapped.
  std::vector<std::string> lost;
  for (const auto& [name, value] : before) {
    const auto found = after.find(name);
    if (found == after.end() || found->second != value) lost.push_back(name);
  }
  return lost;
}

class FidelityTest : public CopyTest {
 protected:
  Traits TraitsOf(const std::string& tree) const {
    Traits traits;
    // Inode numbers differ between two trees, so a hard link is recorded by name. `items` is
    // sorted, so "/file" comes before "/other", and both get "/file" as their first link.
    std::map<uint64_t, std::string> links;
    std::map<std::string, FileStatus> items;
    // All dates are noted before the loop below reads contents and link targets, which may change
    // the dates of access.
    AddItems(At(tree), "", items);
    for (const auto& [item, status] : items) {
      const std::string path = At(tree) + item;
      const auto add = [&](const std::string& trait, const std::string& value) {
        traits[item + " " + trait] = value;
      };
      add("modified", Decimal(status.modified));
      add("accessed", Decimal(status.accessed));
      add("owner", std::to_string(status.owner) + ":" + std::to_string(status.group));
      if (status.kind == ItemKind::Link) {
        add("target", std::filesystem::read_symlink(path));
        continue;
      }
      add("mode", Octal(status.permissions));
      if (status.kind == ItemKind::File) {
        add("contents", TextOf(path));
        add("first link", links.try_emplace(status.inode, item).first->second);
        // Only whether there are holes, since the exact allocation depends on the file system.
        // "/sparse" has 5 bytes of data in 1 MiB.
        add("holes", status.allocatedSize < status.size ? "some" : "none");
      }
      AddAttributes(path, add);
      const Ptr record = Item(path);
      add("created", std::to_string(record->GetCreationDate()));
      add("hidden", std::to_string(!record->IsVisible()));
      add("locked", std::to_string(record->IsUserImmutable()));
    }
    return traits;
  }

  // All kinds of items. Root gives some away.
  void MakeTree(const std::string& tree) const {
    // The third name is not valid UTF-8, so it shows whether names are kept as plain bytes.
    for (const char* const name : {"/file", "/listed", "/\xff\xfe.txt", "/hidden", "/locked"})
      File(tree + name, name);
    File(tree + "/large", std::string(100'000, 'x'));
    File(tree + "/folder/inner", "inner");
    std::filesystem::resize_file(At(File(tree + "/sparse", "begin")->Path().Str()), 1 << 20);
    std::filesystem::create_symlink("file", At(tree + "/link"));
    // Owners come before modes, because Linux clears the set-ID bits of an executable file when
    // its owner changes, and 06755 would end as 0755. lchown changes the link itself and not the
    // "/file" that it leads to.
    if (geteuid() == 0) {
      for (const char* const name : {"/file", "/folder", "/link", "/listed"})
        EXPECT_EQ(lchown(At(tree + name).c_str(), 1000, 1001), 0);
    }
    SetMode(tree + "/file", 06755);
    SetMode(tree + "/folder", 02770);
    SetMode(tree + "/\xff\xfe.txt", 0400);
    // Both names share one inode, and with it the mode, the owner and the attributes. This is why
    // the tests name "/file mode" and "/other mode" together.
    std::filesystem::create_hard_link(At(tree + "/file"), At(tree + "/other"));
    Set(tree + "/hidden", kQkURLIsHiddenKey);
    Lock(tree + "/locked");

    // These fail on a volume without attributes.
    for (const char* const name : {"/file", "/folder"}) Give(tree + name, "user.note", {'n'});
    Give(tree + "/large", "user.com.corvell.ResourceFork", std::vector<uint8_t>(500, 'f'));
    Give(tree + "/listed", Files::kAccessListName, ListWithGroupRights(4));
    Give(tree + "/folder", Files::kDefaultAccessListName, ListWithGroupRights(5));

    // Dates come last, as writing to a file or adding an entry to a folder changes them. Each name
    // here gets its own, so that mixed-up ones show: "/file" has number 1 and gives
    // "1780000001.123456790". "/other" needs none, being the same inode.
    uint32_t number = 0;
    for (const char* const name : {"/file", "/listed", "/\xff\xfe.txt", "/hidden", "/large",
                                   "/folder/inner", "/sparse", "/link", "/folder", ""}) {
      GiveDate(tree + name, ++number);
    }
  }
  void Give(const std::string& name, const char* attribute, const PosixAccessList& value) const {
    Files::WriteRawAttribute(At(name), attribute, value);
  }
  // One of this year, where a date object is not exact.
  void GiveDate(const std::string& name, uint32_t number) const {
    // At this size a double of seconds has steps of about 238 ns, too coarse to carry these
    // nanoseconds.
    const FileTime time = {1'780'000'000 + number, 123'456'789 + number};
    EXPECT_EQ(Files::SetTimes(Files::Place(At(name)), time, time), kNoError) << name;
  }

  // The first look at new items is noted as their date of access, the later ones are not.
  Traits TraitsOfNew(const std::string& tree) const {
    // GiveDate leaves both dates equal, and under relatime the next read then updates the date of
    // access. After that it is the newer one and stays, so the second snapshot is what a copy can
    // be held against.
    TraitsOf(tree);
    return TraitsOf(tree);
  }

 private:
  // Each folder before it is read.
  static void AddItems(const std::string& tree, const std::string& item,
                       std::map<std::string, FileStatus>& items) {
    FileStatus& status = items[item];
    EXPECT_EQ(Files::Status(tree + item, status), kNoError) << item;
    if (status.kind != ItemKind::Folder) return;
    for (const auto& entry : std::filesystem::directory_iterator(tree + item))
      AddItems(tree, item + "/" + entry.path().filename().string(), items);
  }
  void AddAttributes(const std::string& path, const auto& add) const {
    std::vector<std::string> names;
    Files::ListAttributes(path, names);
    for (const std::string& name : names) add(name, Attribute(path, name));
    for (const char* const name : {Files::kAccessListName, Files::kDefaultAccessListName}) {
      PosixAccessList list;
      // A list that is not there gives an error and no trait, so one that a copy drops shows up in
      // Lost as a missing name.
      if (Files::ReadRawAttribute(path, name, list) == kNoError)
        add(name, std::string(list.begin(), list.end()));
    }
  }
};

TEST_F(FidelityTest, ACopyAndAMoveKeepAllThatTheUserMayGive) {
  MakeTree("tree");
  const Traits before = TraitsOfNew("tree");
  Folder("copied");
  Folder("moved");
  ASSERT_EQ(Copy("tree", "copied"), kStatusOK);
  EXPECT_THAT(Lost(before, TraitsOf("copied/tree")),
              testing::UnorderedElementsAre("/file mode", "/other mode", "/folder mode"));
  EXPECT_EQ(Octal(ModeOf("copied/tree/file")), "755");  // without the set-ID bits
  // `before` was taken ahead of the copy, so this also shows that copying has left the source as
  // it was.
  ASSERT_EQ(Move("tree", "moved"), kStatusOK);
  EXPECT_THAT(Lost(before, TraitsOf("moved/tree")), IsEmpty());
}

// -- Other volumes and owners

class FidelityAsRoot : public FidelityTest {
 protected:
  // fSource is a member and was set up with the fixture, so the outcome is known here. A skip in
  // SetUp keeps the body of the test from running.
  void SetUp() override {
    if (!fSource.IsMounted()) GTEST_SKIP() << "needs root";
  }
  MountedVolume fSource{"mkfs.ext4 -b 4096", "noatime", 32 << 20};
};

// Up to 24 rounds: three volumes, within one or between two, copied or moved, exact or not. The
// expectations start as the traits of the source and are then cut down to what the round may keep.
TEST_F(FidelityAsRoot, NothingIsLostThatTheVolumeCanHold) {
  const MountedVolume ext4("mkfs.ext4", "noatime", 32 << 20);
  const MountedVolume btrfs("mkfs.btrfs -q", "noatime", 256 << 20);
  const MountedVolume plain(MountedVolume::WithoutAttributes{});
  int round = 0;
  for (const MountedVolume* const volume : {&ext4, &btrfs, &plain}) {
    if (!volume->IsMounted()) continue;
    for (const bool isWithin : {true, false}) {
      for (const _FSOperationKind kind : {kFSCopy, kFSMove}) {
        for (const bool isExact : {true, false}) {
          const std::string number = std::to_string(++round);
          SCOPED_TRACE(std::string(volume == &ext4    ? "ext4"
                                   : volume == &btrfs ? "btrfs"
                                                      : "without attributes") +
                       (isWithin ? ", within" : ", between") +
                       (kind == kFSCopy ? ", copied" : ", moved") + (isExact ? ", exactly" : ""));
          const std::string tree = (isWithin ? *volume : fSource).Path(number + "/tree");
          const std::string to = volume->Path("to" + number);
          MakeTree(tree);
          // No room there, and then an error.
          if (volume == &plain) Files::RemoveAttribute(tree + "/large", Files::kResourceForkName);
          Folder(to);
          // An exact copy has its own access lists, and not those of the folder that it is in.
          if (isExact) Give(to, Files::kDefaultAccessListName, ListWithGroupRights(7));
          Traits expected = TraitsOfNew(tree);
          if (volume == &plain) {
            // What `cp -a` keeps there, and the marks, which the process remembers.
            MountedVolume::Run("cp -a " + tree + " " + to + "/cp");  // fails, as it keeps no lists
            // What cp could not keep either is struck from the expectations. The two marks stay
            // expected even where cp loses them.
            for (const std::string& lost : Lost(expected, TraitsOf(to + "/cp"))) {
              if (!lost.ends_with("hidden") && !lost.ends_with("locked")) expected.erase(lost);
            }
            // Without the list, its mask would give the group more than it had.
            if (!isWithin) expected["/listed mode"] = "740";
          }
          // A move within a volume keeps the owners without being asked, as an exact operation
          // does. Otherwise the new items belong to root, so 1000:1001 becomes 0:0, and the set-ID
          // bits go.
          const bool keepsOwners = isExact || (isWithin && kind == kFSMove);
          for (auto& [name, value] : expected) {
            if (keepsOwners) break;
            if (name.ends_with(" owner")) value = "0:0";
            if (name == "/file mode" || name == "/other mode") value = "755";
            if (name == "/folder mode") value = "770";
          }
          EXPECT_EQ(Run(kind, tree, to, isExact ? kFSExactPermissions : kFSNoOptions), kStatusOK);
          const Traits after = TraitsOf(to + "/tree");
          EXPECT_THAT(Lost(expected, after), IsEmpty());
          // The other direction finds what the copy has gained, such as a list inherited from
          // `to`. On the plain volume `expected` lacks traits by now, so it is no measure there.
          if (isExact && volume != &plain) {
            EXPECT_THAT(Lost(after, expected), IsEmpty());
          }
          EXPECT_EQ(std::filesystem::exists(tree), kind == kFSCopy);
        }
      }
    }
  }
}

// The ext4 target has blocks of 4096 bytes and about one of them for an item's attributes, while
// btrfs takes more. A plain copy goes on without what does not fit, but a move must leave such an
// item at its source, or the attributes would be gone.
TEST_F(FidelityAsRoot, AMoveLeavesAnItemWhoseAttributesFindNoRoom) {
  const MountedVolume btrfs("mkfs.btrfs -q", "noatime", 256 << 20);
  if (!btrfs.IsMounted()) GTEST_SKIP() << "no btrfs here";
  PosixAccessList longList = ListWithGroupRights(4);
  // Adds 21 users, 22 down to 2, each at the same place, so that they end up ascending. At 8 bytes
  // each these are 168 more, too many beside the 3900 bytes of the note.
  for (uint32_t user = 22; user > 1; --user) {
    const posix_acl_xattr_entry entry = {ACL_USER, 4, user};
    const auto* const bytes = reinterpret_cast<const uint8_t*>(&entry);
    const auto behindFirstUser = sizeof(posix_acl_xattr_header) + 2 * sizeof entry;
    longList.insert(longList.begin() + behindFirstUser, bytes, bytes + sizeof entry);
  }
  const std::string from = btrfs.Path("from");
  File(from + "/attribute", "text");
  Give(from + "/attribute", "user.note", std::vector<uint8_t>(8000, 'n'));
  File(from + "/list", "text");
  Give(from + "/list", "user.note", std::vector<uint8_t>(3900, 'n'));
  Give(from + "/list", Files::kAccessListName, longList);
  Folder(from + "/folder");
  Give(from + "/folder", "user.note", std::vector<uint8_t>(3900, 'n'));
  Give(from + "/folder", Files::kDefaultAccessListName, longList);
  File(from + "/small", "text");
  answer = [](const std::string&, VKStatus) { return kStatusOK; };

  Folder(fSource.Path("copied"));
  EXPECT_EQ(Copy(from, fSource.Path("copied")), kStatusOK);
  EXPECT_THAT(errors, IsEmpty());
  EXPECT_EQ(Names(fSource.Path("copied/from")), "attribute folder list small");
  // Only "small" could be copied whole. The others stay in `from`, and no partial copy of them may
  // be left at the target.
  EXPECT_EQ(Move(from, fSource.Path(), kFSExactPermissions), kStatusOK);
  EXPECT_EQ(Names(from), "attribute folder list");
  EXPECT_EQ(Names(fSource.Path("from")), "small");
}

TEST_F(FidelityAsRoot, NewItemsInAMergedFolderBelongToTheirOwnersOrTheUser) {
  for (const FileOperationMask options : {kFSNoOptions, kFSExactPermissions}) {
    const std::string number = options == kFSNoOptions ? "1" : "2";
    const std::string from = fSource.Path(number + "/from"), to = fSource.Path("to" + number);
    const auto makeOwned = [&](const std::string& name) {
      EXPECT_EQ(chown(At(name).c_str(), 1000, 1000), 0);
    };
    File(from + "/program", "text");
    makeOwned(from + "/program");
    SetMode(from + "/program", 06755);
    // Whatever the order is, some come before the file.
    for (int folder = 0; folder < 20; ++folder) {
      // These folders are on both sides and so are merged. They belong to user 1000, and a file
      // made after them must still be root's in a plain copy.
      const std::string name = "/from/" + std::to_string(folder);
      makeOwned(Folder(fSource.Path(number + name))->Path().Str());
      makeOwned(Folder(to + name)->Path().Str());
      GiveDate(to + name, 1);
    }
    EXPECT_EQ(Copy(from, to, static_cast<FileOperationMask>(kFSMerge | options)), kStatusOK);
    const FileStatus program = StatusOf(to + "/from/program");
    EXPECT_EQ(program.owner, options == kFSNoOptions ? 0u : 1000u);
    EXPECT_EQ(Octal(program.permissions), options == kFSNoOptions ? "755" : "6755");
  }
}

}  // namespace
