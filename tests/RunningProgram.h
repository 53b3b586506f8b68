// A program that is put into a folder and runs from there for as long as this lives.
#pragma once

#include <signal.h>
#include <spawn.h>
#include <sys/wait.h>
#include <unistd.h>

#include <filesystem>
#include <string>

class RunningProgram {
 public:
  explicit RunningProgram(const std::string& folder) : fPath(folder + "/sleep") {
    std::filesystem::copy_file("/bin/sleep", fPath);
    char seconds[] = "300";
    char* const arguments[] = {fPath.data(), seconds, nullptr};
    fIsRunning = posix_spawn(&fProcess, fPath.c_str(), nullptr, nullptr, arguments, nullptr) == 0;
    // The call returns a moment before the machine shows the new program.
    const std::string shown = "/proc/" + std::to_string(fProcess) + "/exe";
    std::error_code ignored;
    for (int i = 0; fIsRunning && i < 5000 && !std::filesystem::equivalent(shown, fPath, ignored);
         ++i)
      usleep(1000);
  }
  ~RunningProgram() {
    if (fIsRunning && kill(fProcess, SIGKILL) == 0) waitpid(fProcess, nullptr, 0);
  }
  RunningProgram(const RunningProgram&) = delete;
  RunningProgram& operator=(const RunningProgram&) = delete;

  bool IsRunning() const { return fIsRunning; }
  const std::string& Path() const { return fPath; }

 private:
  std::string fPath;
  pid_t fProcess = 0;
  bool fIsRunning = false;
};
