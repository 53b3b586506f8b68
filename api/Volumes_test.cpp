/*
 * Tests the volume calls on three sorts of subject: built-in nodes with known answers, handles
 * that lead to no volume, and file systems mounted for the purpose. The first two need only a
 * client, while the last needs the right to mount. ExpectItLeaves does the work for ejecting and
 * unmounting: it mounts, calls the given function on a file inside, and checks that the file is
 * out of sight.
 */
#include "tamsket/Volumes.h"

#include "api/ClientTest.h"
#include "events/tasks/NodeRequest.h"
#include "nodes/volumes/VolumeTest.h"
#include "tamsket/Legacy.h"

namespace {

using VolumeCalls = ClientTest;

// Each row holds a predicate and its answers for the boot volume, the providers and the libraries.
// Access lists on the boot volume depend on the machine, so that one answer is taken from the node
// itself.
TEST_F(VolumeCalls, EachPredicateAsksItsOwnQuestion) {
  const TNodePtr boot = TGlobalNodes::BootNode();
  struct Case {
    bool (*question)(NodeRef node);
    bool ofBoot, ofProviders, ofLibraries;
  };
  for (const auto& [question, ofBoot, ofProviders, ofLibraries] : std::to_array<Case>({
           {VolumeIsLocal, true, false, true},
           {VolumeIsEjectable, false, false, false},
           {VolumeIsUnmountable, false, false, false},
           {VolumeHasNoVolumeSizes, false, true, true},
           {VolumeIsReadOnly, false, true, true},
           {VolumeSupportsACLs, boot->VolumeSupportsACLs(), false, false},
       })) {
    EXPECT_EQ(question(HandleOf(boot).get()), ofBoot);
    EXPECT_EQ(question(HandleOf(TGlobalNodes::AllProvidersNode()).get()), ofProviders);
    EXPECT_EQ(question(HandleOf(TGlobalNodes::OstrelLibrariesContainerNode()).get()), ofLibraries);
  }
}

TEST_F(VolumeCalls, TellTheVolumeAndItsTrash) {
  const auto boot = HandleOf(TGlobalNodes::BootNode());
  const auto file = HandleOf(Node("/etc/passwd"));
  // Relies on /etc lying on the boot volume. TAutoRef takes over the reference that the call
  // returns.
  EXPECT_EQ(TAutoRef(NodeCopyVolume(file.get())), boot);
  EXPECT_TRUE(NodeOnSamePhysicalDevice(file.get(), boot.get()));

  const TRef<QkStringRef> trash = TAutoRef(VolumeCopyTrashPath(file.get(), /*create=*/true));
  ASSERT_TRUE(trash);
  EXPECT_TRUE(std::filesystem::is_directory(trash->utf8()));

  // Starts as something other than null, so the check below proves that the call resets it.
  QkStringRef group = trash.get();
  EXPECT_EQ(VolumeCopyVolumeGroupIdentifier(file.get(), &group), kStatusOK);
  EXPECT_EQ(group, nullptr);
}

TEST_F(VolumeCalls, RefuseWhatHasNoVolume) {
  const auto computer = HandleOf(TGlobalNodes::RootNode());
  const auto removed = RemovedHandle();
  // A real object that is not a node, so the refusal has to come from a check of its kind and not
  // from a check for null.
  const NodeRef noNode = reinterpret_cast<NodeRef>(kQkBooleanTrue);
  VolumeAttributes attributes = kVolumeAttributeLocal;
  // With both arguments bad, the missing pointer is reported and not the handle.
  EXPECT_EQ(VolumeIs(noNode, nullptr), kStatusNoValue);
  EXPECT_EQ(VolumeIs(noNode, &attributes), kStatusNoItem);

  struct Case {
    NodeRef node;
    VKStatus expected;
  };
  for (const auto& [node, expected] : std::to_array<Case>({
           {nullptr, kStatusNoValue},
           {noNode, kStatusNoItem},
           {removed.get(), kStatusNoItem},
           {computer.get(), kStatusNoValue},
       })) {
    EXPECT_EQ(NodeVolumeEject(node, nullptr, nullptr), expected);
    EXPECT_EQ(NodeVolumeUnmount(node, nullptr, nullptr), expected);
    EXPECT_FALSE(NodeCopyVolume(node));
    EXPECT_FALSE(NodeOnSamePhysicalDevice(node, Handle().get()));
  }
  // Equal handles usually count as the same device, but not when both are null.
  EXPECT_FALSE(NodeOnSamePhysicalDevice(nullptr, nullptr));
  EXPECT_FALSE(VolumeCopyTrashPath(noNode, /*create=*/true));
  QkStringRef group = nullptr;
  EXPECT_EQ(VolumeCopyVolumeGroupIdentifier(noNode, &group), kStatusNoSuchThing);
  EXPECT_EQ(VolumeCopyVolumeGroupIdentifier(noNode, nullptr), kStatusNoValue);
}

// -- Leaving

class VolumeCallsAsRoot : public VolumeTest {
 protected:
  using Leave = VKStatus (*)(NodeRef node, const void* reserved, NodeRequestRef request);

  void ExpectItLeaves(Leave leave, NodeRequestRef request) {
    fMountPoints.push_back(MakeFolder("disk"));
    // A failed ASSERT leaves only this function; the calling test goes on with its next line.
    ASSERT_EQ(mount("memory", At("disk").c_str(), "tmpfs", 0, "size=4m"), 0);
    AwaitNotices();  // a client would hear of it only after seconds, since this is done again
    // The call gets a file in the volume, not the volume itself, so it must find the volume on its
    // own.
    const TRef<NodeRef> file = TAutoRef(FileNode("disk/a").CopyAsNodeRef());
    EXPECT_EQ(leave(file.get(), nullptr, request), kStatusOK);
    // With a request, the call may return before the volume has left, so the task must finish
    // before the check.
    if (request) Settle();
    // After unmounting, the path leads to the empty folder beneath, where there is no such file.
    EXPECT_FALSE(Has("disk/a"));
  }
};

TEST_F(VolumeCallsAsRoot, HaveAVolumeLeaveAtOnceOrByATask) {
  const auto request = TNodeRequest::Make(/*notifier=*/nullptr);
  for (const Leave leave : {NodeVolumeEject, NodeVolumeUnmount}) {
    ExpectItLeaves(leave, nullptr);
    ExpectItLeaves(leave, request->AsHandle());
    // The status that the call returned says only that the task was accepted; this one is the
    // result of the leaving.
    EXPECT_EQ(request->GetTask()->Status(), kStatusOK);
  }
  // Adapts a function of one parameter to the type `Leave` and drops the request. Passing a
  // request to ExpectItLeaves here only makes it settle before it looks, while the unmounting
  // below must be done on return.
  const auto eject = [](NodeRef node, const void*, NodeRequestRef) { return VolumeEject(node); };
  ExpectItLeaves(eject, request->AsHandle());
  const auto unmount = [](NodeRef node, const void*, NodeRequestRef) {
    return VolumeUnmount(node);
  };
  ExpectItLeaves(unmount, nullptr);
}

TEST_F(VolumeCallsAsRoot, TellTwoDisksApart) {
  const TRef<NodeRef> one = TAutoRef(Mount("one").CopyAsNodeRef());
  const TRef<NodeRef> other = TAutoRef(Mount("other").CopyAsNodeRef());
  const TRef<NodeRef> file = TAutoRef(FileNode("one/a").CopyAsNodeRef());
  // A volume and a file on it count as one device; two separate mounts do not.
  EXPECT_TRUE(NodeOnSamePhysicalDevice(one.get(), file.get()));
  EXPECT_FALSE(NodeOnSamePhysicalDevice(one.get(), other.get()));
}

}  // namespace
