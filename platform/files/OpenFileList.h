// The files that any process has open, as far as this user may look into processes.
//
// Reading them takes about a millisecond with 300 processes, so one reading answers the questions
// of the next tenth of a second. One thread at a time.
#pragma once

#include <optional>
#include <string>
#include <unordered_set>

#include "platform/threads/Clock.h"

class OpenFileList {
 public:
  // The path is one without symlinks, as Files::ReadRealPath gives it.
  bool has(const std::string& path);

 private:
  void read();

  std::unordered_set<std::string> fPaths;
  std::optional<SteadyTime> fValidUntil;
};
