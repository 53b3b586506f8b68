/*
 * Runs the copier on real files: in a temporary folder for links, refused paths, removal after a
 * failure and cancelling, and on a btrfs volume for the sharing itself. Backup lays out a source
 * tree and a destination, describes the families with the extents it reads from the sources, and
 * starts a new copier for each restore. Its members count the files that got metadata, make that
 * step fail or cancel the copy. The btrfs tests derive edited clones from earlier files, and one
 * compares how much data the copies and the sources share.
 */
#include "copyengine/clones/FamilyCopier.h"

#include <gmock/gmock.h>
#include <unistd.h>

#include <random>

#include "copyengine/clones/Extents.h"
#include "fsaccess/items/XattrNames.h"
#include "platform/files/FileAttributes.h"
#include "platform/files/FileData.h"
#include "platform/files/FolderChanges.h"
#include "tamsket/Status.h"
#include "tests/MountedVolume.h"

namespace {

using Families = std::vector<TCloneFamily>;

// No file gets this date by being written now, so finding it on a copy means that it was set.
constexpr FileTime kLongAgo = {1'000'000'000, 123'456'789};

std::vector<TExtent> ExtentsOf(const std::string& path) {
  OpenFile file;
  EXPECT_EQ(Files::Open(path, {}, file), kNoError) << path;
  std::vector<TExtent> extents;
  EXPECT_EQ(Files::ReadExtents(file.descriptor(), extents), kNoError);
  return extents;
}

// A backup in which "home" is restored. Names are those of files in it.
class Backup : public TemporaryFolder {
 public:
  // The root tests put backup and destination on the mounted volume, as only files on the same
  // volume can share data.
  explicit Backup(const std::string& parent = testing::TempDir()) : TemporaryFolder(parent) {
    for (const char* folder : {"backup/home/d", "restored/d"}) MakeFolder(folder);
    // Comes after all folders are made, since making "d" changes the date of "restored".
    for (const char* folder : {"restored", "restored/d"})
      EXPECT_EQ(Files::SetTimes(Path(folder), kLongAgo, kLongAgo), kNoError);
  }

  static std::string Source(const std::string& name) { return "backup/home/" + name; }
  static std::string Copy(const std::string& name) { return "restored/" + name; }

  // A family as a backup program leaves it, with extents of whole blocks. Files are written before.
  TCloneFamily Family(const std::vector<std::vector<std::string>>& members) {
    std::vector<TCloneRecord> records;
    for (const auto& names : members) {
      TCloneRecord& record = records.emplace_back(TCloneRecord{records.size() + 1, {}});
      for (const std::string& name : names) record.partialPaths.push_back("home/" + name);
      const std::string path = Path(Source(names[0]));
      std::vector<TExtent> extents = ExtentsOf(path);
      // Rounds up to whole blocks: 5 bytes become 4096, and 4096 stay as they are. The copier has
      // to cut the last extent back to the file's size.
      for (TExtent& extent : extents) extent.length = (extent.length + 4095) / 4096 * 4096;
      const auto* const bytes = reinterpret_cast<const uint8_t*>(extents.data());
      Files::WriteAttribute(path, PreservedCloneFamilyXattrName(), {bytes, 1});
      // Only the first name gets it; the other names of a member need not exist in the backup.
      EXPECT_EQ(Files::WriteAttribute(path, PreservedCloneExtentsXattrName(),
                                      {bytes, extents.size() * sizeof(TExtent)}),
                kNoError);
    }
    return {records, ECloneFamilyType::Partial};
  }

  // A new copier each time knows nothing of files from an earlier call. `goesOnWithout` stays
  // unset, so the first failure ends the restore.
  int32_t Restore(const Families& families) {
    FamilyCopyParams params;
    params.backupRoot = Path("backup");
    params.relativeRoot = "home";
    params.destinationRoot = Path("restored");
    params.copyMetadata = [&](const Files::Place& source, int copy) {
      FileStatus status;
      EXPECT_EQ(Files::Status(source, status), kNoError);
      EXPECT_EQ(Files::SetTimes(copy, status.accessed, status.modified), kNoError);
      ++fFinished;
      return fMetadataStatus;
    };
    params.isCancelled = [&] { return fIsCancelled; };
    return FamilyCopier(params).CopyCloneFamilies(families);
  }

  void ExpectRestored(const std::string& name) const {
    EXPECT_TRUE(Has(Copy(name)) && Read(Copy(name)) == Read(Source(name))) << name;
  }
  FileStatus StatusOf(const std::string& path) const {
    FileStatus status;
    EXPECT_EQ(Files::Status(Path(path), status), kNoError) << path;
    return status;
  }

  int fFinished = 0;  // files that got their metadata
  int32_t fMetadataStatus = 0;
  bool fIsCancelled = false;
};

class FamilyCopierTest : public testing::Test, protected Backup {};

TEST_F(FamilyCopierTest, FilesAndTheirLinksAreCopiedWhereNothingCanBeCloned) {
  Write(Source("a"), "text");
  Write(Source("d/b"), "longer text");
  Write(Source("empty"));
  ASSERT_EQ(Files::SetTimes(Path(Source("a")), kLongAgo, kLongAgo), kNoError);
  ASSERT_EQ(Restore({Family({{"a", "d/link"}, {"d/b"}, {"empty"}})}), 0);
  for (const char* name : {"a", "d/b", "empty"}) ExpectRestored(name);
  EXPECT_EQ(StatusOf("restored/d/link").inode, StatusOf("restored/a").inode);
  // The second name of "a" is no file of its own.
  EXPECT_EQ(fFinished, 3);
  // Making files in a folder changes its date, so the copier has to put it back.
  for (const char* path : {"restored", "restored/d", "restored/a"})
    EXPECT_EQ(StatusOf(path).modified, kLongAgo) << path;
}

TEST_F(FamilyCopierTest, PathsThatLeadElsewhereAreNotFollowed) {
  MakeFolder("elsewhere");
  MakeFolder(Source("link"));
  Write(Source("link/x"), "x");
  Write("backup/x", "x");
  // A link in the destination must not carry the new file out of it.
  MakeLink("restored/link", Path("elsewhere"));
  // Leads out of "home", so it is dropped: the restore succeeds and makes nothing.
  TCloneFamily family = Family({{"../x"}});
  EXPECT_EQ(Restore({family}), 0);
  EXPECT_FALSE(Has("x"));
  EXPECT_NE(Restore({Family({{"link/x"}})}), 0);
  EXPECT_FALSE(Has("elsewhere/x"));

  Write("elsewhere/secret", "secret");
  MakeLink(Source("secret"), Path("elsewhere/secret"));
  ASSERT_EQ(Files::MakePipe(Path(Source("pipe")), 0600), kNoError);
  for (const TString partial : {"home/secret", "home/pipe"}) {
    // These records are built by hand, as Family would read extents and write attributes through
    // the name.
    EXPECT_EQ(Restore({{{{1, {partial}}}, ECloneFamilyType::Partial}}), kStatusBadParameter);
  }
  EXPECT_FALSE(Has("restored/secret"));
}

TEST_F(FamilyCopierTest, AFailureRemovesOnlyWhatWasMade) {
  for (const char* name : {"a", "b", "c", "d/c"}) Write(Source(name), name);
  Write("restored/c", "precious");
  // The second family fails because "c" is taken in the destination, after the first one is
  // already kept.
  const Families families = {Family({{"a"}}), Family({{"b", "d/b"}, {"c"}})};
  EXPECT_EQ(Restore(families), kStatusExists);
  ExpectRestored("a");
  EXPECT_EQ(Read("restored/c"), "precious");
  EXPECT_FALSE(Has("restored/b") || Has("restored/d/b"));
  EXPECT_EQ(StatusOf("restored/d").modified, kLongAgo);

  // Metadata comes last, so here a file with all its data is removed again.
  fMetadataStatus = kStatusAccessDenied;
  EXPECT_EQ(Restore({Family({{"d/c"}})}), kStatusAccessDenied);
  EXPECT_FALSE(Has("restored/d/c"));
}

TEST_F(FamilyCopierTest, ACancelledCopyStops) {
  Write(Source("a"), "a");
  fIsCancelled = true;
  EXPECT_EQ(Restore({Family({{"a"}})}), kStatusCancelled);
  EXPECT_FALSE(Has("restored/a"));
}

// btrfs, where files can share their data.
class FamilyCopierAsRoot : public testing::Test {
 protected:
  void SetUp() override {
    if (!fVolume.IsMounted()) GTEST_SKIP() << "this user may not mount anything";
  }

  size_t Random(size_t limit) { return fRandom() % limit; }
  std::string Noise(size_t length) {
    std::string noise(length, 0);
    for (char& byte : noise) byte = static_cast<char>(fRandom() >> 8);
    return noise;
  }
  static void Write(const OpenFile& file, uint64_t offset, const std::string& text) {
    const auto* const bytes = reinterpret_cast<const uint8_t*>(text.data());
    EXPECT_EQ(Files::Write(file.descriptor(), offset, {bytes, text.size()}), kNoError);
  }

  // A clone that was edited since: overwritten, cut or made longer, with holes and with data that
  // it has from elsewhere in its original.
  void Derive(const std::string& from, const std::string& to) {
    OpenFile original;
    OpenFile file;
    ASSERT_EQ(Files::Open(from, {}, original), kNoError);
    ASSERT_EQ(Files::Open(
                  to, {.access = Files::Access::ReadWrite, .creation = Files::Creation::New}, file),
              kNoError);
    ASSERT_EQ(Files::ShareData(original.descriptor(), file.descriptor()), kNoError);
    for (size_t edits = Random(5); edits > 0; --edits) {
      const size_t offset = Random(60) * 4096;
      const size_t length = (Random(20) + 1) * 4096;
      switch (Random(5)) {
        case 0:
          Write(file, offset + Random(4096), Noise(length));
          break;
        case 1:
          EXPECT_EQ(Files::PunchHole(file.descriptor(), offset, length), kNoError);
          break;
        case 2:
          // May cut the file inside a block, or lengthen one that is shorter already.
          EXPECT_EQ(Files::SetSize(file.descriptor(), offset + Random(4096)), kNoError);
          break;
        case 3:
          // 400,000 lies beyond the first file, which has less than 300,000 bytes, so the end
          // becomes a hole unless earlier edits made the file longer.
          EXPECT_EQ(Files::SetSize(file.descriptor(), 400'000 + offset), kNoError);
          break;
        case 4: {
          // The two offsets are drawn apart, so the same data can turn up at another place, where
          // SharedData does not count it.
          off_t in = static_cast<off_t>(Random(60) * 4096);
          off_t out = static_cast<off_t>(offset);
          copy_file_range(original.descriptor(), &in, file.descriptor(), &out, length, 0);
          break;
        }
      }
    }
  }

  // Has its default seed, so each run of a test sees the same sequence and a failure can be
  // repeated.
  std::minstd_rand fRandom;
  MountedVolume fVolume{"mkfs.btrfs -q", "noatime", 256 * 1024 * 1024};
};

TEST_F(FamilyCopierAsRoot, RestoredFamiliesShareTheirDataAgain) {
  uint64_t sharedByCopies = 0;
  uint64_t sharedBySources = 0;
  for (int run = 0; run < 20; ++run) {
    Backup backup(fVolume.Path());
    backup.Write(Backup::Source("0"), Noise(200'000 + Random(100'000)));
    std::vector<std::vector<std::string>> members = {{"0"}};
    for (const char* name : {"1", "2", "3", "4"}) {
      // Any earlier member can be the original, which gives chains of clones as well as several
      // clones of one file.
      const std::string& original = members[Random(members.size())][0];
      Derive(backup.Path(Backup::Source(original)), backup.Path(Backup::Source(name)));
      members.push_back({name});
    }
    // After this the family's first record need not be the file that the others come from.
    std::shuffle(members.begin(), members.end(), fRandom);
    ASSERT_EQ(backup.Restore({backup.Family(members)}), 0);

    const auto shared = [&](const std::string& a, const std::string& b) {
      return SizeOfExtents(SharedData(ExtentsOf(backup.Path(a)), ExtentsOf(backup.Path(b))));
    };
    for (const auto& a : members) {
      backup.ExpectRestored(a[0]);
      for (const auto& b : members) {
        if (a == b) continue;
        sharedByCopies += shared(Backup::Copy(a[0]), Backup::Copy(b[0]));
        sharedBySources += shared(Backup::Source(a[0]), Backup::Source(b[0]));
      }
    }
  }
  // Some families have no perfect order, and the last block of a shorter clone is its own.
  EXPECT_GT(sharedByCopies, sharedBySources / 100 * 95);
}

TEST_F(FamilyCopierAsRoot, AFileCanBelongToSeveralFamilies) {
  Backup backup(fVolume.Path());
  backup.Write(Backup::Source("a"), Noise(100'000));
  for (const char* name : {"b", "c"})
    Derive(backup.Path(Backup::Source("a")), backup.Path(Backup::Source(name)));
  // When the second family's turn comes, "a" and "b" are made already and stand ready as bases for
  // "c".
  ASSERT_EQ(backup.Restore({backup.Family({{"a"}, {"b"}}), backup.Family({{"c"}, {"b"}, {"a"}})}),
            0);
  for (const char* name : {"a", "b", "c"}) backup.ExpectRestored(name);
  // Three and not five, as files of the first family are not finished again.
  EXPECT_EQ(backup.fFinished, 3);
}

}  // namespace
