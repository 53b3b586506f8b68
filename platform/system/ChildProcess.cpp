#include "platform/system/ChildProcess.h"

#include <fcntl.h>
#include <poll.h>
#include <signal.h>
#include <spawn.h>
#include <sys/signalfd.h>
#include <sys/socket.h>
#include <sys/syscall.h>
#include <sys/wait.h>
#include <unistd.h>

#include <cerrno>
#include <cstdlib>
#include <mutex>
#include <tuple>

#include "platform/system/Bundle.h"
#include "platform/threads/EventThread.h"

extern char** environ;

namespace {

struct ProgramFolder {
  std::mutex lock;
  std::string path;  // guarded by lock
};

ProgramFolder& GetProgramFolder() {
  static auto& folder = *new ProgramFolder;
  return folder;
}

// The first three belong to standard input, output and errors, even when the host has closed them.
constexpr int kFirstOther = 3;

ErrorNumber MakeSocketPair(OpenFile& ours, OpenFile& theirs) {
  int pair[2];
  if (socketpair(AF_UNIX, SOCK_STREAM | SOCK_CLOEXEC, 0, pair) != 0) return LastErrorNumber();
  for (int& each : pair) {
    if (each >= kFirstOther) continue;
    const int moved = fcntl(each, F_DUPFD_CLOEXEC, kFirstOther);
    const ErrorNumber error = moved < 0 ? LastErrorNumber() : kNoError;
    close(each);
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
    posix_spawn_file_actions_adddup2(&fFiles, socket, STDIN_FILENO);
    posix_spawn_file_actions_addopen(&fFiles, STDOUT_FILENO, "/dev/null", O_WRONLY, 0);

    posix_spawnattr_init(&fAttributes);
    sigset_t signals;
    sigemptyset(&signals);
    posix_spawnattr_setsigmask(&fAttributes, &signals);
    sigfillset(&signals);
    posix_spawnattr_setsigdefault(&fAttributes, &signals);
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

// Takes the ended process out of the system's table. Nothing while it runs.
std::optional<int> Collect(int handle) {
  siginfo_t end = {};
  while (waitid(P_PIDFD, static_cast<id_t>(handle), &end, WEXITED | WNOHANG) != 0)
    if (errno != EINTR) return ChildProcess::kUnknownStatus;
  if (end.si_pid == 0) return std::nullopt;
  return end.si_code == CLD_EXITED ? end.si_status : ChildProcess::kUnknownStatus;
}

sigset_t RequestToEnd() {
  sigset_t signals;
  sigemptyset(&signals);
  sigaddset(&signals, SIGTERM);
  return signals;
}

void CollectLater(OpenFile handle) {
  struct Watch {
    OpenFile handle;
    EventThread::Source source = 0;
  };
  const auto watch = std::make_shared<Watch>(Watch{std::move(handle)});
  const TRef<DispatchQueue*> queue = DispatchQueue::make("Ended programs");
  queue->async([watch, queue] {
    watch->source = EventThread::shared().add(watch->handle.descriptor(),
                                              EventThread::Event::Readable, queue.get(), [watch] {
                                                if (Collect(watch->handle.descriptor()))
                                                  EventThread::shared().cancel(watch->source);
                                              });
  });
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
  for (std::string& each : arguments) pointers.push_back(each.data());
  pointers.push_back(nullptr);

  char* nothing[] = {nullptr};
  pid_t process = 0;
  if (const int error =
          posix_spawn(&process, program.c_str(), &settings.fFiles, &settings.fAttributes,
                      pointers.data(), environment == Environment::Empty ? nothing : environ))
    return ErrorNumberFromMachine(error);
  // Without a handle (Linux before 5.3), only the socket tells of its end.
  child.reset(new ChildProcess(OpenFile(static_cast<int>(syscall(SYS_pidfd_open, process, 0)))));
  socket = std::move(ours);
  return kNoError;
}

ChildProcess::~ChildProcess() {
  if (fHandle && !fStatus && !Collect(fHandle.descriptor())) CollectLater(std::move(fHandle));
}

void ChildProcess::askToEnd() {
  // Once it is collected, the handle names no process, and never another one.
  if (fHandle) syscall(SYS_pidfd_send_signal, fHandle.descriptor(), SIGTERM, nullptr, 0);
}

std::optional<int> ChildProcess::waitForEnd(std::chrono::milliseconds limit) {
  if (!fHandle) return kUnknownStatus;
  if (fStatus) return fStatus;
  pollfd end{.fd = fHandle.descriptor(), .events = POLLIN, .revents = 0};
  const auto until = std::chrono::steady_clock::now() + limit;
  while (true) {
    const auto left =
        std::chrono::ceil<std::chrono::milliseconds>(until - std::chrono::steady_clock::now());
    const int count = poll(&end, 1, static_cast<int>(std::max<int64_t>(left.count(), 0)));
    if (count > 0) break;
    if (count == 0) return std::nullopt;
  }
  return fStatus = Collect(fHandle.descriptor());
}

void HandleRequestToEnd(std::function<void()> handler) {
  const sigset_t signals = RequestToEnd();
  const int requests = signalfd(-1, &signals, SFD_CLOEXEC);  // open until the process ends
  static const auto& queue = *new TRef<DispatchQueue*>(DispatchQueue::make("Requests to end"));
  const auto take = [requests, handler = std::move(handler)] {
    signalfd_siginfo request;
    if (read(requests, &request, sizeof request) > 0) handler();
  };
  // Without it the program hears only of the end of its socket.
  std::ignore =
      EventThread::shared().add(requests, EventThread::Event::Readable, queue.get(), take);
}

OpenFile TakeSocketFromParent() {
  const sigset_t signals = RequestToEnd();
  pthread_sigmask(SIG_BLOCK, &signals, nullptr);
  const int socket = fcntl(STDIN_FILENO, F_DUPFD_CLOEXEC, kFirstOther);
  // The numbers stay taken, so that no file of a user ever gets one.
  const int nothing = open("/dev/null", O_RDWR | O_CLOEXEC);
  for (const int standard : {STDIN_FILENO, STDOUT_FILENO}) dup2(nothing, standard);
  if (fcntl(STDERR_FILENO, F_GETFD) < 0) dup2(nothing, STDERR_FILENO);
  if (socket < 0) return {};
  OpenFile taken(dup3(socket, kFirstOther, O_CLOEXEC) == kFirstOther ? kFirstOther : socket);
  close_range(static_cast<unsigned>(taken.descriptor()) + 1, ~0U, 0);
  return taken;
}
