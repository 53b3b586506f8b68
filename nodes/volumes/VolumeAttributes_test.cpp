#include "nodes/OperationLock.h"
#include "nodes/volumes/VolumeTest.h"

namespace {

using VolumeQuestions = GraphTest;
using VolumeQuestionsAsRoot = VolumeTest;

using Answer = std::pair<VolumeAttributes, int32_t>;

Answer Ask(const TNodePtr& node, VolumeAttributes attributes) {
  const int32_t status = node->VolumeIs(attributes);
  return {attributes, status};
}

TNodePtr Virtual(FSInfoVirtualType kind) {
  return TNode::CreateNode({}, std::make_shared<TFSInfo>(kind, "name", nullptr, TCatalogInfo{}));
}

TEST_F(VolumeQuestions, TheBootVolumeStays) {
  const TNodePtr boot = TGlobalNodes::BootNode();
  const VolumeAttributes leaves = kVolumeAttributeUnmountable | kVolumeAttributeEjectable;
  EXPECT_EQ(Ask(boot, leaves | kVolumeAttributeBoot), Answer(kVolumeAttributeBoot, kStatusOK));
  EXPECT_EQ(Ask(Node("/etc"), leaves), Answer(0, kStatusOK));
  EXPECT_FALSE(TGlobalNodes::HomeNode()->IsUnmountableVolume());
}

TEST_F(VolumeQuestions, VirtualNodesAnswerByTheirKind) {
  using enum FSInfoVirtualType;
  constexpr VolumeAttributes kLocal = kVolumeAttributeLocal;
  constexpr VolumeAttributes kReadOnly = kVolumeAttributeReadOnly;
  constexpr VolumeAttributes kAsked = kLocal | kReadOnly | kVolumeAttributeEjectable;

  EXPECT_EQ(Ask(Virtual(CloudLibrary), kAsked), Answer(kLocal | kReadOnly, kStatusOK));
  EXPECT_EQ(Ask(Virtual(MediaDevices), kAsked), Answer(kReadOnly, kStatusOK));
  EXPECT_EQ(Ask(Virtual(ProviderDomain), kAsked), Answer(kLocal, kStatusOK));
  EXPECT_EQ(Ask(Virtual(Computer), kAsked), Answer(0, kStatusNoValue));
  EXPECT_EQ(Ask(Virtual(Computer), kVolumeAttributeNetworkRemoteDisk), Answer(0, kStatusOK));
  EXPECT_EQ(Ask(Virtual(UnresolvedAlias), kVolumeAttributeBoot), Answer(0, kStatusNoValue));
}

TEST_F(VolumeQuestions, WithoutAVolumeRecordTheWordStaysAsItWasAsked) {
  const TNodePtr node = FileNode("a");
  node->SetVolumeInfo(nullptr);
  EXPECT_EQ(Ask(node, kVolumeAttributeDiskImage),
            Answer(kVolumeAttributeDiskImage, kStatusNoValue));
  EXPECT_EQ(Ask(node, kVolumeAttributeLocal | kVolumeAttributeReadOnly),
            Answer(kVolumeAttributeLocal, kStatusOK));
}

TEST_F(VolumeQuestions, ANodeWithoutAVolumeHasNoneToEjectOrUnmount) {
  const TNodePtr cutOff = FileNode("a");
  cutOff->RemoveSelf(nullptr);
  EXPECT_EQ(cutOff->VolumeEject(), kStatusOK);
  EXPECT_EQ(cutOff->VolumeUnmount(), kStatusNoItem);
}

TEST_F(VolumeQuestionsAsRoot, AVolumeAnswersWhatIsAskedAndNoMore) {
  constexpr VolumeAttributes kHold = kVolumeAttributeLocal | kVolumeAttributeUnmountable |
                                     kVolumeAttributeReadOnly | kVolumeAttributeReportsChanges;
  const TNodePtr volume = Mount("disk", MS_RDONLY);
  EXPECT_EQ(Ask(volume, kHold | kVolumeAttributeBoot | kVolumeAttributeDiskImage),
            Answer(kHold, kStatusOK));
  EXPECT_EQ(Ask(volume, kVolumeAttributeLocal | kVolumeAttributeBackupImage),
            Answer(kVolumeAttributeLocal, kStatusNoValue));
  ASSERT_EQ(mount(nullptr, At("disk").c_str(), nullptr, MS_REMOUNT, nullptr), 0);
  EXPECT_EQ(Ask(volume, kVolumeAttributeReadOnly), Answer(0, kStatusOK));
}

TEST_F(VolumeQuestionsAsRoot, OneThatAnOperationHoldsRefusesToLeave) {
  const TNodePtr volume = Mount("disk");
  File("disk/a");
  Settle();
  TOperationLockMonitor().Add(Node("disk/a"), LockKind::Read, nullptr);
  EXPECT_EQ(volume->VolumeEject(), kStatusLockRefused);
  EXPECT_EQ(volume->VolumeUnmount(), kStatusNoItem);
  EXPECT_TRUE(Has("disk/a"));
  TOperationLockMonitor().Remove(Node("disk/a"), LockKind::Read);
}

}  // namespace
