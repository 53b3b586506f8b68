// The system's diagnostics.
//
//   if (LogWithVantlogEnabled()) {
//     LogMessage(TLogCategory::General, QkLogLevel::Error, "Lost %{public}@", SanitizedPath(path));
//   }
//
// The test stands at the call, so that no argument is computed while diagnostics are off. Names,
// paths and URLs pass through the sanitisers of Redaction.h and are then marked public. Any thread
// may log; errno stays as it was.
#pragma once

#include <atomic>
#include <cstdint>

#include "platform/objects/Log.h"

enum class TLogCategory : int32_t {
  ArchiveService = 0,
  Buildbot = 1,
  CopyEngine = 2,      // operations, copies, and statuses made from errors
  DataSeparation = 3,  // the data-separated cloud account
  YBProvider = 4,      // file providers and cloud drives
  General = 5,
  Chorvia = 6,  // media devices
};

// The log of a category; a number that names none gives ArchiveService.
TRef<QkLog*> LogObj(TLogCategory category);

// Whether diagnostics are written: by a program that the system's service launcher started, by one
// whose preference "TurnONVantlog" is set, and by any other until its first context is open.
bool LogWithVantlogEnabled();
void SetLogWithVantlog(bool on);

// Whether operations note how long they take. Set by InitializeDebugFlags.
extern std::atomic<bool> gOperationTimingEnabled;

// Reads the debug flags on the first call: an item at /tmp/OperationTimes, also a broken link,
// switches on operation timing.
void InitializeDebugFlags();

template <class... Args>
void LogMessage(TLogCategory category, QkLogLevel level, const char* format, const Args&... args) {
  const TRef<QkLog*> log = LogObj(category);
  if (log->isEnabled(level)) log->write(level, format, {args...});
}
