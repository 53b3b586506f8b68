// Runs operations as a client does, one at a time.
#pragma once

#include <cstdio>
#include <cstdlib>
#include <semaphore>
#include <vector>

#include "operations/OperationMaker.h"
#include "operations/OperationTask.h"

// Add the items first, make the operation with Selector, then call Run, or Start and Wait. The
// selector and the handlers point into this object, so it has to stay until the operation has
// ended.
class OperationRunner {
 public:
  // The records hold bare references, so the nodes are kept in fNodes for as long as the runner
  // lives. A missing destination is kept as a null.
  void Add(const TNodePtr& source, OperationType type, const TNodePtr& destination = nullptr) {
    fNodes.push_back(source);
    fNodes.push_back(destination);
    OperationRecord record = {};
    record.source = TNode::AsNodeRef(source.get());
    record.destination = TNode::AsNodeRef(destination.get());
    record.requestedOperation = type;
    fRecords.push_back(record);
  }
  // Needs at least one Add, and the reference holds only until the next one, which may move the
  // records.
  const OperationRecord& First() const { return fRecords.front(); }
  OperationSelector Selector() { return {&fIterator, &fOptions}; }

  // Gives the seconds that it took.
  double Run(const TRef<TOperation*>& operation) {
    Start(operation);
    return Wait();
  }
  TNodeOperationTask::Ptr Start(const TRef<TOperation*>& operation) {
    const VKBlock completion{
        [](void* runner) { static_cast<OperationRunner*>(runner)->fEnd.release(); },
        {this, nullptr, nullptr}};
    // Nothing that is measured may go wrong.
    const OperationQuestionBlock question{
        [](void*, OperationErrorRecord* asked, OperationIterator*) {
          std::fprintf(stderr, "error %d at \"%s\"\n", asked->error, asked->path);
          std::abort();
        },
        {}};
    VKOperationHandlers handlers = {};
    handlers.completion = &completion;
    handlers.error = handlers.conflicts = &question;
    operation->SetHandlers(handlers);
    // The clock starts before the task is made, so making it counts too.
    fStart = std::chrono::steady_clock::now();
    const TNodeOperationTask::Ptr task = TNodeOperationTask::Make(operation);
    task->Run();
    return task;
  }
  // Takes the one release that the completion gives, so each Start needs exactly one Wait.
  double Wait() {
    fEnd.acquire();
    return std::chrono::duration<double>(std::chrono::steady_clock::now() - fStart).count();
  }

 private:
  // With two records the calls give the first, the second, then null, and go on giving null.
  static OperationRecord* Next(void* context) {
    auto& self = *static_cast<OperationRunner*>(context);
    return self.fPosition < self.fRecords.size() ? &self.fRecords[self.fPosition++] : nullptr;
  }

  TNodePtrs fNodes;
  std::vector<OperationRecord> fRecords;
  size_t fPosition = 0;
  OperationOptionsBlock fOptions = {};
  // The first function starts over from the first record, so the same selection can be gone
  // through more than once.
  OperationIterator fIterator = {this,
                                 [](void* context) {
                                   static_cast<OperationRunner*>(context)->fPosition = 0;
                                   return Next(context);
                                 },
                                 Next};
  std::binary_semaphore fEnd{0};
  std::chrono::steady_clock::time_point fStart;
};
