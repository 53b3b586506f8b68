/*
 * Runs whole copies and moves on real files through the CopyTest fixture and checks what they
 * leave at the destination: modes, dates, checksums, hard links, locks and owners, and what the
 * client's callbacks are told. Usually a tree is built as "from" and copied into the folder "to",
 * so that the results lie below "to/from". CopyAndLook and CopyWithMissingLink start the operation
 * with callbacks of their own and record into the fixture; the other tests set hooks such as
 * cancel or resolve before they call Copy or Move. Tests that need a mount or root skip themselves
 * where these are not to be had.
 */
#include "copyengine/CopyWriter.h"

#include <unistd.h>

#include <chrono>
#include <cstring>

#include "copyengine/Checksum.h"
#include "copyengine/CopiedMetadata.h"
#include "copyengine/CopyRecord.h"
#include "copyengine/CopyTest.h"
#include "fsaccess/items/XattrNames.h"
#include "platform/files/FileData.h"
#include "platform/files/FileDates.h"
#include "platform/files/FolderChanges.h"
#include "tests/MountedVolume.h"

namespace {

using testing::ElementsAre;
using testing::IsEmpty;
using testing::Pair;

// It has a fraction of a second, so that a copy which kept whole seconds only would fail the
// comparison.
constexpr FileTime kLongAgo = {1'000'000'000, 123'456'789};

class CopyWriterTest : public CopyTest {
 protected:
  // What the client's post-processing finds of each item.
  struct Seen {
    mode_t mode;
    FileTime modified;
    // From IsLockFile, which is how a file shows itself while a copy is still writing it.
    bool isUnfinished;
    // Empty for anything but a file, as only files are read.
    std::string text;
  };
  // Last names, in the order of the callbacks.
  std::vector<std::string> order;
  // By last name only, so a test must not use one name twice in its tree.
  std::map<std::string, Seen> seen;

  // Looks at each item on the disk from inside its postprocess callback. An item that was
  // announced before it got its dates, mode or contents would be recorded in that state, which a
  // look after the copy could not reveal.
  int32_t CopyAndLook(const std::string& source, const std::string& destination) {
    _NodeOperationCopyCallbacksV5 callbacks = {};
    // The callbacks are plain function pointers and capture nothing. The fixture travels as the
    // client pointer given to the operation, and comes back as self.
    callbacks.postprocess = [](const void* self, QkURLRef, QkURLRef to,
                               NodeNodeOperationPostProcResultFlags, void*) {
      auto& test = *static_cast<CopyWriterTest*>(const_cast<void*>(self));
      const std::string path(to->path()->utf8());
      const std::string name = path.substr(path.rfind('/') + 1);
      const FileStatus status = test.StatusOf(path);
      test.order.push_back(name);
      test.seen[name] = {status.permissions, status.modified, test.Item(path)->IsLockFile(),
                         status.kind == ItemKind::File ? test.TextOf(path) : ""};
    };
    TFSCopyOperation operation(this, kFSCopy, Item(source), Item(destination), nullptr,
                               kFSNoOptions, callbacks, 0, nullptr);
    return operation.Run();
  }

  // The client supplies a file that is not there. `order` gets what its errors are about.
  int32_t CopyWithMissingLink(const std::string& source, const std::string& destination) {
    _NodeOperationCopyCallbacksV5 callbacks = {};
    callbacks.resolve = [](const void* self, QkURLRef, QkURLRef, QkURLRef* url, void*) {
      *url = static_cast<const CopyWriterTest*>(self)->Item("missing")->CreateQkURLRef().detach();
      return kPreProcLink;
    };
    // Handing the error back unchanged lets it stand, so that Run ends with it.
    callbacks.error = [](const void* self, QkURLRef, QkURLRef, QkURLRef related, QkStringRef,
                         VKStatus error, bool, void*) {
      auto& test = *static_cast<CopyWriterTest*>(const_cast<void*>(self));
      test.order.emplace_back(related ? related->lastPathComponent()->utf8() : "nothing");
      return error;
    };
    TFSCopyOperation operation(this, kFSCopy, Item(source), Item(destination), nullptr,
                               kFSNoOptions, callbacks, 0, nullptr);
    return operation.Run();
  }

  // The rule of _NodeVerifyCopyChecksum, and another program's opinion.
  void ExpectChecksum(const std::string& name) {
    // The attribute holds the four bytes of the number as they lie in memory, which is why they
    // are copied into value and not parsed.
    const std::string stored = Attribute(name, ChecksumXattrName());
    ASSERT_EQ(stored.size(), 4u) << name;
    uint32_t value = 0, computed = 0;
    std::memcpy(&value, stored.data(), 4);
    OpenFile file;
    ASSERT_EQ(Files::Open(At(name), {}, file), kNoError);
    ASSERT_TRUE(ChecksumComputeForFileDescriptor(file.descriptor(), computed));
    EXPECT_EQ(value, computed) << name;
    const std::string fork = Attribute(name, Files::kResourceForkName);
    // The fork goes into a file of its own so that cat can append it. A file without one gets an
    // empty file here, which adds nothing to the sum.
    File("fork", fork == "none" ? "" : fork);
    // One stream of the data and then the fork, so the stored value must cover both in this order:
    // for "forked" 70,000 + 4 bytes. cksum prints the sum before the length, and the %u below
    // takes just the first number.
    FILE* const pipe = popen(("cat '" + At(name) + "' '" + At("fork") + "' | cksum").c_str(), "r");
    uint32_t others = 0;
    EXPECT_EQ(fscanf(pipe, "%u", &others), 1);
    pclose(pipe);
    EXPECT_EQ(value, others) << name;
  }
  void MakeFilesOfAllKinds(const std::string& folder) {
    File(folder + "/empty");
    File(folder + "/small", "text");
    File(folder + "/large", std::string(5'000'001, 'x'));
    File(folder + "/forked", std::string(70'000, 'y'));
    SetAttribute(folder + "/forked", Files::kResourceForkName, "fork");
    File(folder + "/hole", "");
    // Growing an empty file writes no data, so all of its 3,000,000 bytes are a hole.
    std::filesystem::resize_file(At(folder + "/hole"), 3'000'000);
    File(folder + "/sparse", "start");
    std::filesystem::resize_file(At(folder + "/sparse"), 1'000'000);
    // Appending starts at the new end. The file has "start" in bytes 0 to 4, a hole up to
    // 1,000,000, "middle" in the six bytes from there, and another hole up to 2,000,003.
    std::ofstream(At(folder + "/sparse"), std::ios::app) << "middle";
    std::filesystem::resize_file(At(folder + "/sparse"), 2'000'003);
  }
  // Must name the same files as MakeFilesOfAllKinds, or some would go unchecked.
  static constexpr const char* kKinds[] = {"empty", "small", "large", "forked", "hole", "sparse"};
};
using CopyWriterAsRoot = CopyWriterTest;

TEST_F(CopyWriterTest, TheClientHearsOfItemsThatAreWhole) {
  File("from/folder/file", "text");
  File("from/folder/App.app/inner", "in a package");
  SetMode("from/folder/file", 0440);
  // Only now, since an ordinary user could not add anything to the folder with this mode.
  SetMode("from/folder", 0555);
  Files::SetTimes(At("from/folder/file"), kLongAgo, kLongAgo);
  // After everything was put into the folder, because each new entry changes its date.
  Files::SetTimes(At("from/folder"), kLongAgo, kLongAgo);
  Folder("to");
  ASSERT_EQ(CopyAndLook("from", "to"), kStatusOK);
  // The root is announced last, when all that it holds is finished.
  EXPECT_EQ(order.back(), "from");
  for (const char* const name : {"file", "folder"}) {
    EXPECT_EQ(seen[name].mode,
              ModeOf(name == std::string("file") ? "from/folder/file" : "from/folder"));
    EXPECT_EQ(seen[name].modified, kLongAgo) << name;
  }
  for (const auto& [name, item] : seen) EXPECT_FALSE(item.isUnfinished) << name;
  EXPECT_EQ(seen["file"].text, "text");
  // Gives back the permission to write, without which an ordinary user could not delete what is in
  // these folders.
  for (const char* const name : {"from/folder", "to/from/folder"}) SetMode(name, 0755);
}

TEST_F(CopyWriterTest, ChecksumsFitTheCopies) {
  MakeFilesOfAllKinds("from");
  Folder("to");
  ASSERT_EQ(Copy("from", "to", kFSChecksums), kStatusOK);
  for (const char* const name : kKinds) ExpectChecksum(std::string("to/from/") + name);
}

// Reading it would take long, and nobody could cancel that.
TEST_F(CopyWriterTest, TheChecksumOfAHoleTakesNoTime) {
  File("from/hole");
  std::filesystem::resize_file(At("from/hole"), 10'000'000'000);
  Folder("to");
  const auto end = std::chrono::steady_clock::now() + std::chrono::seconds(5);
  // A copy that still runs after five seconds is told to stop, and then the status is no longer
  // kStatusOK.
  cancel = [&] { return std::chrono::steady_clock::now() > end; };
  ASSERT_EQ(Copy("from", "to", kFSChecksums), kStatusOK);
  // Only that there is one. ExpectChecksum would send all ten billion bytes through cat.
  EXPECT_EQ(Attribute("to/from/hole", ChecksumXattrName()).size(), 4u);
}

TEST_F(CopyWriterAsRoot, ChecksumsFitTheCopiesOnVolumesThatShareData) {
  const MountedVolume volume("mkfs.btrfs -q", "noatime", 256 * 1024 * 1024);
  const MountedVolume memory("size=64m");
  if (!volume.IsMounted() || !memory.IsMounted())
    GTEST_SKIP() << "this user may not mount anything";
  MakeFilesOfAllKinds(volume.Path("from"));
  Folder(volume.Path("to"));
  // The same Btrfs volume, where files can share their data, then a volume in memory and the
  // test's own folder, where the data has to be written anew. The checksum must not depend on
  // which way was taken.
  for (const std::string& to : {volume.Path("to"), memory.Path(), Folder("to")->Path().Str()}) {
    ASSERT_EQ(Copy(volume.Path("from"), to, kFSChecksums), kStatusOK);
    for (const char* const name : kKinds) ExpectChecksum(to + "/from/" + name);
  }
}

// A link to the first copy cannot be made when that was not copied.
TEST_F(CopyWriterTest, TheClientHearsHowAnItemWasReallyMade) {
  File("from/a", "text");
  std::filesystem::create_hard_link(At("from/a"), At("from/b"));
  Folder("to");
  ASSERT_EQ(Copy("from", "to"), kStatusOK);
  // Whichever the copy meets first is made as a file, with no flags, and the other is linked to
  // it. The order is that of the folder, so both are looked at together.
  EXPECT_EQ(flags["a"] | flags["b"], kPostProcHardLink);
  const std::string second = flags["a"] ? "a" : "b";
  std::filesystem::remove(At("to/from/" + second));
  ASSERT_EQ(Copy("from", "to", kFSMerge), kStatusOK);
  EXPECT_EQ(TextOf("to/from/" + second), "text");
  // The merge may link to the copy that is there or make a file of its own. Either is accepted, as
  // long as the flags tell the client which it was.
  const bool isLink = StatusOf("to/from/a").inode == StatusOf("to/from/b").inode;
  EXPECT_EQ(flags[second], isLink ? kPostProcHardLink : 0u);
}

TEST_F(CopyWriterTest, AMergeLinksToWhatWasThere) {
  File("from/a", "text");
  for (const char* const name : {"from/b", "from/c"})
    std::filesystem::create_hard_link(At("from/a"), At(name));
  Folder("to");
  ASSERT_EQ(Copy("from", "to"), kStatusOK);
  // A copy of the map, since the merges in the loop report into flags again.
  const auto made = flags;
  for (const auto& [name, itsFlags] : made) {
    if (itsFlags != kPostProcHardLink) continue;
    std::filesystem::remove(At("to/from/" + name));
    ASSERT_EQ(Copy("from", "to", kFSMerge), kStatusOK);
    // Removing one name leaves two, so three means that the merge linked to the old file. A file
    // made anew would have a count of 1.
    EXPECT_EQ(StatusOf("to/from/" + name).links, 3u) << name;
  }
}

TEST_F(CopyWriterTest, WhatTheClientSuppliesKeepsItsDates) {
  Folder("from");
  Folder("to");
  std::filesystem::create_symlink("nowhere", At("from/link"));
  // The dates of the link itself, far from those of the supplied file, so that a mix-up would
  // show.
  Files::SetTimes(At("from/link"), kLongAgo, kLongAgo);
  File("given", "text");
  const FileTime before = StatusOf("given").modified;
  resolve = [&](const std::string&, QkURLRef* url, QkURLRef*) {
    *url = Item("given")->CreateQkURLRef().detach();
    return kPreProcLink;
  };
  ASSERT_EQ(Copy("from", "to"), kStatusOK);
  EXPECT_EQ(StatusOf("to/from/link").inode, StatusOf("given").inode);
  // The new name and "given" are one inode. Putting the dates of the replaced link on the copy
  // would change the client's own file.
  EXPECT_EQ(StatusOf("given").modified, before);
}

TEST_F(CopyWriterTest, AnUnchangedFolderOfAMergeIsNoNews) {
  File("from/folder/file", "text");
  Folder("to");
  ASSERT_EQ(Copy("from", "to"), kStatusOK);
  std::filesystem::remove(At("to/from/folder/file"));
  // Removing the file has changed the folder's date. With the date of the source again, the folder
  // has nothing left to be updated.
  Files::SetTimes(At("to/from/folder"), StatusOf("from/folder").modified,
                  StatusOf("from/folder").modified);
  ASSERT_EQ(Copy("from", "to", kFSMerge), kStatusOK);
  EXPECT_TRUE(flags.contains("file"));
  // Asks for the entry and not for its value, because an item that was plainly copied is reported
  // with flags of 0.
  EXPECT_FALSE(flags.contains("folder"));
}

TEST_F(CopyWriterTest, LockedFilesStayLockedAndLinked) {
  File("from/a", "text");
  std::filesystem::create_hard_link(At("from/a"), At("from/b"));
  // Both names lead to one file, so this locks "b" as well. The copy has to make its second link
  // and still end up locked.
  Lock("from/a");
  Folder("to");
  ASSERT_EQ(Copy("from", "to"), kStatusOK);
  EXPECT_TRUE(IsLocked("to/from/a"));
  EXPECT_EQ(StatusOf("to/from/a").inode, StatusOf("to/from/b").inode);
}

TEST_F(CopyWriterTest, ACancelledCopyTakesNothingAlongThatOthersHaveSaved) {
  File("from/folder/a", "text");
  File("from/folder/b", "text");
  Folder("to");
  // Somebody saves a new file, and writes to one that was copied.
  cancel = [this] {
    // Waits until "a" is there and no longer marked as being written. Only then do the others step
    // in, and the copy is cancelled in the same call.
    if (!Has("to/from/folder/a") || Item("to/from/folder/a")->IsLockFile()) return false;
    File("to/from/folder/mine", "mine");
    File("to/from/folder/a", "changed");
    return true;
  };
  EXPECT_EQ(Copy("from", "to"), kStatusCancelled);
  EXPECT_EQ(TextOf("to/from/folder/mine"), "mine");
  EXPECT_EQ(TextOf("to/from/folder/a"), "changed");
  // This one is the copy's own and untouched, so it goes if it had been made at all.
  EXPECT_FALSE(Has("to/from/folder/b"));
}

TEST_F(CopyWriterTest, FoldersInASharedOnePassItsGroupOn) {
  File("from/folder/a", "text");
  Folder("to");
  // The bit 02000 on a folder gives its group to what is created in it, and new folders inherit
  // the bit. Setting the plain mode of the source on them afterwards would lose it.
  SetMode("to", 02770);
  EXPECT_EQ(Copy("from", "to"), kStatusOK);
  EXPECT_EQ(ModeOf("to/from") & 02000, 02000u);
  EXPECT_EQ(ModeOf("to/from/folder") & 02000, 02000u);
}

TEST_F(CopyWriterTest, AnErrorNamesWhatTheClientHasSupplied) {
  File("from/file", "text");
  Folder("to");
  EXPECT_EQ(CopyWithMissingLink("from", "to"), kStatusNotFound);
  // One error only, and about the supplied item. "from/file" itself exists, so naming that would
  // mislead.
  EXPECT_THAT(order, ElementsAre("missing"));
}

// Its contents are elsewhere, and go with the folder.
TEST_F(CopyWriterAsRoot, AMoveTakesNoFolderThatIsNotHere) {
  const MountedVolume volume;
  if (!volume.IsMounted()) GTEST_SKIP() << "this user may not mount anything";
  File("from/file", "text");
  Folder("from/folder");
  SetAttribute("from/folder", "com.corvell.dataless", "1");
  for (const auto options : {kFSNoOptions, kFSCopyDataless}) {
    EXPECT_NE(Move("from", volume.Path(), options), kStatusOK);
    // A move that fails over the folder has deleted nothing, not even the file beside it.
    EXPECT_TRUE(Has("from/folder") && Has("from/file"));
  }
  EXPECT_EQ(Move("from", volume.Path(), kFSAskAboutDataless), kStatusOK);
  // The file has moved. The folder was left out, and so "from" has to stay to hold it.
  EXPECT_EQ(Names("from"), "folder");
}

TEST_F(CopyWriterTest, OnlyExactPermissionsKeepSetIDBits) {
  File("program", "text");
  SetMode("program", 06755);
  Folder("to");
  ASSERT_EQ(Copy("program", "to"), kStatusOK);
  // Of 06755 only 0755 arrives, without the two bits that set user and group.
  EXPECT_EQ(ModeOf("to/program"), 0755u);
  ASSERT_EQ(Copy("program", "to", kFSReplace | kFSExactPermissions), kStatusOK);
  EXPECT_EQ(ModeOf("to/program"), 06755u);
}

// A program that ran as its owner must not run as root.
TEST_F(CopyWriterAsRoot, SetIDBitsNeverReachAnotherOwner) {
  if (geteuid() != 0) GTEST_SKIP() << "only root has files of others";
  constexpr uid_t kSomebody = 12345;
  const auto giveAway = [&](const std::string& name) {
    EXPECT_EQ(chown(At(name).c_str(), kSomebody, kSomebody), 0);
  };
  // Whatever the volume's order, one of the folders comes first.
  for (int i = 0; i < 40; ++i) {
    const std::string folder = "from/folder" + std::to_string(i);
    File(folder + "/file", "text");
    if (i == 20) File("from/program", "text");
    Folder("to/" + folder);
    // The merge meets this owner at the folders too. What it finds out about one of them must not
    // count for the program that is copied among them.
    giveAway("to/" + folder);
  }
  giveAway("from/program");
  // After the change of owner, because chown clears these bits on a program.
  SetMode("from/program", 04755);
  for (const bool keepsOwners : {false, true}) {
    // Other dates than the source has, so that each round has something to update at the folders.
    for (int i = 0; i < 40; ++i)
      Files::SetTimes(At("to/from/folder" + std::to_string(i)), kLongAgo, kLongAgo);
    std::filesystem::remove(At("to/from/program"));
    ASSERT_EQ(Copy("from", "to", keepsOwners ? kFSMerge | kFSExactPermissions : kFSMerge),
              kStatusOK);
    // In the first round root owns the copy and 04755 shrinks to 0755. In the second the owner
    // comes along, and so does the bit.
    EXPECT_EQ(StatusOf("to/from/program").owner, keepsOwners ? kSomebody : 0);
    EXPECT_EQ(ModeOf("to/from/program"), keepsOwners ? 04755u : 0755u);
  }
}

TEST_F(CopyWriterAsRoot, WhatTakesTheNameOfALinkKeepsItsOwner) {
  if (geteuid() != 0) GTEST_SKIP() << "only root can give files away";
  File("file");
  std::filesystem::create_symlink("file", At("link"));
  SourceItem source;
  source.status.owner = source.status.group = 12345;
  // Given a plain file under the name, GiveMetadataOfLink has to leave it alone. Only the link
  // gets the owner 12345.
  for (const char* name : {"file", "link"})
    GiveMetadataOfLink(source, At(name), {.keepsOwners = true});
  EXPECT_EQ(StatusOf("file").owner, 0u);
  EXPECT_EQ(StatusOf("link").owner, 12345u);
}

}  // namespace
