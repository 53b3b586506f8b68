/*
 * Checks the lookups with real folders, links and permissions in a test home, and on a mounted
 * ext4 volume where one can be had. The fixture turns the result of a lookup into text, either the
 * path or the error number, so one comparison covers success and failure. The order of steps
 * within a test matters, because a later lookup meets the folders that earlier ones have made or
 * changed.
 */
#include "platform/system/SpecialFolders.h"

#include <sys/stat.h>
#include <unistd.h>

#include "platform/system/HomeDirectory.h"
#include "platform/volumes/Mounts.h"
#include "tests/HomeFolder.h"
#include "tests/MountedVolume.h"

namespace {

// Uses lstat so that a link would show its own mode. The mask keeps the sticky bit: 01777 stays
// 01777, where 0777 would drop it.
mode_t ModeOf(const std::string& path) {
  struct stat status = {};
  EXPECT_EQ(lstat(path.c_str(), &status), 0) << path;
  return status.st_mode & 07777;
}

class SpecialFoldersTest : public testing::Test {
 protected:
  // The folder's path, or the number of the error.
  std::string Find(int16_t volume, uint32_t type, IfMissing ifMissing = IfMissing::Fail) {
    TRef<ZvURL*> folder;
    const ErrorNumber error = FSFindFolder(volume, type, ifMissing, folder);
    return error ? std::to_string(error) : folder->path()->description();
  }
  std::string Find(uint32_t type, IfMissing ifMissing = IfMissing::Fail) {
    return Find(kUserDomain, type, ifMissing);
  }
  void List(const std::string& text) {
    fHome.MakeFolder(".config");
    fHome.Write(".config/user-dirs.dirs", text);
  }
  static bool IsProtected(const std::string& path) {
    return _QkURLIsProtectedDirectory(
        ZvURL::fileURL(ZvString::withFileName(path).get(), true).get());
  }

  const HomeFolder fHome;
  const std::string kMissing = std::to_string(kENOENT);
  const std::string kRefused = std::to_string(kEACCES);
};

TEST_F(SpecialFoldersTest, FindsTheUsersFoldersWhereTheDesktopListsThem) {
  // The entries cover a comment, $HOME, escaped quotes, the home folder itself, a path without a
  // leading slash, and a last line that has no newline.
  List(
      "# a comment\n"
      "XDG_DESKTOP_DIR=\"$HOME/Schreibtisch\"\n"
      "XDG_MUSIC_DIR=\"" +
      fHome.Path("my \\\"music\\\"") +
      "\"\n"
      "XDG_DOWNLOAD_DIR=\"$HOME/\"\n"
      "XDG_VIDEOS_DIR=\"Videos\"");
  // A listed folder that is missing is not made unless asked for. The next lookup makes it, and
  // the one by volume number then finds it.
  EXPECT_EQ(Find(kDesktopFolderType), kMissing);
  EXPECT_EQ(Find(kDesktopFolderType, IfMissing::Make), fHome.Path("Schreibtisch"));
  EXPECT_EQ(Find(HomeVolume(), kDesktopFolderType), fHome.Path("Schreibtisch"));
  fHome.MakeFolder("my \"music\"");
  EXPECT_EQ(Find(kMusicFolderType), fHome.Path("my \"music\""));

  const auto directory = [](ZvSearchPathDirectory which, unsigned long domains) {
    const TRef<ZvURL*> url = ZvURLForDirectory(which, domains, IfMissing::Make);
    return url ? url->path()->description() : "";
  };
  using enum ZvSearchPathDirectory;
  // A folder that is listed as the home folder itself counts as none, even with Make.
  EXPECT_EQ(directory(Downloads, ZvUserDomainMask), "");
  EXPECT_EQ(directory(Movies, ZvUserDomainMask), fHome.Path("Videos"));
  EXPECT_EQ(directory(Movies, ZvLocalDomainMask), "");
  EXPECT_EQ(directory(Applications, ZvLocalDomainMask), "");
}

TEST_F(SpecialFoldersTest, ProtectsTheHomeFolderAndWhatBelongsToIt) {
  fHome.MakeFolder("elsewhere");
  fHome.MakeFolder("Documents/Work");
  fHome.MakeLink("Music", "elsewhere");
  // The empty name stands for the home folder. "elsewhere" is protected only because the link
  // Music leads to it.
  for (const char* name : {"", "Documents", "elsewhere"})
    EXPECT_TRUE(IsProtected(fHome.Path(name)));
  for (const char* name : {"Documents/Work", "Music", "missing"})
    EXPECT_FALSE(IsProtected(fHome.Path(name)));
}

TEST_F(SpecialFoldersTest, KeepsTheTrashOfTheHomeVolumeAtHome) {
  // Must come first: it shows that a plain lookup fails and leaves the trash to be made by the
  // next one.
  EXPECT_EQ(Find(kTrashFolderType), kMissing);
  EXPECT_EQ(Find(kTrashFolderType, IfMissing::Make), fHome.Path(".Trash"));
  EXPECT_EQ(Find(HomeVolume(), kTrashFolderType), fHome.Path(".Trash"));
  EXPECT_EQ(ModeOf(fHome.Path(".Trash")), 0700u);
}

TEST_F(SpecialFoldersTest, UsesNoTrashThatOthersMayOpenOrRedirect) {
  const std::string trash = fHome.MakeFolder(".Trash");
  // The owner is right, but others may read the folder. Make does not correct that; the trash is
  // refused.
  ASSERT_EQ(chmod(trash.c_str(), 0755), 0);
  EXPECT_EQ(Find(kTrashFolderType, IfMissing::Make), kRefused);
  ASSERT_EQ(rmdir(trash.c_str()), 0);
  const std::string other = fHome.MakeFolder("other");
  // The target has the right owner and mode, so the link alone is the reason for the refusal.
  ASSERT_EQ(chmod(other.c_str(), 0700), 0);
  fHome.MakeLink(".Trash", other);
  EXPECT_EQ(Find(kTrashFolderType, IfMissing::Make), kRefused);
}

using SpecialFoldersTestAsRoot = SpecialFoldersTest;

TEST_F(SpecialFoldersTestAsRoot, KeepsTheTrashOfAnotherVolumeThere) {
  const MountedVolume volume("mkfs.ext4 -q", "rw", 8 << 20);
  if (!volume.IsMounted()) GTEST_SKIP() << "no volume can be mounted";
  const int16_t number = [&] {
    for (const Mount& mount : MountTable::current()->mounts())
      if (mount.path == volume.Path()) return mount.volume;
    return int16_t{0};
  }();
  const std::string shared = volume.Path() + "/.Trashes";
  // On other volumes the trash is a folder per user inside a shared one, such as .Trashes/1000 for
  // user 1000.
  const std::string own = shared + "/" + std::to_string(getuid());
  EXPECT_EQ(Find(number, kTrashFolderType), kMissing);
  // Make has no effect here, as the user's folders are made only at home. The line after it checks
  // that none appeared there either.
  EXPECT_EQ(Find(number, kDesktopFolderType, IfMissing::Make), kMissing);
  EXPECT_FALSE(fHome.Has("Desktop"));
  EXPECT_EQ(Find(number, kTrashFolderType, IfMissing::Make), own);
  EXPECT_EQ(ModeOf(shared), 01777u);
  EXPECT_EQ(ModeOf(own), 0700u);

  // The mode is still 0700, so only the foreign owner can cause the refusal.
  ASSERT_EQ(chown(own.c_str(), 12345, 12345), 0);
  EXPECT_EQ(Find(number, kTrashFolderType, IfMissing::Make), kRefused);
  std::filesystem::rename(shared, volume.Path() + "/moved");
  std::filesystem::create_directory_symlink(volume.Path() + "/moved", shared);
  EXPECT_EQ(Find(number, kTrashFolderType, IfMissing::Make), kRefused);

  std::filesystem::remove(shared);
  // Comes last, since the steps above have to write to the volume. A missing trash now gives EROFS
  // instead of ENOENT, even without Make.
  ASSERT_EQ(std::system(("mount -o remount,ro " + volume.Path()).c_str()), 0);
  EXPECT_EQ(Find(number, kTrashFolderType), std::to_string(kEROFS));
}

}  // namespace
