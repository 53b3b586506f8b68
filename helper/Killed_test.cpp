#include <signal.h>
#include <sys/prctl.h>

#include <chrono>
#include <random>
#include <thread>

#include "helper/HelperTest.h"
#include "tests/Processes.h"

using namespace HelperProtocol;

namespace {

// A forced move by processes that are killed. The client is a fork, which has none of the test's
// threads, so there must not be any yet: suites with such a name run before all others.
class KilledMoveDeathTest : public ItemTest {
 protected:
  static constexpr int kFiles = 30;
  static std::string NameOf(int file) {
    return (file % 2 ? "from/folder/" : "from/") + std::to_string(file);
  }

  void MoveAsClient() const {
    HelperClient client;
    const auto send = [&](const Late& kind) {
      return client.SendMessageAndWait(Named(kind.request)
                                           .set(kSourcePath, At("from"))
                                           .set(kParentPath, At("to"))
                                           .set(kDestinationPath, At("to"))
                                           .set(kNewName, "from")
                                           .set(kRequestedOperation, kOperationForcedMove));
    };
    ASSERT_EQ(client.LaunchTamsketHelper(false, false), kStatusOK);
    ASSERT_EQ(send(kChildCreateLock), kStatusOK);
    const int32_t status = send(kRunCopyMove);
    EXPECT_TRUE(status == kStatusOK || status == kStatusHelperLost) << status;
  }
};

pid_t ChildOf(pid_t process) {
  pid_t child = 0;
  const std::string tasks = "/proc/" + std::to_string(process) + "/task";
  for (const auto& thread : std::filesystem::directory_iterator(tasks))
    if (std::ifstream(thread.path() / "children") >> child) break;
  return child;
}

TEST_F(KilledMoveDeathTest, LeavesEachFileWholeOnOneSideAndNoProcess) {
  const std::string text(100'000, 'x');
  std::mt19937 random(std::random_device{}());
  prctl(PR_SET_CHILD_SUBREAPER, 1);  // a helper that outlives its client belongs to the test
  for (int run = Runs(10); run > 0; --run) {
    for (int i = 0; i < kFiles; ++i) File(NameOf(i), text);
    Folder("to");
    const pid_t client = StartProcess([this] {
      MoveAsClient();
      _exit(HasFailure());
    });
    while (!Has("to/from")) std::this_thread::yield();
    // Such a move takes about that long: it copies, waits for the disk and removes the sources.
    std::this_thread::sleep_for(std::chrono::microseconds(random() % 150'000));
    const bool killsClient = run % 2;
    const pid_t victim = killsClient ? client : ChildOf(client);
    if (victim != 0) kill(victim, SIGKILL);
    const int end = WaitForProcess(client);
    EXPECT_TRUE(end == 0 || (killsClient && end == SIGKILL)) << end;
    while (wait(nullptr) > 0) continue;  // a helper that stays holds the test up for ever
    for (int i = 0; i < kFiles; ++i)
      EXPECT_TRUE(Read(NameOf(i)) == text || Read("to/" + NameOf(i)) == text) << NameOf(i);
    std::filesystem::remove_all(At("from"));
    std::filesystem::remove_all(At("to"));
  }
}

}  // namespace
