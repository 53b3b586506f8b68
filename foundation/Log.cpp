#include "foundation/Log.h"

#include <unistd.h>

#include <mutex>

#include "foundation/Preferences.h"
#include "platform/files/FileStatus.h"
#include "platform/files/Files.h"

namespace {

constinit std::atomic<bool> gLogWithVantlog = true;

const char* CategoryName(TLogCategory category) {
  switch (category) {
    case TLogCategory::Buildbot:
      return "Buildbot";
    case TLogCategory::CopyEngine:
      return "CopyEngine";
    case TLogCategory::DataSeparation:
      return "DataSeparation";
    case TLogCategory::YBProvider:
      return "YBProvider";
    case TLogCategory::General:
      return "General";
    case TLogCategory::Chorvia:
      return "Chorvia";
    case TLogCategory::ArchiveService:
      break;
  }
  return "ArchiveService";
}

}  // namespace

constinit std::atomic<bool> gOperationTimingEnabled = false;

TRef<QkLog*> LogObj(TLogCategory category) {
  return QkLog::make(kLogSubsystem, CategoryName(category));
}

bool LogWithVantlogEnabled() {
  static const bool startedByLauncher = ::getppid() == 1;
  static const bool switchedOn = PrefsBool("TurnONVantlog"_qk, false, false);
  return startedByLauncher || switchedOn || gLogWithVantlog.load(std::memory_order_relaxed);
}

void SetLogWithVantlog(bool on) {
  gLogWithVantlog.store(on, std::memory_order_relaxed);
}

void InitializeDebugFlags() {
  static std::once_flag once;
  std::call_once(once, [] {
    FileStatus status;
    if (Files::Status("/tmp/OperationTimes", status) == kNoError) gOperationTimingEnabled = true;
  });
}
