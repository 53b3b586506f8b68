// Runs one operation on a queue of its own, and reports its completion.
//
// The client's handle refers to the task weakly. The task lives while it runs, and keeps the
// operation as long. Any thread may call.
#pragma once

#include <memory>

#include "foundation/BlockingQueue.h"
#include "operations/Operation.h"
#include "operations/SuboperationRequest.h"
#include "platform/threads/Dispatch.h"

class TNodeOperationTask : public std::enable_shared_from_this<TNodeOperationTask> {
 public:
  using Ptr = std::shared_ptr<TNodeOperationTask>;
  using Request = std::shared_ptr<TSuboperationRequest>;

  // An operation that takes requests goes on until the last one.
  static Ptr Make(const TRef<TOperation*>& operation);
  void Run();  // once, and returns at once

  explicit TNodeOperationTask(const TRef<TOperation*>& operation)
      : fQueue(DispatchQueue::make("TNodeOperationTask::Run")), fOperation(operation) {}
  virtual ~TNodeOperationTask() = default;

  TRef<TOperation*> Operation() const;  // null once it has completed

  virtual void Cancel();
  void Pause();
  void Resume();
  bool IsPaused() const { return fIsPaused; }
  virtual void RequestSuboperation(Request) {}

 protected:
  virtual void OperationTaskProcedure(TOperation& operation);
  static void HandleOperation(TOperation& operation, const Request& request);

 private:
  void RunToCompletion();

  const TRef<DispatchQueue*> fQueue;
  mutable UnfairLock fLock;
  TRef<TOperation*> fOperation;  // guarded by fLock
  std::atomic<bool> fIsPaused = false;
};

// Runs its operation once for each request of the client.
class TSuboperationTask final : public TNodeOperationTask {
 public:
  using TNodeOperationTask::TNodeOperationTask;

  void Cancel() override;
  void RequestSuboperation(Request request) override;

 private:
  void OperationTaskProcedure(TOperation& operation) override;

  TBlockingQueue<Request> fRequests;
};

// The handle of a client.
class OpaqueOperationRef {
 public:
  explicit OpaqueOperationRef(const TNodeOperationTask::Ptr& task) : fTask(task) {}
  TNodeOperationTask::Ptr Task() const { return fTask.lock(); }  // null once it has ended
  TRef<TOperation*> Operation() const {                          // the same
    const TNodeOperationTask::Ptr task = Task();
    return task ? task->Operation() : nullptr;
  }

 private:
  const std::weak_ptr<TNodeOperationTask> fTask;
};
