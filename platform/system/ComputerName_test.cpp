/*
 * Sets two names in a namespace of its own and expects a notice and the new name after each.
 */
#include "platform/system/ComputerName.h"

#include <gtest/gtest.h>
#include <sched.h>
#include <unistd.h>

namespace {

TEST(ComputerNameAsRoot, IsWatched) {
  if (geteuid() != 0) GTEST_SKIP() << "only root may name a computer";
  ASSERT_EQ(unshare(CLONE_NEWUTS), 0);  // the name of this process only
  const auto semaphore = DispatchSemaphore::make(0);
  const auto store =
      VhDynamicStore::watchComputerName(DispatchQueue::global(DispatchQueue::Priority::Default),
                                        [semaphore] { semaphore->signal(); });
  ASSERT_TRUE(store);

  // The second name shows that the watch outlasts its first notice.
  for (const std::string name : {"joe-s-computer", "ann-s-computer"}) {
    ASSERT_EQ(sethostname(name.data(), name.size()), 0);
    EXPECT_TRUE(semaphore->wait(std::chrono::seconds(10)));
    EXPECT_EQ(VhDynamicStoreCopyComputerName()->utf8(), name);
  }
}

}  // namespace
