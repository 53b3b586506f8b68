/*
 * Copies small trees on a volume whose files can share data, and checks how each item was made: by
 * its contents, its inode, the bytes it shares with another file, and the flags that the client
 * got. In the first group a client's answer for one item is set with Answer, and then a whole copy
 * or move runs. The second group leaves out the reader: Write fills the queue by hand with chosen
 * clone identifiers and resolutions, and runs the writer on it.
 */
#include <unistd.h>

#include "copyengine/BasicOperationReporter.h"
#include "copyengine/CopyWriter.h"
#include "copyengine/Resolution.h"
#include "copyengine/SharingTest.h"
#include "fsaccess/items/XattrNames.h"

namespace {

using testing::IsEmpty;

// How an item is made, on a volume whose files can share their data.
class ResolutionsAsRoot : public SharingTest {
 protected:
  std::string On(const std::string& name) const { return fVolume.Path(name); }
  // What the client answers about one item. All others are copied.
  void Answer(const std::string& name, _PreProcOperationKind kind, const std::string& given,
              const std::string& version = "") {
    // The lambda is called later, during the copy, so it holds the arguments by value. Each
    // reference is detached because it is handed over to the caller.
    resolve = [=, this](const std::string& path, QkURLRef* url, QkURLRef* old) {
      // The slash makes the whole last component count: "file" does not match "/from/otherfile".
      if (!path.ends_with("/" + name)) return kPreProcCopy;
      if (!given.empty()) *url = Item(given)->CreateQkURLRef().detach();
      if (!version.empty()) *old = Item(version)->CreateQkURLRef().detach();
      return kind;
    };
  }
};

TEST_F(ResolutionsAsRoot, TheClientSuppliesFiles) {
  const std::string data = Noise(100'000);
  // As long as the given file but with other contents, so that the comparison below shows whose
  // data arrived.
  File(On("from/file"), std::string(100'000, 'x'));
  File(On("given"), data);
  Folder(On("to"));
  // The move comes last because it uses up the given file, which the two cases before it need.
  const struct {
    _PreProcOperationKind kind;
    uint32_t flags;
  } cases[] = {{kPreProcLink, kPostProcClientLink},
               {kPreProcClone, kPostProcClientClone},
               {kPreProcMove, kPostProcClientMove}};
  for (const auto& [kind, itsFlags] : cases) {
    std::filesystem::remove_all(On("to/from"));
    const uint64_t given = StatusOf(On("given")).inode;
    Answer("file", kind, On("given"));
    EXPECT_EQ(Copy(On("from"), On("to")), kStatusOK) << kind;
    EXPECT_EQ(TextOf(On("to/from/file")), data) << kind;
    EXPECT_EQ(flags["file"], itsFlags) << kind;
    // A link and a move bring the given inode itself to the destination, while a clone is a new
    // file with the same data.
    EXPECT_EQ(StatusOf(On("to/from/file")).inode == given, kind != kPreProcClone);
    if (kind == kPreProcClone) {
      EXPECT_GT(Shared(On("given"), On("to/from/file")), 90'000u);
      // Only the data of a clone is the client's. Its time of modification comes from the source.
      EXPECT_EQ(StatusOf(On("to/from/file")).modified, StatusOf(On("from/file")).modified);
    }
  }
  EXPECT_FALSE(std::filesystem::exists(On("given")));
}

// The source is 100,000 bytes long and nearly all hole, the given file 300,000 bytes of noise.
// Cutting the clone to the source's length, or giving it the source's holes, would spoil the
// comparison.
TEST_F(ResolutionsAsRoot, AClientsCloneKeepsItsOwnLength) {
  const std::string data = Noise(300'000);
  File(On("from/sparse"), "x");
  std::filesystem::resize_file(On("from/sparse"), 100'000);
  File(On("given"), data);
  Folder(On("to"));
  Answer("sparse", kPreProcClone, On("given"));
  EXPECT_EQ(Copy(On("from"), On("to"), kFSChecksums), kStatusOK);
  EXPECT_TRUE(TextOf(On("to/from/sparse")) == data);
  // Checksums were asked for, but one of the source's data would not fit the data that the copy
  // has.
  EXPECT_EQ(Attribute(On("to/from/sparse"), ChecksumXattrName()), "none") << "of other data";
}

// The two folders hold files of different names, so the listing tells which of them was copied. It
// has to be the source's, with no flag set, whether the client offers a clone or changes.
TEST_F(ResolutionsAsRoot, AFolderIsNoClone) {
  File(On("from/folder/file"), "text");
  File(On("given/folder/other"), "text");
  Folder(On("to"));
  for (const auto kind : {kPreProcClone, kPreProcCloneChanges}) {
    std::filesystem::remove_all(On("to/from"));
    Answer("folder", kind, On("given/folder"), On("given/folder"));
    ASSERT_EQ(Copy(On("from"), On("to")), kStatusOK) << kind;
    EXPECT_EQ(Names(On("to/from")), "folder folder/file") << kind;
    EXPECT_EQ(flags["folder"], 0u) << kind;
  }
}

// An earlier copy becomes the new one: only what has changed since is written.
TEST_F(ResolutionsAsRoot, OnlyChangesAreCopied) {
  constexpr uint64_t kBlock = 4096;
  uint64_t shared = 0;
  // Each run makes up to five random edits to a file after it was cloned as "version", and then
  // lets the client offer "given", which has the contents from before the edits.
  for (int run = 0; run < 40; ++run) {
    const std::string folder = On(std::to_string(run));
    const std::string source = folder + "/from/file";
    File(source, Noise(300'000 + fRandom() % 50'000));
    // The clone shares its data with the source, so that later differences can be told from what
    // the two files no longer share.
    Clone(source, folder + "/version");
    Folder(folder + "/to");
    // The earlier copy has data of its own.
    File(folder + "/given", TextOf(source));
    {
      OpenFile file, version;
      ASSERT_EQ(Files::Open(source, {.access = Files::Access::ReadWrite}, file), kNoError);
      ASSERT_EQ(Files::Open(folder + "/version", {}, version), kNoError);
      for (size_t edits = fRandom() % 6; edits > 0; --edits) {
        // At most 69 * 4096 = 282,624, which is below the smallest file size of 300,000, so an
        // edit starts within the file as it was at first. The length is 1 to 20 blocks.
        const uint64_t offset = fRandom() % 70 * kBlock;
        const uint64_t length = (fRandom() % 20 + 1) * kBlock;
        auto in = static_cast<off_t>(fRandom() % 60 * kBlock);
        auto out = static_cast<off_t>(offset);
        switch (fRandom() % 6) {
          case 0:
            // The offset within the block makes this edit start off a block boundary, as the hole
            // and the cut below may too.
            Overwrite(file.descriptor(), offset + fRandom() % kBlock, length);
            break;
          case 1:
            Files::PunchHole(file.descriptor(), offset + fRandom() % kBlock, length);
            break;
          case 2:
            Files::SetSize(file.descriptor(), offset + fRandom() % kBlock);
            break;
          case 3:
            // Grows the file to at least 400,000 bytes, beyond its first size of at most 349,999,
            // which leaves a hole at its end.
            Files::SetSize(file.descriptor(), 400'000 + offset);
            break;
          default:
            // Brings in blocks of the old version, mostly from another offset. They may be shared
            // with it and still be a change, so it matters where in the version the data lies.
            // Whole blocks are used, as only those can be shared.
            copy_file_range(version.descriptor(), &in, file.descriptor(), &out, length, 0);
        }
      }
    }
    Answer("file", kPreProcCloneChanges, folder + "/given", folder + "/version");
    ASSERT_EQ(Copy(folder + "/from", folder + "/to"), kStatusOK) << run;
    EXPECT_TRUE(TextOf(folder + "/to/from/file") == TextOf(source)) << run;
    EXPECT_EQ(flags["file"], kPostProcOnlyChanges);
    shared += Shared(folder + "/given", folder + "/to/from/file");
  }
  // Checked over all runs, as a single one may share little: a cut at offset 0 leaves less than
  // one block. On average more than 100,000 bytes a run must still be shared with the given file.
  EXPECT_GT(shared, 40u * 100'000);
}

// The source and the version lie outside the volume of the given file, and were written
// separately. The source has 100,000 bytes of data and then a hole up to 200,000, where version
// and given have noise up to 300,000. A hole or an end that is taken for unchanged would leave
// that noise in the copy.
TEST_F(ResolutionsAsRoot, ChangesOnAnotherVolumeAreNotGuessed) {
  const std::string data = Noise(300'000);
  File("from/file", data.substr(0, 100'000));
  std::filesystem::resize_file(At("from/file"), 200'000);
  File("version", data);
  File(On("given"), data);
  Folder(On("to"));
  Answer("file", kPreProcCloneChanges, On("given"), "version");
  ASSERT_EQ(Copy("from", On("to")), kStatusOK);
  EXPECT_TRUE(TextOf(On("to/from/file")) == TextOf("from/file"));
}

TEST_F(ResolutionsAsRoot, FilesThatCannotShareTheirDataAreCopied) {
  Folder(On("fixed"));
  // On btrfs, chattr +C turns off copy-on-write, and such a file cannot share data with one that
  // has it on. It is set while the folder is empty, because files take it over from their folder
  // when they are made.
  ASSERT_TRUE(MountedVolume::Run("chattr +C " + On("fixed")));
  Folder(On("from"));
  ASSERT_TRUE(MountedVolume::Run("chattr +C " + On("from")));
  const std::string data = Noise(200'000);
  File(On("from/file"), data);
  File(On("fixed/given"), data);
  Folder(On("to"));
  EXPECT_EQ(Copy(On("from"), On("to")), kStatusOK);
  EXPECT_TRUE(TextOf(On("to/from/file")) == data);
  for (const auto kind : {kPreProcClone, kPreProcCloneChanges}) {
    std::filesystem::remove_all(On("to/from"));
    Answer("file", kind, On("fixed/given"), On("from/file"));
    EXPECT_EQ(Copy(On("from"), On("to")), kStatusOK) << kind;
    EXPECT_TRUE(TextOf(On("to/from/file")) == data) << kind;
    // A clone that the volume refuses is no error for the client: the data is copied instead.
    EXPECT_THAT(errors, IsEmpty()) << kind;
  }
}

// The subvolume lies in the same volume but is reached through a mount of its own. Data can be
// shared across the two mounts, though a rename or a hard link from one to the other is refused.
TEST_F(ResolutionsAsRoot, TwoMountsOfOneVolumeShareData) {
  const std::string data = Noise(200'000);
  File(On("from/file"), data);
  File(On("from/other"), data);
  std::filesystem::create_hard_link(On("from/file"), On("from/link"));
  ASSERT_TRUE(MountedVolume::Run("btrfs subvolume create " + On("volume")));
  const std::string second = Folder("second")->Path().Str();
  // For a subvolume, findmnt prints the device with the path in brackets behind it, as in
  // "device[/path]". sed cuts that off, since mount needs the device alone.
  ASSERT_TRUE(MountedVolume::Run("mount -o subvol=volume $(findmnt -n -o SOURCE " + fVolume.Path() +
                                 " | sed 's/\\[.*//') " + second));
  EXPECT_EQ(Copy(On("from"), second), kStatusOK);
  EXPECT_TRUE(TextOf(second + "/from/file") == data);
  EXPECT_GT(Shared(second + "/from/file", On("from/file")), 190'000u);
  // The two names of one file in the source are one file in the copy as well.
  EXPECT_EQ(StatusOf(second + "/from/file").inode, StatusOf(second + "/from/link").inode);
  std::filesystem::remove_all(second + "/from");
  EXPECT_EQ(Move(On("from"), second), kStatusOK);
  EXPECT_TRUE(TextOf(second + "/from/file") == data);
  EXPECT_FALSE(std::filesystem::exists(On("from")));
  // Detaches the mount even if something still has it in use, so that it does not outlive the
  // test.
  umount2(second.c_str(), MNT_DETACH);
}

// Each subvolume counts its inodes from the same number on.
TEST_F(ResolutionsAsRoot, LinksOfTwoSubvolumesAreNotMixedUp) {
  Folder(On("from"));
  for (const char* const name : {"a", "b"}) {
    const std::string folder = On(std::string("from/") + name);
    ASSERT_TRUE(MountedVolume::Run("btrfs subvolume create " + folder));
    File(folder + "/file", std::string("data of ") + name);
    std::filesystem::create_hard_link(folder + "/file", folder + "/link");
  }
  // Without equal inode numbers the test would prove nothing: a table of links that is kept by
  // number alone has to go wrong here.
  ASSERT_EQ(StatusOf(On("from/a/file")).inode, StatusOf(On("from/b/file")).inode);
  Folder("to");
  // The copy goes first, since the move takes the source away. Both have to find the data of "a"
  // and "b" under the right names.
  for (const bool isMove : {false, true}) {
    std::filesystem::remove_all(At("to/from"));
    EXPECT_EQ(isMove ? Move(On("from"), "to") : Copy(On("from"), "to"), kStatusOK);
    for (const char* const name : {"a", "b"})
      for (const char* const file : {"/file", "/link"})
        EXPECT_EQ(TextOf(std::string("to/from/") + name + file), std::string("data of ") + name)
            << isMove << name << file;
  }
}

// Items as the reader would hand them over, had the volume told it which files share their data.
class ClonesAsRoot : public ResolutionsAsRoot {
 protected:
  struct Made {
    std::string name;
    uint64_t clone;
    Resolution resolution;
  };
  // Plays the reader's part. Everything is queued before the writer starts on the same thread, so
  // the order of the items is fixed, and the result is there when Run returns.
  int32_t Write(CopyOperationKind kind, const std::vector<Made>& files) {
    flags.clear();
    _NodeOperationCopyCallbacksV5 callbacks = {};
    // The callback is a plain function pointer, so the lambda can capture nothing. The test comes
    // back through `self`, which is the `this` given to CopyClient.
    callbacks.postprocess = [](const void* self, QkURLRef, QkURLRef to,
                               NodeNodeOperationPostProcResultFlags itsFlags, void*) {
      static_cast<ClonesAsRoot*>(const_cast<void*>(self))
          ->flags[std::string(to->lastPathComponent()->utf8())] = itsFlags;
    };
    const CopyClient client{this, callbacks, nullptr, THeldClientContext(NodeClientContext()),
                            0,    TString()};
    TBasicOperationReporter reporter(client, 0);
    TCopyQueue queue(reporter, {.kind = kind});
    auto record = std::make_unique<CopyRecord>();
    record->source = Item(On("from"));
    record->destination = Item(On("to"));
    record->place.name = "from";
    // The destination folder is opened for the record here, before Prepare and before the writer
    // gets it.
    EXPECT_EQ(record->destination->ReachAsFolder(record->place.folder), 0);
    EXPECT_EQ(record->Prepare(), 0);
    queue.SetRecord(std::move(record));
    // The empty name stands for the root of the copy, "from" itself.
    Queue(queue, CopyItemType::Folder, {"", 0, Resolution::Regular});
    for (const Made& file : files) Queue(queue, CopyItemType::File, file);
    // The ends follow from the inside out: the folder, its record, the whole copy.
    queue.Enqueue(CopyItemType::EndOfFolder);
    queue.Enqueue(CopyItemType::EndOfRecord);
    queue.Enqueue(CopyItemType::EndOfCopy);
    TCopyWriter::Run(queue);
    return queue.Result();
  }

 private:
  void Queue(TCopyQueue& queue, CopyItemType type, const Made& made) {
    const std::string path = On("from") + (made.name.empty() ? "" : "/" + made.name);
    const auto source = std::make_shared<SourceItem>();
    source->info = Item(path);
    source->name = made.name.empty() ? "from" : made.name;
    // Relative to the root: empty for "from" itself, and "/a" for the file "a" in it.
    source->path = made.name.empty() ? "" : "/" + made.name;
    const ItemKind kind = type == CopyItemType::Folder ? ItemKind::Folder : ItemKind::File;
    ASSERT_EQ(
        ReadSourceItem({path}, kind, ItemData::Open, CopyOperationKind::Plain, false, *source),
        kNoError);
    // Replaces what the volume would say, so that a test decides which files count as clones of
    // each other.
    source->cloneIdentifier = made.clone;
    // One extent that spans the whole file.
    source->extents = {{0, 0, source->status.size}};
    auto item = std::make_unique<TCopyItem>(type);
    item->source = source;
    item->resolution = made.resolution;
    if (kind == ItemKind::File) item->road = DataRoad::FromSource;
    queue.Enqueue(std::move(item));
  }
};

// "a" and "b" have the clone identifier 7, "c" has 8. "b" therefore finds the copy of "a" to share
// data with, while "c" finds none and is copied like any other file, with no flag.
TEST_F(ClonesAsRoot, LaterClonesShareTheDataOfTheFirstCopy) {
  const std::string data = Noise(100'000);
  for (const char* const name : {"a", "b", "c"}) File(On("from/") + name, data);
  Folder(On("to"));
  ASSERT_EQ(Write(CopyOperationKind::Plain, {{"a", 7, Resolution::Regular},
                                             {"b", 7, Resolution::CloneOfEarlier},
                                             {"c", 8, Resolution::CloneOfEarlier}}),
            kStatusOK);
  for (const char* const name : {"a", "b", "c"}) EXPECT_TRUE(TextOf(On("to/from/") + name) == data);
  // The sources were written one by one and share nothing, so copies that do can only come from
  // cloning the first copy.
  EXPECT_GT(Shared(On("to/from/a"), On("to/from/b")), 90'000u);
  EXPECT_EQ(flags["b"], kPostProcClone);
  EXPECT_EQ(flags["c"], 0u) << "its first copy is missing, so it has data of its own";
}

// The same three files in a backup, where "b" becomes a hard link to the copy of "a" and so has
// its inode. For "c" no copy with identifier 8 exists, so it gets its own data and no flag.
TEST_F(ClonesAsRoot, ABackupLinksClonesToTheFirstCopy) {
  const std::string data = Noise(100'000);
  for (const char* const name : {"a", "b", "c"}) File(On("from/") + name, data);
  Folder(On("to"));
  ASSERT_EQ(Write(CopyOperationKind::Backup, {{"a", 7, Resolution::Regular},
                                              {"b", 7, Resolution::BackupCloneLink},
                                              {"c", 8, Resolution::BackupCloneLink}}),
            kStatusOK);
  EXPECT_EQ(StatusOf(On("to/from/a")).inode, StatusOf(On("to/from/b")).inode);
  EXPECT_TRUE(TextOf(On("to/from/c")) == data);
  EXPECT_EQ(flags["b"], kPostProcBackupLink);
  EXPECT_EQ(flags["c"], 0u);
}

}  // namespace
