// Waiting for a file that another program has locked.
#pragma once

#include <chrono>
#include <thread>

#include "platform/objects/ErrorNumbers.h"

// Repeats an attempt as long as it gives EAGAIN, for some seconds: who writes a store is done in
// milliseconds, and who is not may never be.
template <class Attempt>
ErrorNumber WaitForOthers(Attempt attempt,
                          std::chrono::milliseconds patience = std::chrono::seconds(5)) {
  using std::chrono::steady_clock;
  const auto end = steady_clock::now() + patience;
  for (;;) {
    const ErrorNumber error = attempt();
    if (error != kEAGAIN || steady_clock::now() > end) return error;
    std::this_thread::sleep_for(std::chrono::milliseconds(1));
  }
}
