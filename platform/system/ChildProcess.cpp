/*
 * Starts a program with one end of a socket pair as its standard input, follows it to its end, and
 * does the matching work inside the child. The host's side describes the child's files and
 * signals, spawns it, and leaves the waiting to a queue, whose first block fulfils a shared future
 * that the other calls read. In the child, the socket must be taken before other files are opened,
 * since all higher descriptors are closed, and the wait for SIGTERM must be set up before other
 * threads start, so that they inherit the blocked signal.
 */
#include "platform/system/ChildProcess.h"

#include <fcntl.h>
#include <signal.h>
#include <spawn.h>
#include <sys/socket.h>
#include <sys/wait.h>
#include <unistd.h>

#include <cerrno>
#include <cstdlib>
#include <mutex>

#include "platform/system/Bundle.h"
#include "platform/threads/Thread.h"

extern char** environ;

namespace {

struct ProgramFolder {
  std::mutex lock;
  std::string path;  // guarded by lock
};

ProgramFolder& GetProgramFolder() {
  // Never destroyed, so it can still be used while static objects are torn down at exit.
  static auto& folder = *new ProgramFolder;
  return folder;
}

// The first three belong to standard input, output and errors, even when the host has closed them.
constexpr int kFirstOther = 3;

ErrorNumber MakeSocketPair(OpenFile& ours, OpenFile& theirs) {
  int pair[2];
  if (socketpair(AF_UNIX, SOCK_STREAM | SOCK_CLOEXEC, 0, pair) != 0) return LastErrorNumber();
  // An end below 3 moves to the lowest free number from 3 on. If the host has closed its standard
  // input, the pair may be 0 and 5, and 0 then becomes perhaps 6.
  for (int& each : pair) {
    if (each >= kFirstOther) continue;
    const int moved = fcntl(each, F_DUPFD_CLOEXEC, kFirstOther);
    // Read before close(), which may change errno.
    const ErrorNumber error = moved < 0 ? LastErrorNumber() : kNoError;
    close(each);
    // After a failure this is -1 and the old number is closed, so the loop below closes just the
    // other end.
    each = moved;
    if (!error) continue;
    for (const int one : pair)
      if (one >= 0) close(one);
    return error;
  }
  ours = OpenFile(pair[0]);
  theirs = OpenFile(pair[1]);
  return kNoError;
}

// What posix_spawn is told about files and signals.
class Settings {
 public:
  explicit Settings(int socket) {
    posix_spawn_file_actions_init(&fFiles);
    // The copy lacks the close-on-exec flag that both ends of the pair carry, so it stays open in
    // the program. Standard error is not mentioned and remains the host's.
    posix_spawn_file_actions_adddup2(&fFiles, socket, STDIN_FILENO);
    posix_spawn_file_actions_addopen(&fFiles, STDOUT_FILENO, "/dev/null", O_WRONLY, 0);

    posix_spawnattr_init(&fAttributes);
    sigset_t signals;
    sigemptyset(&signals);
    posix_spawnattr_setsigmask(&fAttributes, &signals);
    // Ignored signals would stay ignored in the new program, just as blocked ones would stay
    // blocked.
    sigfillset(&signals);
    posix_spawnattr_setsigdefault(&fAttributes, &signals);
    // Zero makes the child the leader of a new process group, numbered like itself.
    posix_spawnattr_setpgroup(&fAttributes, 0);
    posix_spawnattr_setflags(
        &fAttributes, POSIX_SPAWN_SETSIGMASK | POSIX_SPAWN_SETSIGDEF | POSIX_SPAWN_SETPGROUP);
  }
  ~Settings() {
    posix_spawn_file_actions_destroy(&fFiles);
    posix_spawnattr_destroy(&fAttributes);
  }
  Settings(const Settings&) = delete;

  posix_spawn_file_actions_t fFiles;
  posix_spawnattr_t fAttributes;
};

// Waits for the end of the process. Its number stays taken until it is collected.
int AwaitEnd(pid_t process) {
  siginfo_t end = {};
  // WNOWAIT leaves the ended process in the table. If the host ignores SIGCHLD or has collected
  // the child, the call fails with ECHILD, and the status is unknown.
  while (waitid(P_PID, static_cast<id_t>(process), &end, WEXITED | WNOWAIT) != 0)
    if (errno != EINTR) return ChildProcess::kUnknownStatus;
  return end.si_code == CLD_EXITED ? end.si_status : ChildProcess::kUnknownStatus;
}

}  // namespace

std::string ProgramPath(const std::string& name) {
  ProgramFolder& folder = GetProgramFolder();
  {
    const std::lock_guard guard(folder.lock);
    if (!folder.path.empty()) return folder.path + "/" + name;
  }
  const TRef<ZvString*> library = QkBundle::pathOfLibrary();
  if (!library) return "";
  const std::string_view path = library->utf8();
  // "/opt/lib/libx.so" and the name "tool" give "/opt/lib/tamsket/tool".
  return std::string(path.substr(0, path.rfind('/'))) + "/tamsket/" + name;
}

void SetProgramFolder(const std::string& path) {
  ProgramFolder& folder = GetProgramFolder();
  const std::lock_guard guard(folder.lock);
  folder.path = path;
}

ErrorNumber ChildProcess::start(const std::string& program, std::vector<std::string> arguments,
                                std::unique_ptr<ChildProcess>& child, OpenFile& socket,
                                Environment environment) {
  OpenFile ours, theirs;
  if (const ErrorNumber error = MakeSocketPair(ours, theirs)) return error;
  const Settings settings(theirs.descriptor());
  arguments.insert(arguments.begin(), program);
  std::vector<char*> pointers;
  // Pointers are taken after the insertion, which moves the strings; from here on `arguments` must
  // not change until the spawn.
  for (std::string& each : arguments) pointers.push_back(each.data());
  pointers.push_back(nullptr);

  char* nothing[] = {nullptr};
  pid_t process = 0;
  if (const int error =
          posix_spawn(&process, program.c_str(), &settings.fFiles, &settings.fAttributes,
                      pointers.data(), environment == Environment::Empty ? nothing : environ))
    return ErrorNumberFromMachine(error);
  // The results change only after success. `theirs` closes on return, so reading from `socket` can
  // end once the child's copies are closed.
  child.reset(new ChildProcess(process));
  socket = std::move(ours);
  return kNoError;
}

ChildProcess::ChildProcess(pid_t process) : fProcess(process) {
  const auto status = std::make_shared<std::promise<int>>();
  fStatus = status->get_future().share();
  fCollector->async([=] {
    // The status is told before waitpid() frees the number. In the other order, askToEnd() could
    // find no status for a number that already belongs to another process. The block holds no
    // `this`, since the object may be gone by then.
    status->set_value(AwaitEnd(process));
    waitpid(process, nullptr, 0);
  });
}

void ChildProcess::askToEnd() const {
  if (!waitForEnd(std::chrono::milliseconds(0))) kill(fProcess, SIGTERM);
}

std::optional<int> ChildProcess::waitForEnd(std::chrono::milliseconds limit) const {
  if (fStatus.wait_for(limit) != std::future_status::ready) return std::nullopt;
  return fStatus.get();
}

// -- For the child

OpenFile TakeSocketFromParent() {
  // Copied first, because the loop below puts /dev/null over number 0.
  const int socket = fcntl(STDIN_FILENO, F_DUPFD_CLOEXEC, kFirstOther);
  // The numbers stay taken, so that no file of a user ever gets one.
  const int nothing = open("/dev/null", O_RDWR | O_CLOEXEC);
  for (const int standard : {STDIN_FILENO, STDOUT_FILENO}) dup2(nothing, standard);
  if (fcntl(STDERR_FILENO, F_GETFD) < 0) dup2(nothing, STDERR_FILENO);
  if (socket < 0) return {};
  // If the copy is 5, dup3() puts it at 3, and closefrom(4) closes the rest, 5 included. If it is
  // 3 already, dup3() fails and changes nothing, and 3 is kept.
  OpenFile taken(dup3(socket, kFirstOther, O_CLOEXEC) == kFirstOther ? kFirstOther : socket);
  closefrom(taken.descriptor() + 1);
  signal(SIGPIPE, SIG_IGN);  // nobody may read the host's standard errors any more
  return taken;
}

void WhenToldToEnd(Block block) {
  sigset_t signals;
  sigemptyset(&signals);
  sigaddset(&signals, SIGTERM);
  pthread_sigmask(SIG_BLOCK, &signals, nullptr);  // all other threads block it anyway
  // The parent's number is read before the thread starts, so that a parent that ends in between is
  // still noticed.
  StartLastingThread("tamsket end", [signals, parent = getppid(), block = std::move(block)] {
    constexpr timespec kTimeToLookForParent{.tv_sec = 1, .tv_nsec = 0};
    // An orphan gets another parent, so the number changes. The wait gives a positive number for
    // SIGTERM and -1 after a second, when the parent is looked at again.
    while (getppid() == parent && sigtimedwait(&signals, nullptr, &kTimeToLookForParent) < 0) {
    }
    block();
  });
}
