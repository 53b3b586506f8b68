/*
 * Checks custom icons from the outside: a test writes prIconRef through a record and reads the
 * icon back through a new one, so that what reached the disk counts. The fixture supplies the
 * steps for giving, taking away and reading. Failures come from read-only modes, locks, oversized
 * icons, a file size limit and intercepted system calls. The helper tests put a recording fake
 * into the global gHelperMaker and set it back to null at the end. Tests that need seccomp or root
 * skip themselves without it.
 */
#include <gmock/gmock.h>

#include "fsinfo/RecordTest.h"
#include "platform/icons/ItemIcons.h"
#include "platform/icons/StoredIcon.h"
#include "tamsket/PropertyCodes.h"
#include "tests/FakeHelper.h"
#include "tests/FileSizeLimit.h"
#include "tests/HomeFolder.h"
#include "tests/InterceptedCalls.h"
#include "tests/LogRecorder.h"
#include "tests/MountedVolume.h"
#include "tests/SamplePictures.h"

namespace {

using testing::Contains;
using testing::ElementsAre;
using testing::HasSubstr;

class CustomIconsTest : public RecordTest {
 protected:
  int32_t Give(const std::string& name, const TRef<IconRef>& icon) const {
    return Put(Record(name), prIconRef, icon);
  }
  // An empty blob stands for no icon. A null IconRef would not do, since the setter answers it
  // with kStatusBadParameter.
  static int32_t TakeAway(const TFSInfo::Ptr& record, NodeRequestOptions options = kNoOptions) {
    return Put(record, prIconRef, Blob(), options);
  }
  // The custom icon that a fresh record shows, or null.
  TRef<IconRef> Shown(const std::string& name) const {
    // Both properties are read from one record, and the flag has to agree with the icon at every
    // call, whatever the test is about.
    const TFSInfo::Ptr record = Record(name);
    const auto icon = ValueOf<TRef<IconRef>>(record, prIconRef);
    EXPECT_EQ(ValueOf<bool>(record, prHasCustomIcon), icon->isCustom()) << name;
    return icon->isCustom() ? icon : nullptr;
  }
  static std::string IconFileOf(const std::string& folder) {
    return folder + "/" + kFolderIconFileName;
  }

  const TRef<IconRef> fCat = SampleIcon("cat");
  const TRef<IconRef> fDog = SampleIcon("dog");
  // No file system takes an attribute of this size.
  const TRef<IconRef> fHuge = SampleIcon(std::string(100'000, 'x'));
};

TEST_F(CustomIconsTest, AreSetReplacedAndRemoved) {
  File("file", "text");
  Folder("folder");
  Folder("Latin-1 \xE9");
  // The last name ends in a lone byte E9, which is not valid UTF-8, so paths have to pass through
  // as plain bytes.
  for (const char* name : {"file", "folder", "Latin-1 \xE9"}) {
    const TFSInfo::Ptr first = Record(name);  // which never learns of the icons
    EXPECT_EQ(Put(first, prIconRef, fCat), kStatusOK);
    EXPECT_EQ(Shown(name), fCat);
    EXPECT_EQ(Give(name, fDog), kStatusOK);
    EXPECT_EQ(Shown(name), fDog);
    // The record dates from before the first icon, so the removal has to go by what is on disk.
    // The second removal finds the flag cleared and still succeeds.
    EXPECT_EQ(TakeAway(first), kStatusOK);
    EXPECT_EQ(Shown(name), nullptr);
    EXPECT_EQ(TakeAway(first), kStatusOK);
  }
  EXPECT_EQ(Read("file"), "text");
  // Nothing may stay behind: no icon resource in the file, and no icon file or draft in the
  // folder.
  EXPECT_EQ(ReadIconResource(At("file")), nullptr);
  EXPECT_TRUE(std::filesystem::is_empty(At("folder")));
}

TEST_F(CustomIconsTest, AFolderKeepsItsIconInAHiddenChild) {
  Folder("folder");
  ASSERT_EQ(Give("folder", fCat), kStatusOK);
  const TFSInfo::Ptr child = Record(IconFileOf("folder"));
  EXPECT_EQ(child->GetType(), "icon"_4cc);
  EXPECT_EQ(child->GetCreator(), "HLVX"_4cc);
  EXPECT_TRUE(child->GetWayfenFlags() & kWayfenIsInvisible);
}

TEST_F(CustomIconsTest, TheBytesOfABlobAreStoredAndStayTheCallers) {
  const TRef<ZvData*> family = fCat->familyData();
  std::vector<uint8_t> bytes(family->bytes().begin(), family->bytes().end());
  const auto length = static_cast<uint32_t>(bytes.size());
  for (const TFSInfo::Ptr& record : {FileRecord("file"), FolderRecord("folder")}) {
    // The same buffer serves both rounds, so a setter that kept, freed or changed it would spoil
    // the second one.
    EXPECT_EQ(Put(record, prIconRef, Blob{length, length, bytes.data()}), kStatusOK);
    EXPECT_EQ(Shown(record->Name().Str()), fCat);
  }
}

TEST_F(CustomIconsTest, AnyOtherValueIsRefusedAndLogged) {
  File("file");
  ASSERT_EQ(Give("file", fCat), kStatusOK);
  const LogRecorder log;
  // A string is neither an icon nor a blob. The null icon below has the right type but no value,
  // hence the other status.
  EXPECT_EQ(Put(Record("file"), prIconRef, TString("cat")), kStatusWrongType);
  EXPECT_THAT(log.lines(), Contains(HasSubstr("Failed to set custom icon on ")));
  EXPECT_EQ(Give("file", nullptr), kStatusBadParameter);
  EXPECT_EQ(Shown("file"), fCat);
}

TEST_F(CustomIconsTest, AWriteThatFailsLeavesTheOldIcon) {
  File("file");
  for (const char* name : {"folder", "read-only child"}) Folder(name);
  for (const char* name : {"file", "folder", "read-only child"}) ASSERT_EQ(Give(name, fCat), 0);
  // For an ordinary user this icon file can no longer be opened for writing, so the new icon goes
  // through a draft and a rename. The plain folder is overwritten in place instead, and both ways
  // must keep the old icon.
  SetMode(IconFileOf("read-only child"), 0444);

  for (const char* name : {"file", "folder", "read-only child"}) {
    EXPECT_NE(Give(name, fHuge), kStatusOK) << name;
    EXPECT_EQ(Shown(name), fCat) << name;
  }
}

TEST_F(CustomIconsTest, ADiskThatFailsAtAnyCallLeavesTheOldIconOrTheNew) {
  if (!CanInterceptCalls()) GTEST_SKIP() << "needs seccomp";
  // Some architectures have no SYS_renameat, hence the condition around it.
  const std::vector<uint32_t> kCalls = {
      SYS_openat,     SYS_statx,     SYS_getxattr,  SYS_lgetxattr, SYS_fgetxattr,
      SYS_setxattr,   SYS_lsetxattr, SYS_fsetxattr, SYS_listxattr, SYS_llistxattr,
      SYS_flistxattr, SYS_unlinkat,  SYS_renameat2, SYS_pwrite64,
#ifdef SYS_renameat
      SYS_renameat,
#endif
  };
  const LogRecorder silence;
  File("file");
  for (const char* name : {"folder", "read-only child"}) Folder(name);

  for (const std::string name : {"file", "folder", "read-only child"}) {
    for (const TRef<IconRef>& icon : {fDog, TRef<IconRef>()}) {
      // Each round lets the first calls pass and fails all later ones, while calls counts them
      // anew. If the operation makes 3 calls, the rounds 0, 1 and 2 fail at some point, round 3
      // runs undisturbed and leaves calls at 3, and round 4 is not begun.
      for (int first = 0, calls = 1; first <= calls; ++first) {
        SCOPED_TRACE(name + (icon ? ", set, call " : ", remove, call ") + std::to_string(first));
        // The round before may have left either icon, or none, so each one starts from the cat
        // again.
        ASSERT_EQ(Give(name, fCat), kStatusOK);
        // A draft that was renamed into place is a new file with a mode of its own, so the mode is
        // set in every round.
        if (name == "read-only child") SetMode(IconFileOf(name), 0444);
        // Made before the interception starts, so that only the calls of the write itself are
        // counted and failed.
        const TFSInfo::Ptr record = Record(name);
        int32_t status = kStatusOK;
        calls = 0;
        InterceptCalls(
            kCalls, [&] { return calls++ >= first ? EIO : kLetCallPass; },
            [&] { status = icon ? Put(record, prIconRef, icon) : TakeAway(record); });

        const TRef<IconRef> shown = CustomIconOfItem(URL(name).get());
        // The wanted state is accepted with any status, but the old icon only together with an
        // error. For a removal both sides are null when it worked.
        EXPECT_TRUE(shown == icon || (shown == fCat && status != kStatusOK)) << status;
      }
    }
  }
}

TEST_F(CustomIconsTest, AnItemThatTookTheRecordsPlaceIsNotChanged) {
  const TFSInfo::Ptr old = FileRecord("file");
  File("other");
  ASSERT_EQ(Give("other", fCat), kStatusOK);
  std::filesystem::rename(At("other"), At("file"));
  // The path now leads to another file than the one the record was made for, and ReachItemOf
  // refuses it before anything is written.
  EXPECT_EQ(Put(old, prIconRef, fDog), kStatusNotFound);
  // The status is left unchecked: when the item is gone, a removal counts as done and gives
  // kStatusOK. What matters is that the new file keeps its icon.
  TakeAway(old);
  EXPECT_EQ(Shown("file"), fCat);
}

TEST_F(CustomIconsTest, AnIconOfTheThemeWhosePicturesDoNotFitKeepsItsNames) {
  const HomeFolder home;
  home.MakeFolder(".icons/hicolor/16");
  home.Write(".icons/hicolor/index.theme", "[Icon Theme]\nDirectories=16\n");
  home.Write(".icons/hicolor/16/huge.png", SamplePNG(16, std::string(100'000, 'x')));
  const TRef<IconRef> ofTheme = QkIcon::withNames({"huge"});
  File("file");
  // The picture is too large for an attribute, so this passes only if the first attempt ends in
  // kStatusDiskFull and the second one, without pictures, succeeds.
  ASSERT_EQ(Give("file", ofTheme), kStatusOK);
  EXPECT_TRUE(QkEqual(Shown("file")->names(), ofTheme->names()));
}

TEST_F(CustomIconsTest, AFirstWriteThatFailsLeavesNothing) {
  File("file");
  Folder("folder");
  EXPECT_NE(Give("file", fHuge), kStatusOK);
  EXPECT_NE(Give("folder", fHuge), kStatusOK);
  // WriteIconResource had to create the fork first, and takes it away again when the resource
  // cannot be stored. The folder's draft is deleted likewise.
  EXPECT_EQ(Attribute("file", Files::kResourceForkName), "none");
  EXPECT_TRUE(std::filesystem::is_empty(At("folder")));
  EXPECT_EQ(Shown("folder"), nullptr);
}

TEST_F(CustomIconsTest, TheRestOfTheLegacyInformationStays) {
  ASSERT_EQ(FileRecord("file")->SetCreator("mine"_4cc), kStatusOK);
  // This record knows no flags or creator yet. If its empty values were written back, the creator
  // would be lost; the update touches only the bit for the custom icon.
  ASSERT_EQ(Put(NeverFetched("file"), prIconRef, fCat), kStatusOK);
  EXPECT_EQ(Record("file")->GetCreator(), "mine"_4cc);
}

TEST_F(CustomIconsTest, LockedItemsSymlinksAndForeignForksAreNotChanged) {
  File("locked file");
  Folder("locked folder");
  for (const char* name : {"locked file", "locked folder"}) {
    ASSERT_EQ(Give(name, fCat), kStatusOK);
    Lock(name);
    EXPECT_EQ(Give(name, fDog), kStatusAccessDenied) << name;
    EXPECT_EQ(TakeAway(Record(name)), kStatusAccessDenied) << name;
    EXPECT_EQ(Shown(name), fCat) << name;
  }

  File("foreign");
  // A fork that cannot be parsed gives another error than a missing one, so no new fork is created
  // over it.
  SetAttribute("foreign", Files::kResourceForkName, "another program's");
  EXPECT_NE(Give("foreign", fCat), kStatusOK);
  EXPECT_EQ(Attribute("foreign", Files::kResourceForkName), "another program's");

  File("target");
  EXPECT_NE(Put(LinkRecord("link", "target"), prIconRef, fCat), kStatusOK);
  EXPECT_EQ(Shown("target"), nullptr);
}

TEST_F(CustomIconsTest, AnIconFileThatIsDamagedOrALinkIsReplaced) {
  File("other");
  ASSERT_EQ(Give("other", fDog), kStatusOK);
  for (const char* name : {"damaged", "symlink", "hard link"}) Folder(name);
  File(IconFileOf("damaged"));
  SetAttribute(IconFileOf("damaged"), Files::kResourceForkName, "nonsense");
  // Both links lead to a file that shows the dog. A write that went through either of them would
  // turn that icon into the cat.
  std::filesystem::create_symlink(At("other"), At(IconFileOf("symlink")));
  std::filesystem::create_hard_link(At("other"), At(IconFileOf("hard link")));

  for (const char* name : {"damaged", "symlink", "hard link"}) {
    // None of the three may be overwritten in place: the first has no readable fork, the second is
    // refused as a symlink, and the third has a link count of 2. The rename replaces just the name
    // in the folder.
    EXPECT_EQ(Give(name, fCat), kStatusOK) << name;
    EXPECT_EQ(Shown(name), fCat) << name;
  }
  EXPECT_EQ(Shown("other"), fDog);
}

TEST_F(CustomIconsTest, AFolderInThePlaceOfTheIconFileIsNeverDeleted) {
  File(IconFileOf("folder") + "/document");
  // A file cannot be renamed over a folder, so the draft fails at its last step and is deleted.
  EXPECT_NE(Give("folder", fCat), kStatusOK);
  EXPECT_TRUE(Has(IconFileOf("folder") + "/document"));
}

TEST_F(CustomIconsTest, ABurnFolderGetsBothFilesOrNeither) {
  const std::string volumeIcon = std::string("disc.ybbf/") + kVolumeIconFileName;
  Folder("disc.ybbf");
  ASSERT_EQ(Give("disc.ybbf", fCat), kStatusOK);
  {
    // The folder's own file is written first and the volume's second. The limit is for the second,
    // which keeps its icon as plain contents, and the first must then be put back.
    const FileSizeLimit fullDisk(0);
    EXPECT_NE(Give("disc.ybbf", SampleIcon("a longer one")), kStatusOK);
  }
  EXPECT_EQ(Shown("disc.ybbf"), fCat);
  // Shown does not tell which of the two files it read, so the volume's file is compared on its
  // own.
  EXPECT_TRUE(QkEqual(ReadIconFile(At(volumeIcon)).get(), fCat->familyData().get()));

  EXPECT_EQ(TakeAway(Record("disc.ybbf")), kStatusOK);
  EXPECT_FALSE(Has(volumeIcon));
  EXPECT_EQ(Shown("disc.ybbf"), nullptr);
}

// Notes what it is asked, and makes the icon file as the helper program would.
class IconHelper final : public FakeHelper {
 public:
  // The vector is never freed, so no destructor runs for it at exit.
  static inline std::vector<std::string>& sCalls = *new std::vector<std::string>;

  // The list starts over with each new helper, so it holds the calls of the latest request only.
  // Its first entry tells whether elevation was asked for.
  static std::unique_ptr<IHelper> Make(bool elevated) {
    sCalls = {elevated ? "elevated" : "plain"};
    return std::make_unique<IconHelper>();
  }
  int32_t Connect() override { return Note("connect"); }
  int32_t CreateIconFile(const TString& folder, bool isVolume) override {
    // The fake has no more rights than the test, but the user owns the folder and can make it
    // writable. The file is created empty; the caller fills it.
    chmod(folder.c_str(), 0755);
    std::ofstream(folder.Str() + "/" + kFolderIconFileName);
    return Note(isVolume ? "create for a volume" : "create");
  }
  // This and DeletePath only note the call and report success; nothing on disk changes.
  int32_t RemoveIconFile(const TString&, const TString&) override { return Note("remove"); }
  int32_t DeletePath(const TString&, bool, bool) override { return Note("delete"); }

 private:
  static int32_t Note(const char* call) {
    sCalls.push_back(call);
    return kStatusOK;
  }
};

TEST_F(CustomIconsTest, TheHelperDoesWhatTheUserMayNot) {
  Folder("folder");
  SetMode("folder", 0555);
  EXPECT_EQ(Give("folder", fCat), kStatusAccessDenied);

  gHelperMaker = IconHelper::Make;
  EXPECT_EQ(Give("folder", fCat), kStatusOK);
  // The draft is made without the helper and is denied. Only then does the write connect and have
  // the file created under its final name.
  EXPECT_THAT(IconHelper::sCalls, ElementsAre("plain", "connect", "create"));
  EXPECT_EQ(Shown("folder"), fCat);

  Lock("folder");
  EXPECT_EQ(TakeAway(Record("folder"), kElevated), kStatusOK);
  // A missing "remove" shows that clearing the flag was not denied, since that call would follow a
  // denial.
  EXPECT_THAT(IconHelper::sCalls, ElementsAre("elevated", "connect", "delete"));
  gHelperMaker = nullptr;
}

using CustomIconsAsRoot = CustomIconsTest;

TEST_F(CustomIconsAsRoot, TheHelperClearsTheFlagOfSomebodyElsesFolder) {
  if (geteuid() != 0) GTEST_SKIP() << "needs root";
  // The other user has to be able to pass through the test's own folder.
  SetMode("", 0755);
  Folder("folder");
  ASSERT_EQ(Give("folder", fCat), kStatusOK);
  // With the icon file gone, only the flag is left to clear, so the list below has no "delete".
  std::filesystem::remove(At(IconFileOf("folder")));

  constexpr uid_t kNobody = 65534;
  // Only the effective user changes. The real one stays root, which is what allows the way back at
  // the end.
  ASSERT_EQ(seteuid(kNobody), 0);
  EXPECT_EQ(TakeAway(Record("folder")), kStatusAccessDenied);
  gHelperMaker = IconHelper::Make;
  EXPECT_EQ(TakeAway(Record("folder")), kStatusOK);
  EXPECT_THAT(IconHelper::sCalls, ElementsAre("plain", "connect", "remove"));
  gHelperMaker = nullptr;
  ASSERT_EQ(seteuid(0), 0);
}

TEST_F(CustomIconsAsRoot, AMountPointThatIsNoVolumeKeepsItsIconAsAnyFolder) {
  for (const char* name : {"lower", "upper", "work", "merged"}) Folder(name);
  // Overlayfs wants the work folder on the same file system as the upper one, which siblings are.
  const std::string layers =
      "lowerdir=" + At("lower") + ",upperdir=" + At("upper") + ",workdir=" + At("work");
  if (mount("overlay", At("merged").c_str(), "overlay", 0, layers.c_str()) != 0)
    GTEST_SKIP() << "needs root and overlayfs";
  EXPECT_FALSE(Record("merged")->IsVolumeRoot());
  EXPECT_EQ(Give("merged", fCat), kStatusOK);
  EXPECT_EQ(Shown("merged"), fCat);
  // A detached mount goes away even if something below it is still open.
  umount2(At("merged").c_str(), MNT_DETACH);
}

TEST_F(CustomIconsAsRoot, AVolumeKeepsItsIconInAPlainFile) {
  const MountedVolume volume("mkfs.ext4 -q", "rw", 8 << 20);
  if (!volume.IsMounted()) GTEST_SKIP() << "needs root";
  // The size that fails for files and folders fits here, because a volume's icon is file contents
  // and not an attribute.
  ASSERT_EQ(Give(volume.Path(), fHuge), kStatusOK);
  EXPECT_EQ(Shown(volume.Path()), fHuge);
  EXPECT_FALSE(std::filesystem::exists(IconFileOf(volume.Path())));

  EXPECT_EQ(Give(volume.Path(), fCat), kStatusOK);
  // 16 << 20 is 16,777,216 bytes, twice the 8,388,608 given for the volume, so this icon cannot
  // fit.
  EXPECT_EQ(Give(volume.Path(), SampleIcon(std::string(16 << 20, 'x'))), kStatusDiskFull);
  EXPECT_EQ(Shown(volume.Path()), fCat);

  EXPECT_EQ(TakeAway(Record(volume.Path())), kStatusOK);
  EXPECT_FALSE(std::filesystem::exists(volume.Path(kVolumeIconFileName)));
  EXPECT_EQ(Shown(volume.Path()), nullptr);
}

}  // namespace
