/*
 * Renames the host in a namespace of its own and expects the root node to take the name and tell
 * its observer.
 */
#include <sched.h>

#include "nodes/GraphTest.h"
#include "nodes/globals/GlobalNodes.h"
#include "tests/NodeClient.h"

namespace {

class ComputerNodeAsRoot : public GraphTest {
 protected:
  void SetUp() override {
    // The name is then that of this process only.
    if (unshare(CLONE_NEWUTS) != 0) GTEST_SKIP() << "only root may name a computer";
    // The namespace holds for this thread and those it starts later, so it is entered before the
    // library opens.
    Open();
  }
};

TEST_F(ComputerNodeAsRoot, FollowsTheNameOfTheMachine) {
  const TNodePtr computer = TGlobalNodes::RootNode();
  NodeClient client;
  client.Observe(computer, kNotifySelf);

  const std::string name = "joe-s-computer";
  ASSERT_EQ(sethostname(name.data(), name.size()), 0);
  EXPECT_TRUE(client.WaitFor(kEventPropertyChanged, computer, prName));
  EXPECT_EQ(computer->Name(), TString(name));
}

}  // namespace
