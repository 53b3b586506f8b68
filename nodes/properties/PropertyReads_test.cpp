/*
 * Checks what a node answers when a property is read, which reads leave work to a task, and which
 * events follow. Typically a test makes a file and its node, calls Listen, asks, lets Settle
 * finish the queued work and compares what Announced returns. Listen has to come before the step
 * whose events matter, because it throws away what the client has seen so far. ValueOf and Get ask
 * without the fixture's request, while Ask passes it along and keeps in fIsQueued whether a task
 * was posted.
 */
#include "fsinfo/cloud/SablewickFlags.h"
#include "fsinfo/providers/DeviceOperations.h"
#include "nodes/children/ChildrenList.h"
#include "nodes/globals/GlobalNodes.h"
#include "nodes/properties/PropertyTest.h"
#include "nodes/sync/SyncOptions.h"
#include "platform/metadata/MetadataItem.h"
#include "tamsket/InlineProgress.h"

namespace {

using testing::Contains;
using testing::ElementsAre;
using testing::IsEmpty;
using testing::Pair;

class PropertyReadsTest : public PropertyTest {
 protected:
  // As a fast listing makes it: of the name alone.
  TNodePtr UnfetchedNode(const std::string& name, const std::string& text = "") const {
    File(name, text);
    return TNode::CreateNode(Node(), NeverFetched(name));
  }
  template <class T>
  std::pair<T, int32_t> Ask(const TNodePtr& node, Property code,
                            NodeRequestOptions options = kNoOptions) {
    T value = {};
    TPropertyReference reference(&value);
    const int32_t status =
        node->GetProperty(code, reference, fRequest->AsHandle(), options, &fIsQueued);
    return {value, status};
  }

  // Overwritten by each Ask, so a check belongs directly after the call that it is about.
  bool fIsQueued = false;
};

TEST_F(PropertyReadsTest, TheNodeAnswersSomeCodesItself) {
  const TNodePtr node = FileNode("a:b.txt");
  EXPECT_EQ(ValueOf<TString>(node, prName), "a/b.txt");
  EXPECT_EQ(ValueOf<TString>(node, prKind), ValueOf<TString>(node, prKindWithoutPlatform));
  EXPECT_TRUE(ValueOf<bool>(node, prIsVisible));
  EXPECT_FALSE(ValueOf<bool>(FileNode(".hidden"), prIsVisible));
  EXPECT_FALSE(ValueOf<TRef<ZvObject*>>(node, prOriginatorInfo));
  // The code is known here but holds a string, so the type is refused. An unknown code has a
  // status of its own.
  EXPECT_EQ(Get<bool>(node, prName).second, kStatusWrongType);
  EXPECT_EQ(Get<bool>(node, "none"_4cc).second, kStatusNoProperty);
}

TEST_F(PropertyReadsTest, WithoutARequestAMissingValueIsFetchedAtOnce) {
  EXPECT_EQ(ValueOf<int64_t>(UnfetchedNode("a", "12345"), prLogicalSize), 5);
  const TNodePtr node = UnfetchedNode("b");
  EXPECT_EQ(ValueOf<QkAbsoluteTime>(node, prModificationDate), Record("b")->GetModificationDate());
  File("f/a", "123");
  File("f/sub/b", "1234");
  // A folder's size is that of everything below it: 3 bytes of f/a and 4 of f/sub/b.
  EXPECT_EQ(ValueOf<int64_t>(Node("f"), prLogicalSize), 7);
}

TEST_F(PropertyReadsTest, WithARequestATaskFetchesAndAnnouncesIt) {
  const TNodePtr node = UnfetchedNode("a", "12345");
  Listen(node);
  // The status says no more than that the request was accepted. That the size is still missing
  // shows in fIsQueued, so a caller has to look at both.
  EXPECT_EQ(Ask<int64_t>(node, prLogicalSize).second, kStatusOK);
  EXPECT_TRUE(fIsQueued);
  Settle();
  EXPECT_EQ(fRequest->GetTask()->Status(), kStatusOK);
  EXPECT_THAT(Announced(), Contains(prLogicalSize));
  EXPECT_THAT(Ask<int64_t>(node, prLogicalSize), Pair(5, kStatusOK));
  EXPECT_FALSE(fIsQueued);
}

TEST_F(PropertyReadsTest, TheKindThatWasAskedForIsAnnounced) {
  const TNodePtr node = FileNode("no extension", "%PDF-1.4\n");
  Listen(node);
  Ask<TString>(node, prKind);
  ASSERT_TRUE(fIsQueued);
  Settle();
  // An observer that asked for prKind has to listen for this code instead, since the two are
  // announced as one.
  EXPECT_THAT(Announced(), Contains(prKindWithoutPlatform));
}

// Most files have no such date, and then give that of their last change.
TEST_F(PropertyReadsTest, WhoWaitsForTheDateOfLastUseHearsThatThereIsNone) {
  const TNodePtr node = FileNode("a");
  Listen(node);
  Ask<QkAbsoluteTime>(node, prLastUsedDate);
  ASSERT_TRUE(fIsQueued);
  Settle();
  // One event comes although the first answer stands. Without it a caller that waits could not
  // tell a final date from one still being fetched.
  EXPECT_THAT(Announced(), ElementsAre(prLastUsedDate));
  EXPECT_THAT(Ask<QkAbsoluteTime>(node, prLastUsedDate),
              Pair(node->GetFSInfo()->GetModificationDate(), kStatusOK));
  EXPECT_FALSE(fIsQueued);
}

TEST_F(PropertyReadsTest, AnyFolderGivesAndAnnouncesTheSpaceOfItsVolume) {
  for (const TNodePtr& folder : {FolderNode("f"), TNode::GetSuperRootNode()}) {
    Listen(folder);
    for (const Property code : {prCapacity, prFreeSpace, prReclaimableSpace}) {
      // The three figures belong to the same volume and are fetched together, so without this the
      // second code would already be known and no task would be queued.
      folder->GetVolumeInfo()->InvalidateFeeSpaceAndCapacityOfContainer();
      Ask<int64_t>(folder, code);
      EXPECT_TRUE(fIsQueued);
      Settle();
      EXPECT_THAT(Announced(), ElementsAre(code));
      Ask<int64_t>(folder, code);
      EXPECT_FALSE(fIsQueued);
    }
  }
}

TEST_F(PropertyReadsTest, AFolderIsSizedInTheBackground) {
  File("f/a", "123");
  const TNodePtr folder = Node("f");
  fClient.Observe(folder, kNotifyDeepChildren);
  Settle();
  EXPECT_EQ(Ask<int64_t>(folder, prLogicalSize).second, kStatusOK);
  ASSERT_TRUE(fClient.WaitFor(kEventPropertyChanged, folder, prLogicalSize));
  EXPECT_THAT(Ask<int64_t>(folder, prLogicalSize), Pair(3, kStatusOK));
}

TEST_F(PropertyReadsTest, WhoWantsOnlyWhatIsKnownGetsAGuessOrPendingAndNoTask) {
  const TNodePtr node = UnfetchedNode("a", "12345");
  // A size has a value that means unknown, so the read can succeed with it. Tags have no such
  // value, and the status has to say that they are pending.
  EXPECT_THAT(Ask<int64_t>(node, prLogicalSize, kOnlyWhatIsKnown), Pair(kSizeUnknown, kStatusOK));
  EXPECT_EQ(Ask<TRef<QkArrayRef>>(node, prWayfenTagAndAttrs, kOnlyWhatIsKnown).second,
            kStatusPending);
  EXPECT_FALSE(fRequest->GetTask());
}

TEST_F(PropertyReadsTest, ADisplayNameIsNeverWaitedFor) {
  const TNodePtr node = UnfetchedNode("a");
  EXPECT_EQ(ValueOf<TString>(node, prDisplayName), "a");
  Settle();
  EXPECT_TRUE(node->GetFSInfo()->Has(RecordFlag::kNeverFetched));
  EXPECT_THAT(Ask<TString>(node, prDisplayName), Pair("a", kStatusOK));
  EXPECT_FALSE(fIsQueued);
  Settle();
  // The read with a request was answered at once as well, but it also set off a fetch in the
  // background, which has finished by now.
  EXPECT_TRUE(node->GetFSInfo()->Has(RecordFlag::kLaunchPropertiesFetched));
}

TEST_F(PropertyReadsTest, WithoutAStoreATaskIsPostedAllTheSame) {
  // An error status does not rule out a task, so a caller must still look at fIsQueued before it
  // gives up.
  EXPECT_EQ(Ask<int64_t>(FileNode("f/a"), prCachedLogicalSize).second, kStatusNoStore);
  EXPECT_TRUE(fIsQueued);
}

TEST_F(PropertyReadsTest, ReadingThePackagesSizeIsRemembered) {
  const TNodePtr package = FolderNode("Tool.app");
  const TNodePtr folder = FolderNode("f");
  for (const TNodePtr& node : {package, folder})
    Get<int64_t>(node, prLogicalSize, kOnlyWhatIsKnown);
  EXPECT_TRUE(package->Has(NodeFlag::kPackageSizesWanted));
  EXPECT_FALSE(folder->Has(NodeFlag::kPackageSizesWanted));
}

TEST_F(PropertyReadsTest, AVolumeHasTheSizeOfWhatIsUsed) {
  const TNodePtr boot = TGlobalNodes::BootNode();
  const int64_t used = ValueOf<int64_t>(boot, prPhysicalSize);
  EXPECT_GT(used, 0);
  EXPECT_EQ(used, boot->GetVolumeInfo()->VolumeSize());

  const TNodePtr withoutVolume = TNode::CreateNode({}, boot->GetFSInfo());
  // With no volume to ask there is no size to work out. The answer differs from kSizeUnknown,
  // which an unfetched file gives.
  withoutVolume->SetVolumeInfo(nullptr);
  EXPECT_THAT(Get<int64_t>(withoutVolume, prLogicalSize, kOnlyWhatIsKnown),
              Pair(kSizeUnavailable, kStatusPending));
}

TEST_F(PropertyReadsTest, AnObservedFolderCountsTheChildrenThatItHas) {
  File("f/a");
  File("f/b");
  const TNodePtr folder = Node("f");
  fClient.Observe(folder);
  ASSERT_TRUE(fClient.WaitFor(kEventSyncCompleted));
  Settle();
  EXPECT_EQ(Get<int64_t>(folder, prChildCount, kCountKnownChildren).first, 2);
  // The files stay on disk while the list is emptied, which tells the two counts apart:
  // kCountKnownChildren finds 0 in the list, the plain read still finds 2.
  folder->GetChildrenList()->Clear();
  EXPECT_EQ(Get<int64_t>(folder, prChildCount, kCountKnownChildren).first, 0);
  EXPECT_EQ(Get<int64_t>(folder, prChildCount).first, 2);
}

TEST_F(PropertyReadsTest, ACopyInProgressShowsTheValuesOfItsSource) {
  const TNodePtr source = FileNode("source.txt", "12345");
  // The source has no date of last use, so this date answers for it, and the copy shows 1000 for
  // prLastUsedDate below.
  Put<QkAbsoluteTime>(source, prModificationDate, 1000);
  const TNodePtr copy = FileNode("copy");
  copy->AddTemporaryProperties(source);
  // The copy's own record now says 1 byte. The reads below still give the source's 5, until the
  // temporary properties are removed.
  File("copy", "1");
  Sync(copy);
  EXPECT_EQ(ValueOf<int64_t>(copy, prLogicalSize), 5);
  EXPECT_EQ(ValueOf<QkAbsoluteTime>(copy, prLastUsedDate), 1000);
  EXPECT_EQ(ValueOf<TRef<IconRef>>(copy, prIconRef), ValueOf<TRef<IconRef>>(source, prIconRef));
  EXPECT_EQ(Get<TString>(copy, prLogicalSize).second, kStatusWrongType);

  copy->RemoveTemporaryProperties();
  EXPECT_EQ(ValueOf<int64_t>(copy, prLogicalSize), 1);
}

TEST_F(PropertyReadsTest, ANodeDoesNotInheritTheSnapshotOfOneThatDied) {
  const TNodePtr source = FileNode("source", "12345");
  const TFSInfo::Ptr record = FileRecord("a", "1");
  for (int i = 0; i < 10; ++i) {
    const TNodePtr node = TNode::CreateNode(Node(), record);
    EXPECT_EQ(ValueOf<int64_t>(node, prLogicalSize), 1);
    // The node dies at the end of the round with its snapshot attached. If a later node could pick
    // that up, for instance by getting the same address, it would read 5 instead of 1.
    node->AddTemporaryProperties(source);
  }
}

TEST_F(PropertyReadsTest, AnItemThatIsBeingWrittenTellsHowFarItIs) {
  const TNodePtr node = FileNode("a");
  EXPECT_FALSE(ValueOf<TRef<QkDictionaryRef>>(node, prInlineProgress));
  node->GetFSInfo()->Set(RecordFlag::kShowsProgress);
  // A whole number goes in, and the dictionary gives it as 25.0 without scaling it to a fraction.
  node->GetFSInfo()->Store(&TFSInfoOverflow::operationPercentage, 25);
  const auto progress = ValueOf<TRef<QkDictionaryRef>>(node, prInlineProgress);
  ASSERT_TRUE(progress);
  const auto has = [&](QkStringRef key, QkTypeRef value) {
    return QkEqual(progress->objectForKey(key), value);
  };
  EXPECT_TRUE(has(kNodeInlineProgressPercentageDoneKey, ZvNumber::with(25.0).get()));
  EXPECT_TRUE(has(kNodeInlineProgressStateKey, ZvNumber::with(kNodeInlineProgressRunning).get()));
  EXPECT_TRUE(has(kNodeInlineProgressOperationTypeKey, kNodeInlineProgressCopyOperation));
}

TEST_F(PropertyReadsTest, ADeviceShowsTheProgressOfItsOperation) {
  const TRef<DruvDevice*> device = DruvDevice::with({"phone", "Phone"});
  const TNodePtr node = TNode::CreateNode({}, std::make_shared<TFSInfo>(device.get()));
  const auto shows = [&](QkStringRef key, auto number) {
    const auto shown = ValueOf<TRef<QkDictionaryRef>>(node, prInlineProgress);
    return shown && QkEqual(shown->objectForKey(key), ZvNumber::with(number).get());
  };
  const TRef<ZvProgress*> progress = ZvProgress::withTotalUnitCount(8);
  // 2 of 8 units are 25 percent.
  progress->setCompletedUnitCount(2);
  TDeviceOperations::AddOperation(device.get(), /*cancellable=*/true, progress.get());
  EXPECT_TRUE(shows(kNodeInlineProgressPercentageDoneKey, 25.0));
  EXPECT_TRUE(shows(kNodeInlineProgressStateKey, kNodeInlineProgressRunning));
  // Cancelling does not take the operation from the device. It is shown as ended until
  // RemoveOperation is called.
  progress->cancel();
  EXPECT_TRUE(shows(kNodeInlineProgressStateKey, kNodeInlineProgressEnded));
  TDeviceOperations::RemoveOperation(device.get());
  EXPECT_FALSE(node->CopyInlineProgress());
}

TEST_F(PropertyReadsTest, TheMainThreadDoesNotFetchTheCloudStateUnlessItInsists) {
  const auto read = [](const TNodePtr& node, NodeRequestOptions options) {
    VKSablewickFlags state{};
    TPropertyReference reference(&state);
    const int32_t status = node->GetProperty(prUbiquityStatus, reference, options);
    return std::pair(state, status);
  };
  const TNodePtr node = FileNode("a");
  Listen(node);
  EXPECT_EQ(read(node, kNoOptions).second, kStatusNotFetched);
  EXPECT_THAT(Announced(), IsEmpty());
  node->Set(NodeFlag::kTransferring);
  EXPECT_THAT(read(node, kFetchNow), Pair(kCloudTransferring, kStatusOK));
  EXPECT_THAT(Announced(), ElementsAre(prUbiquityStatus));
  // OffMainThread joins its thread before it returns, so the expectation inside has run when the
  // test ends.
  OffMainThread([&] { EXPECT_EQ(read(FileNode("b"), kNoOptions).second, kStatusOK); });
}

TEST_F(PropertyReadsTest, MetadataAttributesComeAtOnceOrByEvent) {
  const TNodePtr node = FileNode("a");
  PwItemSetAttribute(PwItemCreateWithURL(URL("a").get()).get(), kPwItemWayfenComment, "text"_qk);
  Listen(node);
  TRef<ZvObject*> value;
  EXPECT_EQ(node->CopyPwAttribute(nullptr, value, nullptr, kNoOptions), kStatusNoValue);
  EXPECT_EQ(node->CopyPwAttribute(kPwItemWayfenComment, value, nullptr, kNoOptions), kStatusOK);
  EXPECT_TRUE(QkEqual(value.get(), "text"_qk));

  const TRef<ZvArray*> names = ZvArray::with({kPwItemWayfenComment});
  TRef<QkArrayRef> values;
  EXPECT_EQ(node->CopyPwAttributes(names.get(), values, fRequest->AsHandle(), kNoOptions),
            kStatusOK);
  // With a request the call succeeds empty-handed, and the attributes follow as an event. Without
  // one, as above, the value is there on return.
  EXPECT_FALSE(values);
  EXPECT_TRUE(fClient.WaitFor(kEventMetadataAttributes));
}

TEST_F(PropertyReadsTest, OnlyPropertiesThatHaveASourceAreRefreshed) {
  const TNodePtr node = FileNode("a");
  Listen(node);
  EXPECT_EQ(node->UpdatePropertySynchronous(prName, kNoOptions, /*notifyAlways=*/true),
            kStatusNoProperty);
  // A plain file has no version, so nothing differs and nobody is told. The same call with
  // notifyAlways announces the code all the same.
  node->UpdatePropertySynchronous(prShortVersion, kNoOptions, /*notifyAlways=*/false);
  EXPECT_THAT(Announced(), IsEmpty());
  node->UpdatePropertySynchronous(prShortVersion, kNoOptions, /*notifyAlways=*/true);
  EXPECT_THAT(Announced(), ElementsAre(prShortVersion));
  SetMode("a", 0400);
  node->UpdatePropertySynchronous(prPermissions, kNoOptions, /*notifyAlways=*/false);
  EXPECT_THAT(Announced(), Contains(prPermissions));
}

TEST_F(PropertyReadsTest, ASymlinkIsFollowedOnceToLearnWhetherItLeadsToAFolder) {
  MakeFolder("f");
  for (const std::string target : {"f", "nowhere"}) {
    MakeLink("to " + target, target);
    const TNodePtr link = TNode::CreateNode(Node(), Record("to " + target));
    Listen(link);
    // Both links announce, for different reasons: the one to f because following it succeeded, the
    // other because it stops counting as a link to a folder.
    link->UpdatePropertySynchronous(prIsFolder, kNoOptions, /*notifyAlways=*/false);
    EXPECT_EQ(link->GetAliasTarget(), Node(target));
    EXPECT_THAT(Announced(), Contains(prIsFolder));
    // Nothing is new the second time: f is already resolved and is not followed again, and the
    // broken link keeps the answer that it got.
    link->UpdatePropertySynchronous(prIsFolder, kNoOptions, /*notifyAlways=*/false);
    EXPECT_THAT(Announced(), IsEmpty());
    link->ClearAliasTarget(/*notify=*/false);
  }
}

}  // namespace
