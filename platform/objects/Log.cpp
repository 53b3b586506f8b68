#include "platform/objects/Log.h"

#define SD_JOURNAL_SUPPRESS_LOCATION  // every line would come from this file
#include <sys/uio.h>
#include <syslog.h>
#include <systemd/sd-journal.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <cstdio>
#include <mutex>

namespace {

// By QkLogLevel.
constexpr struct {
  const char* name;
  int priority;  // the journal's
} kLevels[] = {
    {"default", LOG_NOTICE}, {"info", LOG_INFO}, {"debug", LOG_DEBUG}, {"error", LOG_ERR}};

class StandardError final : public LogSink {
 public:
  // The journal stores and filters; here the reader would drown in the other levels.
  bool takes(QkLogLevel level) const override {
    return level == QkLogLevel::Default || level == QkLogLevel::Error;
  }

  void write(const LogLine& line) override {
    // One call for the whole line, so that threads do not mix theirs.
    const std::string text = FormatText(
        "%s:%s %s: %s\n",
        {line.subsystem, line.category, kLevels[static_cast<int>(line.level)].name, line.text});
    std::fwrite(text.data(), 1, text.size(), stderr);
  }
};

class Journal final : public LogSink {
 public:
  bool takes(QkLogLevel) const override { return true; }

  void write(const LogLine& line) override {
    std::string fields[] = {
        FormatText("MESSAGE=%s", {line.text}),
        FormatText("PRIORITY=%d", {kLevels[static_cast<int>(line.level)].priority}),
        FormatText("SUBSYSTEM=%s", {line.subsystem}),
        FormatText("CATEGORY=%s", {line.category}),
    };
    iovec parts[std::size(fields)];
    std::ranges::transform(fields, parts, [](std::string& field) {
      return iovec{field.data(), field.size()};
    });
    if (sd_journal_sendv(parts, std::size(parts)) < 0) StandardError().write(line);
  }
};

std::shared_ptr<LogSink> MachineLog() {
  // Without its socket the journal's library drops lines and reports success.
  if (access("/run/systemd/journal/socket", W_OK) == 0) return std::make_shared<Journal>();
  return std::make_shared<StandardError>();
}

struct Sinks {
  const std::shared_ptr<LogSink> machine = MachineLog();
  std::mutex lock;
  std::shared_ptr<LogSink> current = machine;  // guarded by lock
};

// Never destroyed: threads may log while the process ends.
Sinks& TheSinks() {
  static Sinks& sinks = *new Sinks;
  return sinks;
}

std::shared_ptr<LogSink> CurrentSink() {
  Sinks& sinks = TheSinks();
  const std::lock_guard guard(sinks.lock);
  return sinks.current;
}

class StKeepErrno {
 public:
  ~StKeepErrno() { errno = fNumber; }

 private:
  const int fNumber = errno;
};

}  // namespace

void SetLogSink(std::shared_ptr<LogSink> sink) {
  Sinks& sinks = TheSinks();
  if (!sink) sink = sinks.machine;
  const std::lock_guard guard(sinks.lock);
  sinks.current.swap(sink);
}

TRef<QkLog*> QkLog::make(const char* subsystem, const char* category) {
  return TAutoRef<QkLog*>(new QkLog(subsystem, category));
}

bool QkLog::isEnabled(QkLogLevel level) const {
  const StKeepErrno keep;
  return CurrentSink()->takes(level);
}

void QkLog::write(QkLogLevel level, const char* format,
                  std::initializer_list<FormatArgument> arguments) const {
  const StKeepErrno keep;
  const std::string text = FormatText(format, arguments, FormatPrivacy::ShowPublic);
  CurrentSink()->write({fSubsystem, fCategory, level, text});
}

void LogPlatformError(const char* format, std::initializer_list<FormatArgument> arguments) {
  QkLog::make(kLogSubsystem, "Platform")->write(QkLogLevel::Error, format, arguments);
}
