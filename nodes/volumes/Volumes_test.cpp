#include <gmock/gmock.h>

#include "events/tasks/NodeTask.h"
#include "nodes/volumes/VolumeTest.h"
#include "platform/threads/NotificationCenter.h"
#include "tests/FileServer.h"
#include "tests/HeldQueue.h"

namespace {

using testing::Contains;
using testing::Field;
using testing::Not;

using Volumes = GraphTest;
using VolumesAsRoot = VolumeTest;

constexpr int16_t kNoSuchVolume = 32000;

TEST_F(Volumes, TheBootVolumeIsFoundInEveryWay) {
  const TNodePtr boot = TGlobalNodes::BootNode();
  EXPECT_EQ(TNode::GetVolumeNode(boot->GetVRefNum(), /*add=*/false), boot);
  EXPECT_EQ(TNode::GetVolumeNode(ROSPVolumeID::BootVolumeID(), /*add=*/false), boot);
  EXPECT_EQ(TNode::GetVolume(boot->DisplayName()), boot);
  EXPECT_EQ(Node("/etc/passwd")->GetVolume(/*byNumber=*/false), boot);
  EXPECT_EQ(Node("/etc/passwd")->GetVolume(/*byNumber=*/true), boot);
  EXPECT_EQ(TNode::NewVolumeIterator()->Folder(), TGlobalNodes::RootNode());
  EXPECT_FALSE(TGlobalNodes::RootNode()->GetVolume(/*byNumber=*/false));
}

TEST_F(Volumes, OneThatDoesNotExistIsNeitherAddedNorRemoved) {
  EXPECT_FALSE(TNode::GetVolumeNode(kNoSuchVolume, /*add=*/true));
  EXPECT_EQ(TNode::RemoveVolume(ROSPVolumeID()), kStatusNoSuchThing);

  const auto add = [](TPropertyValue url) {
    return TNode::HandleVolumeAdded(
        std::make_shared<TNodeTask>(TGlobalNodes::RootNode(), kTaskAddVolume, prNullProperty,
                                    std::move(url), kNoOptions),
        /*announce=*/false);
  };
  EXPECT_EQ(add({}), kStatusNotFound);
  EXPECT_NE(add(TPropertyValue(URL("missing").get())), kStatusOK);
}

TEST_F(VolumesAsRoot, AMountedOneIsAChildOfItsFolderAndOfTheSuperRoot) {
  const TNodePtr beneath = FolderNode("disk");
  const TNodePtr volume = Mount("disk");
  ASSERT_TRUE(volume);

  EXPECT_NE(volume, beneath);
  EXPECT_EQ(beneath->Validate(), kStatusNoItem);
  EXPECT_EQ(Node("disk"), volume);
  EXPECT_EQ(volume->GetParent(), Node());
  EXPECT_EQ(CountInSuperRoot(volume), 1u);
  EXPECT_EQ(volume->GetVRefNum(), VolumeNumberOf(At("disk")));
  EXPECT_EQ(FileNode("disk/a/b")->GetVolume(/*byNumber=*/false), volume);
  EXPECT_TRUE(fClient.WaitFor(kEventChildAdded, volume));
}

TEST_F(VolumesAsRoot, AnUnmountedOneLeavesWithAllOnIt) {
  const TNodePtr volume = Mount("disk");
  const TNodePtr file = FileNode("disk/a");
  fClient.Observe(volume, kNotifySelf);
  Settle();  // a synchronisation that comes too late finds the folder beneath
  PullOut("disk");

  EXPECT_TRUE(fClient.WaitFor(kEventVolumeChanged, volume));
  EXPECT_TRUE(fClient.WaitFor(kEventChildDeleted, volume));
  EXPECT_EQ(CountInSuperRoot(volume), 0u);
  EXPECT_EQ(volume->Validate(), kStatusNoItem);
  EXPECT_EQ(file->Validate(), kStatusNoItem);
  EXPECT_FALSE(Node("disk")->IsVolume());
}

TEST_F(VolumesAsRoot, ObserversHearOfTheUnmountThoughAListingWasQuicker) {
  const TNodePtr volume = Mount("disk");
  fClient.Observe(volume, kNotifySelf);
  volume->Remove(/*removeStoreProperties=*/false, nullptr);
  PullOut("disk");
  EXPECT_TRUE(fClient.WaitFor(kEventVolumeChanged, volume));
}

TEST_F(VolumesAsRoot, ItsItemsLeaveAlsoWhenItsRootIsRefreshedFirst) {
  File("disk/beneath");
  const TNodePtr volume = Mount("disk");
  const TNodePtr file = FileNode("disk/a");
  Children(volume);
  PullOut("disk");
  volume->HandleSync(kSyncRecordOnly);
  AwaitNotices();

  EXPECT_EQ(file->Validate(), kStatusNoItem);
  EXPECT_EQ(CountInSuperRoot(volume), 0u);
  EXPECT_EQ(Children(Node("disk")), Names{"beneath"});
}

TEST_F(VolumesAsRoot, OneThatIsMountedAgainAtOnceGetsANewNode) {
  TNodePtr volume = Mount("disk");
  for (int round = 0; round < 5; ++round) {
    PullOut("disk");
    const TNodePtr old = std::exchange(volume, Mount("disk"));
    ASSERT_TRUE(volume);
    AwaitNotices();
    EXPECT_EQ(CountInSuperRoot(old), 0u);
    EXPECT_EQ(CountInSuperRoot(volume), 1u);
    EXPECT_EQ(Node("disk"), volume);
  }
}

TEST_F(VolumesAsRoot, OneThatIsMovedStaysInTheSuperRoot) {
  const int16_t number = Mount("here")->GetVRefNum();
  fMountPoints.push_back(MakeFolder("far/there"));
  ASSERT_EQ(mount(At("here").c_str(), At("far/there").c_str(), nullptr, MS_MOVE, nullptr), 0);
  AwaitNotices();

  const TNodePtr volume = TNode::GetVolumeNode(number, /*add=*/false);
  ASSERT_TRUE(volume);
  EXPECT_EQ(volume->Path(), Text(At("far/there")));
  EXPECT_EQ(volume->GetVolumeInfo()->GetMountPoint(), Text(At("far/there")));
  EXPECT_FALSE(Node("here")->IsVolume());
}

TEST_F(VolumesAsRoot, ARefusedUnmountIsAnnouncedAndTakenBack) {
  const TNodePtr volume = Mount("disk");
  const std::ofstream inUse(At("disk/a"));
  fClient.Observe(volume, kNotifySelf);

  EXPECT_EQ(volume->VolumeUnmount(), kStatusOK);
  EXPECT_TRUE(fClient.WaitFor(kEventPropertyChanged, volume, prIsAboutToUnmount));
  EXPECT_TRUE(fClient.WaitFor(kEventPropertyChanged, volume, prIsAboutToUnmount));
  EXPECT_FALSE(volume->GetVolumeInfo()->fUnmountAnnounced);
  EXPECT_EQ(volume->Validate(), kStatusOK);
}

TEST_F(VolumesAsRoot, AnyNodeOnOneEjectsIt) {
  const TNodePtr volume = Mount("disk");
  EXPECT_EQ(FileNode("disk/a")->VolumeEject(), kStatusOK);
  EXPECT_TRUE(fClient.WaitFor(kEventChildDeleted, volume));
  EXPECT_FALSE(Has("disk/a"));
}

TEST_F(VolumesAsRoot, AfterAReopenTheyAreAnnouncedAgain) {
  Mount("disk");
  Close();
  Open();
  const TNodeEventPtr event = fClient.WaitFor(kEventVolumeAdded, "disk");
  ASSERT_TRUE(event);
  EXPECT_EQ(event->GetNode(), Node("disk"));
  AwaitNotices();
  EXPECT_EQ(CountInSuperRoot(Node("disk")), 1u);
  EXPECT_EQ(CountInSuperRoot(TGlobalNodes::BootNode()), 1u);
}

TEST_F(VolumesAsRoot, OneThatLeavesWhileTheLibraryIsClosedIsGoneAfterwards) {
  const TNodePtr observed = Mount("observed");
  fClient.Observe(observed);
  AwaitNotices();
  Close();
  // As a task does that was still waiting at the close.
  MountedVolume mounted;
  const TNodePtr late = TNode::GetVolumeNode(VolumeNumberOf(mounted.Path()), /*add=*/true);
  PullOut("observed");
  mounted.Unmount();

  Open();
  AwaitNotices();
  for (const TNodePtr& volume : {observed, late}) {
    EXPECT_EQ(CountInSuperRoot(volume), 0u) << volume->Name().Str();
    EXPECT_EQ(volume->Validate(), kStatusNoItem) << volume->Name().Str();
  }
}

TEST_F(VolumesAsRoot, OneWhoseQueueIsStuckLeavesAtTheSecondLook) {
  const TNodePtr volume = Mount("disk");
  const HeldQueue held(volume->GetVolumeInfo()->GetSynchingRuvoQueue());
  PullOut("disk");
  QkVolumeObserver::announce(VolumeEvent{}, MountTable::current()->root());
  AdvanceClock(std::chrono::seconds(5));
  EXPECT_TRUE(fClient.WaitFor(kEventChildDeleted, volume));
}

TEST_F(VolumesAsRoot, ANoticeOfChangedPropertiesRefreshesTheRoot) {
  const TNodePtr volume = Mount("disk");
  AwaitNotices();
  const TFSInfo::Ptr before = volume->GetFSInfo();
  std::filesystem::permissions(At("disk"), std::filesystem::perms::owner_all);

  auto& center = QkNotificationCenter::distributed();
  center.post(kFSFileManagerVolumePropertyChanged, nullptr, nullptr);
  EXPECT_EQ(volume->GetFSInfo(), before);
  const TRef<ZvNumber*> number = ZvNumber::with(volume->GetVRefNum());
  center.post(kFSFileManagerVolumePropertyChanged, nullptr,
              ZvDictionary::with({{kVolumeRefNumKey, number.get()}}).get());
  EXPECT_NE(volume->GetFSInfo(), before);
}

TEST_F(VolumesAsRoot, ObserversHearWhenTheReclaimableSpaceIsKnown) {
  const TNodePtr volume = Mount("disk");
  fClient.Observe(volume, kNotifySelf);
  TFSVolumeInfo::UpdateReusableSpaceOnVolumes();
  EXPECT_TRUE(fClient.WaitFor(kEventPropertyChanged, volume, prReclaimableSpace));
  EXPECT_TRUE(fClient.WaitFor(kEventPropertyChanged, volume, prFreeSpace));
}

TEST_F(VolumesAsRoot, AServerIsNotLocalAndLeavesLikeAnyOther) {
  std::optional<FileServer> server(std::in_place, MakeFolder("server"), FileServer::kRemote);
  if (!server->IsMounted()) GTEST_SKIP() << "no program may play a disk";
  ASSERT_TRUE(fClient.WaitFor(kEventVolumeAdded, "server"));
  const TNodePtr volume = Node("server");
  EXPECT_EQ(Children(volume), Names{"folder"});
  const TNodePtr folder = Node("server/folder");
  EXPECT_FALSE(folder->IsLocalVolume());
  EXPECT_TRUE(folder->VolumeIsUnmountable());
  EXPECT_EQ(folder->GetVolume(/*byNumber=*/true), volume);
  TNodePtr trash;
  EXPECT_EQ(folder->FindFolder(kTrashFolderType, /*create=*/true, trash), kStatusNoItem);

  server.reset();
  EXPECT_TRUE(fClient.WaitFor(kEventChildDeleted, volume));
  EXPECT_EQ(folder->Validate(), kStatusNoItem);
}

class FirstOpenAsRoot : public VolumeTest {
 protected:
  void SetUp() override {
    if (!gMountsArePrivate) GTEST_SKIP() << "only root may mount";
  }
};

TEST_F(FirstOpenAsRoot, VolumesThatAreThereComeQuietly) {
  const MountedVolume mounted;
  Open();
  fClient.Observe(TGlobalNodes::RootNode());
  AwaitNotices();
  EXPECT_TRUE(TNode::GetVolumeNode(VolumeNumberOf(mounted.Path()), /*add=*/false));
  EXPECT_THAT(fClient.Take(), Not(Contains(Field(&SeenEvent::kind, kEventVolumeAdded))));
}

TEST_F(FirstOpenAsRoot, TheVolumeOfTheHomeFolderNeverLeaves) {
  const MountedVolume mounted;
  setenv("HOME", mounted.Path().c_str(), 1);
  Open();
  AwaitNotices();
  const TNodePtr home = TGlobalNodes::HomeNode();
  EXPECT_FALSE(home->IsUnmountableVolume());

  fClient.Observe(home, kNotifySelf);
  TNode::QkVolumeObserverCallback(kVolumeUnmounted, URL(mounted.Path()).get(), "home"_qk);
  EXPECT_THAT(fClient.Take(), Not(Contains(Field(&SeenEvent::kind, kEventVolumeChanged))));
}

}  // namespace
