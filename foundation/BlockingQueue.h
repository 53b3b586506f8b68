// A queue between threads: what goes in first comes out first. Any number of threads may put in and
// take out.
#pragma once

#include <deque>
#include <mutex>

#include "foundation/ConditionVariable.h"

// Time limits of Dequeue, in milliseconds.
inline constexpr int kDontWait = 0;
inline constexpr int kWaitForever = 0x7fffffff;

template <class T>
class TBlockingQueue {
 public:
  void Enqueue(T item) {
    const std::lock_guard guard(fMutex);
    fItems.push_back(std::move(item));
    if (fItems.size() == 1) fCondition.Signal();
  }

  // Takes the first item; `out` is empty when there is none. False when the time ran out. True does
  // not say that there is an item: the caller may not have waited, and of several threads that wait
  // all wake for one item.
  bool Dequeue(T& out, int timeout) {
    bool inTime = true;
    T item{};
    {
      const std::lock_guard guard(fMutex);
      if (fItems.empty() && timeout == kWaitForever) {
        fCondition.Wait(fMutex);
      } else if (fItems.empty() && timeout != kDontWait) {
        fCondition.WaitWithTimeout(fMutex, 1000ull * timeout);
        inTime = !fItems.empty();
      }
      if (!fItems.empty()) {
        item = std::move(fItems.front());
        fItems.pop_front();
      }
    }
    out = std::move(item);  // what it held before goes outside the lock
    return inTime;
  }

 private:
  std::deque<T> fItems;  // guarded by fMutex
  std::mutex fMutex;
  TConditionVariable fCondition;
};
