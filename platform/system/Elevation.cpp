/*
 * Resolves the running program's real path, checks that root alone can alter it, and hands it to
 * pkexec with the argument that marks the copy. The check comes before the start because root will
 * execute whatever lies at that path.
 */
#include "platform/system/Elevation.h"

#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>

#include "platform/files/FileStatus.h"
#include "platform/files/Files.h"
#include "platform/files/RealPath.h"

namespace {

bool OnlyRootMayChange(const std::string& path) {
  FileStatus status;
  return Files::Status(path, status) == kNoError && status.owner == 0 &&
         !(status.permissions & (S_IWGRP | S_IWOTH));
}

bool OnlyRootMayReplace(std::string path) {
  while (OnlyRootMayChange(path)) {
    if (path == "/") return true;
    // Goes up one folder at a time. The lower bound of 1 keeps the slash: "/opt/app" becomes
    // "/opt", and "/opt" becomes "/" instead of an empty path.
    path.erase(std::max<size_t>(path.rfind('/'), 1));
  }
  return false;
}

}  // namespace

ErrorNumber StartElevatedCopy(std::unique_ptr<ChildProcess>& copy, OpenFile& socket) {
  std::string program;
  if (const ErrorNumber error = Files::RealPath("/proc/self/exe", program)) return error;
  if (geteuid() == 0 || !OnlyRootMayReplace(program)) return kEPERM;
  return ChildProcess::start("/usr/bin/pkexec",
                             {"--disable-internal-agent", program, kElevatedArgument}, copy, socket,
                             // pkexec refuses to run with a SHELL that it does not know.
                             ChildProcess::Environment::Empty);
}
