// A fixture for tests of operations: a client with records, which answers questions as it is told,
// and an operation that does only what the test says.
#pragma once

#include <deque>
#include <functional>
#include <semaphore>

#include "events/Replies.h"
#include "nodes/GraphTest.h"
#include "nodes/globals/GlobalNodes.h"
#include "operations/OperationTask.h"

// Every hook asks `script`, which may return a status, throw or cancel.
class ScriptedOperation final : public TOperation {
 public:
  using Script = std::function<int32_t(const std::string& hook, const Record&)>;

  static TRef<ScriptedOperation*> Make(const OperationSelector& selector, Script script,
                                       OperationOptions options = kOperationNoOptions) {
    return TAutoRef<ScriptedOperation*>(
        new ScriptedOperation(selector, std::move(script), options));
  }

  using TOperation::fSpaceNeeds;
  bool fChecksSize = false;
  bool fIsResumable = false;
  OperationConflict fConflict = kConflictNone;  // that every record has

 private:
  ScriptedOperation(const OperationSelector& selector, Script script, OperationOptions options)
      : TOperation(selector, options), fScript(std::move(script)) {}

  int32_t OperationSize(const TNodePtr&, const TNodePtr&, TOperationRecord& record) override {
    return fScript("size", std::shared_ptr<TOperationRecord>(Record(), &record));
  }
  bool NeedsSizeCheck() const override { return fChecksSize; }
  bool AllowResumableCopy() const override { return fIsResumable; }
  int32_t StartSubOperations() override { return fScript("start", nullptr); }
  int32_t CheckDestination(const Record& record) override {
    record->SetResolvedDestination(record->GetDestination());
    return fScript("check destination", record);
  }
  int32_t AcquireDestinationLocks() override { return fScript("lock destinations", nullptr); }
  int32_t AcquireSourceLock(const Record& record) override {
    const int32_t status = fScript("lock source", record);
    return status ? status : TOperation::AcquireSourceLock(record);
  }
  int32_t ResolveConflict(const Record& record) override {
    if (fConflict != kConflictNone) AddConflict(*record, fConflict);
    return fScript("resolve", record);
  }
  int32_t TransformDestinationLocks() override { return fScript("transform", nullptr); }
  int32_t ReportRenameConflict(const Record& record) override { return fScript("rename", record); }
  int32_t PerformOperation(const Record& record) override { return fScript("perform", record); }
  int32_t CreateNewLockItem(TOperationRecord&, const TString& name, const TNodePtr& folder,
                            TNodePtr& child, bool&) override {
    TFSInfo::Ptr made;
    const int32_t status = folder->GetFSInfo()->CreateFile(
        name, /*names=*/nullptr, {.type = TQkURLInfo::kLockFileType}, made);
    if (status == kStatusOK) child = TNode::CreateNode(folder, made);
    return status;
  }
  int32_t DeleteLockItem(TOperationRecord&, const TNodePtr&, const TNodePtr& child) override {
    return child->GetFSInfo()->Delete(/*deleteLocked=*/false, /*deleteBusy=*/false);
  }
  void Finalize() override { fScript("finalize", nullptr); }
  void Cleanup(const Record& record) override { fScript("clean up", record); }

  const Script fScript;
};

template <>
struct TRetainReleasePolicy<ScriptedOperation*> : CountedRetainReleasePolicy<ScriptedOperation> {};

class OperationTest : public GraphTest {
 protected:
  using Record = TOperation::Record;

  OperationTest() {
    fOptions.info = this;
    fOptions.uniqueName = [](const BrindaUniStr255*, const BrindaUniStr255*, NodeNameSyntaxHint,
                             BrindaUniStr255*) { return kStatusCancelled; };
  }
  ~OperationTest() override { EXPECT_EQ(TOperationLockMonitor::EntryCount(), 0u); }

  OperationRecord& Add(const TNodePtr& source, OperationType type = kOperationCopy,
                       const TNodePtr& destination = nullptr) {
    fNodes.push_back(source);
    fNodes.push_back(destination);
    OperationRecord record = {};
    record.source = TNode::AsNodeRef(source.get());
    record.destination = TNode::AsNodeRef(destination.get());
    record.requestedOperation = type;
    return fRecords.emplace_back(record);
  }

  // What the client is told and asked, in order. `answer` is called for each question.
  std::vector<std::string> fReports;
  std::function<void(OperationErrorRecord&)> fAnswer = [](OperationErrorRecord& question) {
    question.resolution = kResolutionCancel;
  };

  TRef<ScriptedOperation*> Make(ScriptedOperation::Script script) {
    const TRef<ScriptedOperation*> operation =
        ScriptedOperation::Make(Selector(), std::move(script), fOperationOptions);
    SetHandlers(*operation);
    operation->fConflict = fConflict;
    return operation;
  }
  void SetHandlers(TOperation& operation) {
    const NodeClientContext context{this, nullptr, nullptr};
    const VKBlock completion{[](void* test) {
                               auto& self = *static_cast<OperationTest*>(test);
                               self.fReports.push_back("completed");
                               self.fEnd.release();
                             },
                             context};
    const OperationQuestionBlock question{
        [](void* test, OperationErrorRecord* asked, OperationIterator* records) {
          auto& self = *static_cast<OperationTest*>(test);
          self.fReports.push_back(records ? "conflicts" : "error " + std::to_string(asked->error));
          self.fAnswer(*asked);
          TPendingReply::PostReply(self.fOptions.reply);
        },
        context};
    const OperationStepBlock began{
        [](void* test, NodeSuboperation kind, NodeRef) {
          static_cast<OperationTest*>(test)->fReports.push_back("began " + std::to_string(kind));
        },
        context};
    const OperationStepBlock ended{[](void* test, NodeSuboperation, NodeRef item) {
                                     const TRef<NodeRef> held = TAutoRef(item);
                                     const TNodePtr node = TNode::NodeFromNodeRef(item);
                                     static_cast<OperationTest*>(test)->fReports.push_back(
                                         "ended " + (node ? node->Name().Str() : ""));
                                   },
                                   context};
    VKOperationHandlers handlers = {};
    handlers.stepBegan = &began;
    handlers.stepEnded = &ended;
    handlers.completion = &completion;
    handlers.conflicts = handlers.error = handlers.providerConflict = &question;
    operation.SetHandlers(handlers);
  }
  // An operation that takes requests gets one. Others pass it by.
  void Run(const TRef<ScriptedOperation*>& operation) { Run(*operation); }
  void Run(TOperation& operation) {
    fTask = TNodeOperationTask::Make(TRef<TOperation*>(&operation));
    fTask->Run();
    Request(1);
    Request(kLastSuboperation);
    fEnd.acquire();
  }
  void Request(NodeSuboperation kind) const {
    fTask->RequestSuboperation(
        std::make_shared<TSuboperationRequest>(TSuboperationRequest{.kind = kind}));
  }
  void Run(ScriptedOperation::Script script) { Run(Make(std::move(script))); }

  OperationSelector Selector() { return {&fIterator, &fOptions}; }

  std::deque<OperationRecord> fRecords;
  OperationOptionsBlock fOptions = {};
  OperationOptions fOperationOptions = kOperationNoOptions;
  OperationConflict fConflict = kConflictNone;  // that every record has
  TNodeOperationTask::Ptr fTask;
  std::binary_semaphore fEnd{0};

 private:
  OperationRecord* Next() { return fPosition < fRecords.size() ? &fRecords[fPosition++] : nullptr; }

  OperationIterator fIterator = {
      this,
      [](void* test) {
        auto& self = *static_cast<OperationTest*>(test);
        self.fPosition = 0;
        return self.Next();
      },
      [](void* test) { return static_cast<OperationTest*>(test)->Next(); }};
  size_t fPosition = 0;
  TNodePtrs fNodes;
};
