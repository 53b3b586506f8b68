// The programs that come with the library, and run as children of the process that has loaded it.
//
// A child talks over a socket, which is its standard input. It gets nothing else from the host:
// neither files nor signal settings, nor does it hear what the terminal sends to the host. The host
// may collect its children itself, or have them ignored.
#pragma once

#include <sys/types.h>

#include <chrono>
#include <future>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "platform/files/OpenFile.h"
#include "platform/threads/Dispatch.h"

// Where a program of the library is: in the folder "tamsket" beside the library's file.
std::string ProgramPath(const std::string& name);
// For tests, which have no such folder.
void SetProgramFolder(const std::string& folder);

// Any thread may use it. Destroying it does not end the program.
class ChildProcess {
 public:
  static constexpr int kUnknownStatus = -1;
  enum class Environment : uint8_t { Inherited, Empty };

  // The arguments begin after the program's name. `socket` is the host's end.
  static ErrorNumber start(const std::string& program, std::vector<std::string> arguments,
                           std::unique_ptr<ChildProcess>& child, OpenFile& socket,
                           Environment environment = Environment::Inherited);

  void askToEnd() const;  // SIGTERM, if this user may send it

  // What the program has returned, or kUnknownStatus: a signal has ended it, or the host has
  // collected it. Nothing when the time ran out.
  std::optional<int> waitForEnd(std::chrono::milliseconds limit) const;
  void whenEnded(Block block) { fCollector->async(std::move(block)); }

 private:
  explicit ChildProcess(pid_t process);

  const pid_t fProcess;
  // Its first block waits for the process. That takes a thread but no descriptor, which the host
  // might lack or close.
  const TRef<DispatchQueue*> fCollector = DispatchQueue::make("Child process");
  std::shared_future<int> fStatus;
};

// -- For the child, before it starts any thread

// Closes what it has from the host, and takes the socket.
OpenFile TakeSocketFromParent();
// Calls the block on a thread of its own when the process is to end: on SIGTERM, or once its parent
// has ended. The end of the socket tells that sooner, unless a fork of the parent holds it open.
void WhenToldToEnd(Block block);
