// For tests of what happens once in a process, such as the first use of a queue.
#pragma once

#include <gtest/gtest.h>
#include <sys/resource.h>
#include <unistd.h>

#include <cstdio>
#include <functional>

// Starts the test program again and runs the steps there, after what the test did before this call.
inline void InNewProcess(const std::function<void()>& steps) {
  GTEST_FLAG_SET(death_test_style, "threadsafe");
  const auto run = [&] {
    steps();
    // Only standard error reaches the test that waits.
    const testing::TestResult& result =
        *testing::UnitTest::GetInstance()->current_test_info()->result();
    for (int i = 0; i < result.total_part_count(); ++i) {
      const testing::TestPartResult& part = result.GetTestPartResult(i);
      std::fprintf(stderr, "line %d: %s\n", part.line_number(), part.message());
    }
    _exit(result.Failed());
  };
  EXPECT_EXIT(run(), testing::ExitedWithCode(0), "");
}

// UBSan opens a pipe to check the type of an object, and reports a bad one when it cannot. The
// compiler tells only of ASan, which is always built with it here.
#ifdef __SANITIZE_ADDRESS__
inline constexpr bool kSanitizerNeedsDescriptors = true;
#else
inline constexpr bool kSanitizerNeedsDescriptors = false;
#endif

// The process gets no more of a resource (RLIMIT_NOFILE, RLIMIT_NPROC) for the time of a scope.
class UsedUp {
 public:
  explicit UsedUp(int resource) : fResource(resource) {
    getrlimit(fResource, &fBefore);
    const rlimit none{0, fBefore.rlim_max};
    setrlimit(fResource, &none);
  }
  ~UsedUp() { End(); }

  void End() const { setrlimit(fResource, &fBefore); }

 private:
  const int fResource;
  rlimit fBefore;
};
