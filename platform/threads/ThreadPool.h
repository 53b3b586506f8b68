// The threads behind the queues.
//
// Every job gets a thread soon, however many others run or wait: while a job waits, threads are
// added. So a job should stand for a whole queue that has work, not for one block. Idle threads go
// after a while. The pool is never destroyed, since blocks may run until the process has ended.
#pragma once

#include <array>
#include <condition_variable>
#include <deque>
#include <mutex>
#include <vector>

#include "platform/threads/Dispatch.h"

class ThreadPool {
 public:
  // The first call starts the thread that makes the workers.
  static ThreadPool& shared();

  void run(DispatchQueue::Priority priority, Block job);

 private:
  struct Worker {
    std::condition_variable wake;
    Block job;  // guarded by fLock
  };

  ThreadPool();
  void addThreads();
  void work();
  bool takeJob(Block& job);

  std::mutex fLock;
  std::array<std::deque<Block>, 4> fJobs;  // waiting for a thread, by priority; guarded by fLock
  // The last one is used first, so that others can go.
  std::vector<Worker*> fIdle;  // guarded by fLock
  size_t fJobCount = 0;        // guarded by fLock
  size_t fStarting = 0;        // threads that have not looked for a job yet; guarded by fLock
  std::condition_variable fNeedThread;
};
