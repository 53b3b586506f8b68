// Sharing one piece of work among the processors.
#pragma once

#include <cstddef>
#include <functional>

// Calls `work` for every range of `step` indices below the count, on the caller's thread and on as
// many others as are free, and returns when all are done. A single range costs no other thread.
void ForEachRangeInParallel(size_t count, size_t step,
                            const std::function<void(size_t begin, size_t end)>& work);
