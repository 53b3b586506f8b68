#include "tamsket/Operations.h"

#include <thread>

#include "api/ClientTest.h"
#include "api/OperationsClient.h"
#include "operations/OperationMaker.h"
#include "operations/OperationTest.h"
#include "services/Services.h"

namespace {

// The operations are scripted ones, for any type but none.
class Operations : public ClientTest {
 protected:
  void SetUp() override {
    ClientTest::SetUp();
    gOperationMaker = [](OperationType type, const OperationSelector& selector, const TString&,
                         OperationOptions options) -> TRef<TOperation*> {
      if (type == kOperationNone) return nullptr;
      const TRef<ScriptedOperation*> made = ScriptedOperation::Make(
          selector, [](auto& hook, auto& record) { return sScript(hook, record); }, options);
      made->fConflict = sConflict;
      sMade = made;
      return TRef<TOperation*>(made.get());
    };
    fFile = FileHandle("a");
    fRecord.source = fFile.get();
    fRecord.requestedOperation = kOperationCopy;
  }
  ~Operations() override {
    gOperationMaker = nullptr;
    sScript = kDoNothing;
    sConflict = kConflictNone;
    sMade = nullptr;
  }

  OperationRef Start() {
    OperationRef operation = nullptr;
    const VKBlock completion{[](void* end) { static_cast<std::binary_semaphore*>(end)->release(); },
                             {&fEnd, nullptr, nullptr}};
    VKOperationHandlers handlers = {};
    handlers.completion = &completion;
    EXPECT_EQ(NodeVKCreateOperation(&fSelector, &operation, &handlers, nullptr, nullptr,
                                    kOperationNoOptions),
              kStatusOK);
    return operation;
  }
  static VKStatus StatusOf(OperationRef operation) {
    VKStatus status = 1;
    EXPECT_EQ(NodeGetStatus(operation, &status), kStatusOK);
    return status;
  }

  static constexpr auto kDoNothing = [](const std::string&, const TOperation::Record&) {
    return kStatusOK;
  };
  static inline ScriptedOperation::Script& sScript = *new ScriptedOperation::Script(kDoNothing);
  static inline OperationConflict sConflict = kConflictNone;
  static inline TRef<ScriptedOperation*>& sMade = *new TRef<ScriptedOperation*>;

  TRef<NodeRef> fFile;
  OperationRecord fRecord = {};
  OperationIterator fIterator = {&fRecord,
                                 [](void* record) { return static_cast<OperationRecord*>(record); },
                                 [](void*) -> OperationRecord* { return nullptr; }};
  OperationOptionsBlock fOptions = {};
  OperationSelector fSelector = {&fIterator, &fOptions};
  std::binary_semaphore fEnd{0};
};

TEST_F(Operations, TwoOfAClientInCRunAtOnceAndLeaveNothing) {
  std::atomic<int> replaced = 0;
  std::atomic<int> begun = 0;
  sScript = [&](const std::string& hook, const TOperation::Record& record) {
    if (hook == "check destination") {  // until both are there
      for (++begun; begun < 2;) std::this_thread::yield();
    }
    if (hook == "perform" && record->GetResolution() == kResolutionReplace) ++replaced;
    return kStatusOK;
  };
  sConflict = kConflictNameTaken;
  const TRef<NodeRef> folder = FolderHandle("to");
  const TRef<NodeRef> other = FileHandle("b");
  EXPECT_EQ(CopyBothAtOnce(fFile.get(), other.get(), folder.get()), 0);
  EXPECT_EQ(replaced, 2);
}

TEST_F(Operations, AreSteeredUntilTheirEnd) {
  std::binary_semaphore goesOn{0};
  sScript = [&](const std::string& hook, const TOperation::Record&) {
    if (hook == "perform") goesOn.acquire();
    return kStatusOK;
  };
  const OperationRef operation = Start();
  bool isPaused = true;
  EXPECT_EQ(NodeOperationIsPaused(operation, &isPaused), kStatusOK);
  EXPECT_FALSE(isPaused);
  EXPECT_EQ(NodePauseOperation(operation), kStatusOK);
  EXPECT_EQ(NodeOperationIsPaused(operation, &isPaused), kStatusOK);
  EXPECT_TRUE(isPaused);
  EXPECT_EQ(NodeResumeOperation(operation), kStatusOK);
  EXPECT_EQ(StatusOf(operation), kStatusOK);
  EXPECT_EQ(NodeCancelOperation(operation), kStatusOK);
  EXPECT_EQ(StatusOf(operation), kStatusCancelled);

  goesOn.release();
  fEnd.acquire();
  EXPECT_EQ(StatusOf(operation), kStatusOperationEnded);
  EXPECT_EQ(NodeCancelOperation(operation), kStatusOK);
  EXPECT_EQ(NodeOperationIsPaused(operation, &isPaused), kStatusNoValue);
  EXPECT_EQ(NodeRequestTagStampingOperation(operation, kLastSuboperation), kStatusNoOperation);
  NodeMergeRecord merge = {};
  merge.size = sizeof merge;
  EXPECT_FALSE(NodeCopyMergeRecord(operation, &fRecord, &merge));
  EXPECT_EQ(NodeDisposeOperation(operation), kStatusOK);
}

TEST_F(Operations, ThatCannotBeMadeAnswerSo) {
  OperationRef operation = reinterpret_cast<OperationRef>(this);
  fRecord.requestedOperation = kOperationNone;
  EXPECT_EQ(
      NodeVKCreateOperation(&fSelector, &operation, nullptr, nullptr, nullptr, kOperationNoOptions),
      kStatusNoValue);
  EXPECT_EQ(operation, reinterpret_cast<OperationRef>(this));
  EXPECT_EQ(NodeOperate(&fSelector, &operation), kStatusNoValue);
  EXPECT_EQ(operation, nullptr);

  fRecord.requestedOperation = kOperationCopy;
  OperationIterator withoutNext = fIterator;
  withoutNext.next = nullptr;
  for (const OperationSelector& incomplete :
       {OperationSelector{nullptr, &fOptions}, OperationSelector{&fIterator, nullptr},
        OperationSelector{&withoutNext, &fOptions}})
    EXPECT_EQ(NodeOperate(&incomplete, &operation), kStatusNoValue);
}

TEST_F(Operations, TakeOnlyRequestsThatAreWhole) {
  fRecord.requestedOperation = kOperationNewItem;
  std::atomic<int> runs = 0;
  sScript = [&](const std::string& hook, const TOperation::Record&) {
    runs += hook == "perform";
    return kStatusOK;
  };
  const OperationRef operation = Start();
  const TRef<QkStringRef> text = TString("new").Held();
  const auto request = [&](NodeSuboperation kind, QkStringRef name, bool hasNamer, NodeRef node) {
    const NodeUniqueNameStringCallback namer = [](auto...) { return kStatusOK; };
    return NodeRequestSuboperationWithStringAndNode(
        operation, kind, name, hasNamer ? namer : nullptr, nullptr, node, nullptr);
  };
  const struct {
    NodeSuboperation kind;
    bool hasName, hasNamer, hasNode;
    VKStatus status;
  } kCases[] = {
      {kNewFolder, true, true, false, kStatusOK},
      {kNewFolder, false, true, false, kStatusNoValue},
      {kNewFolder, true, true, true, kStatusNoValue},
      {kRenameItem, true, false, false, kStatusOK},
      {kRenameItem, true, true, false, kStatusNoValue},
      {kNewAlias, true, false, true, kStatusOK},
      {kNewAlias, false, false, true, kStatusNoValue},
      {kNewAlias, true, false, false, kStatusNoValue},
      {kLastSuboperation, false, false, true, kStatusNoValue},
  };
  for (const auto& each : kCases)
    EXPECT_EQ(request(each.kind, each.hasName ? text.get() : nullptr, each.hasNamer,
                      each.hasNode ? fFile.get() : nullptr),
              each.status)
        << each.kind;
  EXPECT_EQ(NodeRequestPermissionsOperation(operation, kApplyOwner, nullptr), kStatusNoValue);
  EXPECT_EQ(NodeRequestTagStampingOperation(operation, kApplyOwner), kStatusNoValue);
  EXPECT_EQ(request(kLastSuboperation, nullptr, false, nullptr), kStatusOK);
  fEnd.acquire();
  EXPECT_EQ(runs, 3);
  NodeDisposeOperation(operation);
}

TEST_F(Operations, TellOfEachStepAndWhatCameOfIt) {
  InstallServices();  // the real ones
  const TRef<NodeRef> folder = FolderHandle("f");
  fRecord = {};
  fRecord.destination = folder.get();
  fRecord.requestedOperation = kOperationNewItem;
  ASSERT_EQ(NodeNewEventQueue(&fOptions.eventQueue), kStatusOK);
  const OperationRef operation = Start();
  for (const NodeSuboperation kind : {kNewFolder, kLastSuboperation})
    EXPECT_EQ(NodeRequestSuboperationWithStringAndNode(operation, kind, "new"_qk, nullptr, nullptr,
                                                       nullptr, nullptr),
              kStatusOK);
  fEnd.acquire();
  std::vector<std::string> steps;
  for (NodeEventRef event; NodeEventGetNextEvent(&event, fOptions.eventQueue);) {
    NodeEventKind kind = {};
    EXPECT_EQ(NodeEventGetKind(event, &kind), kStatusOK);
    NodeRef node = nullptr;
    NodeEventCopyNode(event, &node);
    const TNodePtr item = NodeOf(TAutoRef(node));
    if (kind == kEventOperationStepBegan) steps.push_back(item ? "a node" : "began");
    if (kind == kEventOperationStepEnded) steps.push_back(item ? item->Name().Str() : "nothing");
  }
  EXPECT_THAT(steps, testing::ElementsAre("began", "new"));
  EXPECT_TRUE(Has("f/new"));
  NodeDisposeEventQueue(fOptions.eventQueue);
  NodeDisposeOperation(operation);
}

TEST_F(Operations, GiveMergeCountsInEachOfTheirLayouts) {
  std::binary_semaphore isSized{0};
  std::binary_semaphore goesOn{0};
  sScript = [&](const std::string& hook, const TOperation::Record&) {
    if (hook == "resolve") sMade->fChecksSize = true;
    if (hook == "size") {
      sMade->fSpaceNeeds.conflicts = kConflictNameTaken;
      sMade->fSpaceNeeds.merge = {.matchedFilesCount = 2, .diffMetaDataFilesCount = 3};
    }
    if (hook == "perform") {
      isSized.release();
      goesOn.acquire();
    }
    return kStatusOK;
  };
  const OperationRef operation = Start();
  isSized.acquire();
  NodeMergeRecord whole = {};
  whole.size = sizeof whole;
  EXPECT_TRUE(NodeCopyMergeRecord(operation, &fRecord, &whole));
  EXPECT_EQ(whole.matchedCount, 2u);
  EXPECT_EQ(whole.size, sizeof whole);

  // What lies behind a smaller one stays as it is.
  union {
    NodeMergeRecord whole;
    NodeMergeRecord48 small;
  } merge;
  std::memset(&merge, 0x55, sizeof merge);
  merge.small.size = sizeof merge.small;
  EXPECT_TRUE(NodeCopyMergeRecord(operation, &fRecord, &merge.whole));
  EXPECT_EQ(merge.small.matchedCount, 2u);
  EXPECT_EQ(merge.small.otherMetadataCount, 3u);
  EXPECT_EQ(merge.whole.canContinue, 0x55);
  merge.whole.size = 56;
  EXPECT_FALSE(NodeCopyMergeRecord(operation, &fRecord, &merge.whole));
  goesOn.release();
  fEnd.acquire();
  NodeDisposeOperation(operation);
}

}  // namespace
