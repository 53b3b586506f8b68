/*
 * Checks TNode::GetPermissions against real files, folders and links whose modes, locks and types
 * are set beforehand, and against some global nodes. Most tests ask through Ask, on a thread of
 * its own, so that extended rights are read before the answer is given; one test asks directly to
 * see what happens without waiting. Others put a node on a remote volume, in a read-only share or
 * in a sticky folder, and the last ones need to run as root.
 */
#include <thread>

#include "fsinfo/metadata/PwItemRecord.h"
#include "nodes/aliases/AliasTest.h"
#include "nodes/globals/GlobalNodes.h"
#include "platform/sources/ProviderItem.h"
#include "tests/FakeSources.h"
#include "tests/MountedVolume.h"

namespace {

// The administrator's bit is left out because it changes how the question is answered.
constexpr Permissions kEverything = ~kPermissionAsAdministrator;

constexpr Permissions kAdding =
    kPermissionAddFiles | kPermissionAddFolders | kPermissionAddFilesAndFolders;
constexpr Permissions kEntering = kPermissionBrowse | kPermissionListContent;
constexpr Permissions kDiscarding = kPermissionTrash | kPermissionDelete;
constexpr Permissions kWriting = kPermissionWriteData | kPermissionWriteItemInfo |
                                 kPermissionWriteStoreRecords | kPermissionChangeLabel |
                                 kPermissionChangeIcon;
// What the owner may do with any item in a folder of their own that is not locked.
constexpr Permissions kOwning = kDiscarding | kPermissionRename | kPermissionMove | kPermissionTag |
                                kPermissionChangeLock | kPermissionChangePermissions;
constexpr Permissions kOfFile =
    kOwning | kWriting | kPermissionRead | kPermissionChangeDocumentInfo;
constexpr Permissions kOfFolder = kOwning | kWriting | kPermissionRead | kEntering | kAdding;

class PermissionsTest : public AliasTest {
 protected:
  // Off the main thread, which would not wait for a folder's rights.
  static Permissions Ask(const TNodePtr& node, Permissions asked = kEverything) {
    // The thread writes to the local variable by reference, so it has to be joined before the
    // value is returned.
    std::jthread([&] { EXPECT_EQ(node->GetPermissions(asked), kStatusOK); }).join();
    return asked;
  }
};
using PermissionsAsRoot = PermissionsTest;

// Each case lists the complete answer expected, so a bit too many fails as surely as a missing
// one.
TEST_F(PermissionsTest, EachKindOfItemHasItsSet) {
  for (const char* name : {"file", "read-only", "locked", "busy", "closed/file"}) File(name);
  for (const char* name : {"folder", "drop box", "Sketcher.app"}) Folder(name);
  SetMode("read-only", 0444);
  // With the right to write and search but not to read, this folder can be added to and counts as
  // listable, yet it has neither kPermissionRead nor kPermissionBrowse.
  SetMode("drop box", 0300);
  // The mode is set only after "closed/file" has been made, since nothing can be created in the
  // folder afterwards.
  SetMode("closed", 0500);
  WriteAlias("alias", "file");
  Lock("locked");
  // The last character lies within the range that ForbiddenWhileBusy masks out, so the type counts
  // as busy without being exactly "bzy ".
  ASSERT_EQ(Record("busy")->SetType("bzy!"_4cc), kStatusOK);
  const TString trash = Node()->GetVolumeInfo()->TrashPath(/*create=*/true);
  const TNodePtr link = LinkNode("link", "file");
  Follow(link);

  const struct {
    TNodePtr node;
    Permissions granted;
  } kCases[] = {
      {Node("file"), kOfFile},
      {Node("read-only"), kOwning | kPermissionRead},
      {Node("locked"), kPermissionRead | kPermissionChangeLock | kDiscarding},
      {Node("busy"), kPermissionMove | kPermissionWriteStoreRecords | kPermissionChangeLabel |
                         kPermissionTag | kDiscarding},
      {Node("alias"), (kOfFile & ~kPermissionChangeDocumentInfo) | kPermissionChangeAliasTarget},
      {link, kOfFile & ~(kPermissionChangeDocumentInfo | kPermissionChangeLabel | kPermissionTag)},
      {Node("folder"), kOfFolder},
      {Node("Sketcher.app"), kOfFolder | kPermissionChangeApplicationInfo},
      {Node("drop box"), kOfFolder & ~(kPermissionRead | kPermissionBrowse)},
      {Node("closed"), kOwning | kPermissionRead | kEntering | kPermissionChangeIcon},
      {Node("closed/file"), kOfFile & ~kPermissionMove},
      {FolderNode(trash.Str() + "/folder"),
       kOfFolder & ~(kPermissionAddFiles | kPermissionAddFolders)},
      {Node("/etc/passwd"), kPermissionRead | kPermissionRename | kPermissionTag | kDiscarding},
      {TGlobalNodes::BootNode(),
       kPermissionRead | kEntering | kPermissionChangeIcon | kPermissionTag},
      {TGlobalNodes::RecentDocumentsNode(),
       kEverything & ~(kAdding | kPermissionRename | kPermissionMove | kPermissionChangeLock |
                       kPermissionChangeIcon | kPermissionChangeAliasTarget)},
  };
  for (const auto& [node, granted] : kCases) {
    // An item that the user cannot write has its records only while its folder's store is open.
    const Permissions asked = kEverything & (granted | ~kPermissionWriteStoreRecords);
    // The message shows the bits that differ, as the exclusive or of the answer and the expected
    // set.
    EXPECT_EQ(Ask(node, asked), granted)
        << node->Name().Str() << " differs in 0x" << std::hex << (Ask(node, asked) ^ granted);
  }
  // Entries cannot be removed from a folder without the right to write, nor listed without the
  // right to read, so both folders get their full modes back.
  for (const char* name : {"drop box", "closed"}) SetMode(name, 0700);
}

TEST_F(PermissionsTest, OnlyWhatIsAskedIsAnswered) {
  const TNodePtr file = FileNode("file");
  EXPECT_EQ(Ask(file, 0), 0u);
  // The file can be written but is no container, so of the three bits only the first returns; the
  // administrator's bit is not part of an answer.
  EXPECT_EQ(Ask(file, kPermissionWriteData | kPermissionBrowse | kPermissionAsAdministrator),
            kPermissionWriteData);
}

TEST_F(PermissionsTest, TheHomeFolderStaysWhereItIs) {
  // New items are welcome in the folder while renaming, trashing and deleting it are refused.
  // Moving is not asked about, and MayMove does not look at IsFolderProtected.
  EXPECT_EQ(Ask(TGlobalNodes::HomeNode(), kPermissionRename | kDiscarding | kAdding), kAdding);
}

TEST_F(PermissionsTest, AnAdministratorMayAddAndMoveWhereTheUserMayNot) {
  for (const auto& [path, rights] :
       {std::pair("/etc", kAdding), {"/etc/passwd", kPermissionMove}}) {
    EXPECT_EQ(Ask(Node(path), rights), 0u);
    // Both items are on a local volume, where the administrator's bit replaces the user's missing
    // rights.
    EXPECT_EQ(Ask(Node(path), rights | kPermissionAsAdministrator), rights);
  }
}

TEST_F(PermissionsTest, AnItemWithAPlaceToGoBackToCanBePutBack) {
  const TNodePtr file = FileNode("file");
  EXPECT_EQ(Ask(file, kPermissionPutBack), 0u);
  // The location is looked up anew for each question, so the same node gives a different answer
  // once the property is set.
  ASSERT_EQ(Put(file, prTrashItemOriginalLocation, TString("Documents/")), kStatusOK);
  EXPECT_EQ(Ask(file, kPermissionPutBack), kPermissionPutBack);
}

TEST_F(PermissionsTest, ARecordOfAFastListingIsAnsweredByItsItem) {
  File("file");
  File("locked");
  Lock("locked");
  EXPECT_EQ(Ask(TNode::CreateNode(Node(), NeverFetched("file"))), kOfFile);
  // The lock is known only to the fetched record, and it is what refuses the move.
  EXPECT_EQ(Ask(TNode::CreateNode(Node(), NeverFetched("locked")), kPermissionMove), 0u);
}

TEST_F(PermissionsTest, AFolderThatCannotBeEnteredCanStillBeMoved) {
  Folder("folder");
  SetMode("folder", 0600);
  // Without the right to search, the folder can be neither browsed nor listed. Moving it depends
  // on the right to delete it and on the folder around it, not on its own mode.
  EXPECT_EQ(Ask(Node("folder"), kPermissionMove | kEntering), kPermissionMove);
}

TEST_F(PermissionsTest, OnARemoteVolumeNeitherHelperNorAdministratorMakesUpForARight) {
  for (const char* name : {"file", "read-only", "closed/folder/file"}) File(name);
  SetMode("read-only", 0444);
  SetMode("closed", 0500);
  // Only the volume given to the nodes is remote; the files themselves stay on the local disk,
  // with their real modes.
  const TNode::Volume remote = TFSVolumeInfo::GetVolumeInfoFor(FSInfoVirtualType::NetworkNearby);
  constexpr Permissions kAsked = kPermissionRename | kPermissionMove | kPermissionTag | kAdding;

  // Being read-only costs a file just its tags. A folder that cannot be written loses its name
  // change as well, and an item inside it can be neither renamed nor moved, though it may be
  // tagged and added to.
  const struct {
    const char* name;
    Permissions granted;
  } kCases[] = {
      {"file", kPermissionRename | kPermissionMove | kPermissionTag},
      {"read-only", kPermissionRename | kPermissionMove},
      {"closed", kPermissionMove},
      {"closed/folder", kPermissionTag | kAdding},
  };
  for (const auto& [name, granted] : kCases) {
    const TNodePtr node = TNode::CreateNode(Node(name)->GetParent(), Record(name), remote);
    EXPECT_EQ(Ask(node, kAsked), granted) << name;
    // Moving and adding are refused to an administrator on a remote volume, even where the user
    // has the right. Renaming falls back on the user's rights and so stays as it was.
    EXPECT_EQ(Ask(node, kAsked | kPermissionAsAdministrator),
              granted & ~(kPermissionMove | kAdding))
        << name;
  }
  SetMode("closed", 0700);
}

TEST_F(PermissionsTest, ASearchHitHasTheRightsOfItsFileAndAnIndexEntryHasNone) {
  const auto hit = [](const auto& item) {
    return TNode::CreateNode({}, std::make_shared<TFSInfo>(TPwItemRecord::Make(item.get())));
  };
  File("read-only");
  SetMode("read-only", 0444);
  EXPECT_EQ(
      Ask(hit(PwItemCreateWithURL(URL("read-only").get())), kPermissionRead | kPermissionWriteData),
      kPermissionRead);
  // An index entry is answered with 0 before any rule is asked.
  EXPECT_EQ(Ask(hit(RzSearchableItem::with("1"_qk, "mail"_qk, nullptr))), 0u);
}

TEST_F(PermissionsTest, TheMainThreadAssumesAFoldersRightsAndHearsWhenItWasWrong) {
  Folder("closed");
  SetMode("closed", 0500);
  const TNodePtr folder = Node("closed");
  NodeClient client;
  client.Observe(folder, kNotifySelf);
  Permissions permissions = kAdding;
  {
    // While the queues are held, the block that reads the rights cannot run, so the wait runs out
    // and the rights are assumed.
    const StQueuesHeld held(folder);
    folder->GetPermissions(permissions);
    EXPECT_EQ(permissions, kAdding);
  }
  // The second question has to wait for this event, which is sent after the record has its rights.
  ASSERT_TRUE(client.WaitFor(kEventPropertyChanged, folder, prUserAccess));
  // The variable still holds kAdding from the first answer, so the same question is asked again.
  folder->GetPermissions(permissions);
  EXPECT_EQ(permissions, 0u);
}

// The graph is opened by each test, after the sources are there or the user has changed.
class LatePermissionsTest : public PermissionsTest {
  void SetUp() override {}
};
using LatePermissionsAsRoot = LatePermissionsTest;

TEST_F(LatePermissionsTest, AReadOnlyShareLeavesMoreToItsTopItem) {
  WithSources(SourceMode::Legacy, [&](FakeSources&) {
    Open();
    const auto shared = [&](const char* name, bool isTop) {
      const TFSInfo::Ptr record = FileRecord(name);
      record->Store(&CloudPart::isReadOnlyShare, true);
      record->Store(&CloudPart::isTopLevelShared, isTop);
      return Ask(TNode::CreateNode(Node(), record),
                 kPermissionRead | kPermissionWriteData | kPermissionRename | kDiscarding);
    };
    // Of the five bits asked for, the top item loses writing and trashing; the inner one also
    // loses renaming and deleting.
    EXPECT_EQ(shared("top", true), kPermissionRead | kPermissionRename | kPermissionDelete);
    EXPECT_EQ(shared("inner", false), kPermissionRead);
  });
}

TEST_F(LatePermissionsAsRoot, InAStickyFolderOnlyTheOwnerRenamesAndMoves) {
  constexpr uid_t kUser = 65534;
  if (geteuid() != 0) GTEST_SKIP() << "needs files of two users";
  SetMode("", 01777);
  File("theirs");
  ASSERT_EQ(chown(fHome.Path().c_str(), kUser, kUser), 0);
  // The saved user stays 0, which is what lets the last line of the test return to root. The
  // change of owner above needs root and so has to come first.
  ASSERT_EQ(setresuid(kUser, kUser, 0), 0);
  Open();
  constexpr Permissions kAsked = kPermissionRename | kPermissionMove;
  EXPECT_EQ(Ask(Node("theirs"), kAsked), 0u);
  // An administrator is let through before the sticky folder is looked at, both for the name and
  // for the move.
  EXPECT_EQ(Ask(Node("theirs"), kAsked | kPermissionAsAdministrator), kAsked);
  // This file is made after the change of user, so it belongs to the one who asks.
  EXPECT_EQ(Ask(FileNode("mine"), kAsked), kAsked);
  EXPECT_EQ(setresuid(0, 0, 0), 0);
}

TEST_F(PermissionsAsRoot, AReadOnlyVolumeHasAFixedSet) {
  const MountedVolume volume("ro");
  if (!volume.IsMounted() || !MountedVolume::Run("mount -o remount,bind,ro " + volume.Path()))
    GTEST_SKIP() << "needs to mount";
  // The fixed set still contains kPermissionAddFiles and the discarding bits on a read-only
  // volume, while writing, tagging, renaming and moving are gone.
  EXPECT_EQ(Ask(Node(volume.Path()), kOfFolder),
            kPermissionRead | kEntering | kPermissionAddFiles | kDiscarding);
}

}  // namespace
