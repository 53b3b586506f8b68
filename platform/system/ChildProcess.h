// The programs that come with the library, and run as children of the process that has loaded it.
//
// A child talks over a socket, which is its standard input. It gets nothing else from the host:
// neither files nor signal settings, nor does it hear what the terminal sends to the host. The host
// may collect its children itself, or have them ignored.
#pragma once

#include <chrono>
#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "platform/files/OpenFile.h"

// Where a program of the library is: in the folder "tamsket" beside the library's file.
std::string ProgramPath(const std::string& name);
// For tests, which have no such folder.
void SetProgramFolder(const std::string& folder);

// One thread at a time.
class ChildProcess {
 public:
  static constexpr int kUnknownStatus = -1;
  enum class Environment : uint8_t { Inherited, Empty };

  // The arguments begin after the program's name. `socket` is the host's end.
  static ErrorNumber start(const std::string& program, std::vector<std::string> arguments,
                           std::unique_ptr<ChildProcess>& child, OpenFile& socket,
                           Environment environment = Environment::Inherited);
  ~ChildProcess();  // does not end the program

  void askToEnd();  // SIGTERM, if this user may send it

  // What the program has returned, or kUnknownStatus: a signal has ended it, or the host has
  // collected it. Nothing when the time ran out.
  std::optional<int> waitForEnd(std::chrono::milliseconds limit);

 private:
  explicit ChildProcess(OpenFile handle) : fHandle(std::move(handle)) {}

  OpenFile fHandle;  // a pidfd, readable once the program has ended
  std::optional<int> fStatus;
};

// For the child, before it starts any thread: closes what it has from the host, and takes the
// socket. From then on SIGTERM waits for the handler that the next function sets.
OpenFile TakeSocketFromParent();
void HandleRequestToEnd(std::function<void()> handler);
