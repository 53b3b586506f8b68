#include "platform/Log.h"

#include <sys/socket.h>
#include <sys/uio.h>
#include <sys/un.h>
#include <unistd.h>

#include <cerrno>
#include <cstdio>
#include <mutex>

namespace {

constexpr sockaddr_un kJournal = {AF_UNIX, "/run/systemd/journal/socket"};

// The journal takes a line as one datagram. Longer text is cut.
constexpr size_t kLongestText = 64 * 1024;

const char* LevelName(QkLogLevel level) {
  switch (level) {
    case QkLogLevel::Default:
      return "default";
    case QkLogLevel::Info:
      return "info";
    case QkLogLevel::Debug:
      return "debug";
    case QkLogLevel::Error:
      return "error";
  }
  return "";
}

// The journal's priorities: 3 error, 5 notice, 6 informational, 7 debug.
char Priority(QkLogLevel level) {
  switch (level) {
    case QkLogLevel::Default:
      return '5';
    case QkLogLevel::Info:
      return '6';
    case QkLogLevel::Debug:
      return '7';
    case QkLogLevel::Error:
      return '3';
  }
  return '5';
}

class StandardError final : public LogSink {
 public:
  // The journal stores and filters; here the reader would drown in the other levels.
  bool takes(QkLogLevel level) const override {
    return level == QkLogLevel::Default || level == QkLogLevel::Error;
  }

  void write(const LogLine& line) override {
    // One call for the whole line, so that threads do not mix theirs.
    const std::string text = FormatText(
        "%s:%s %s: %s\n", {line.subsystem, line.category, LevelName(line.level), line.text});
    std::fwrite(text.data(), 1, text.size(), stderr);
  }
};

class Journal final : public LogSink {
 public:
  bool takes(QkLogLevel) const override { return true; }

  void write(const LogLine& line) override {
    if (!Send(line)) StandardError().write(line);
  }

 private:
  // A socket for each line: one kept open could be closed, and its number used again, by a host
  // that turns itself into a daemon.
  static bool Send(const LogLine& line) {
    const int socket = ::socket(AF_UNIX, SOCK_DGRAM | SOCK_CLOEXEC, 0);
    if (socket < 0) return false;

    // The text may hold line ends, so it goes in the form that gives its length: eight bytes,
    // lowest first.
    const std::string_view text = line.text.substr(0, kLongestText);
    std::string entry = FormatText("PRIORITY=%c\nSUBSYSTEM=%s\nCATEGORY=%s\nMESSAGE\n",
                                   {Priority(line.level), line.subsystem, line.category});
    for (int byte = 0; byte < 8; ++byte) {
      entry += static_cast<char>(uint64_t{text.size()} >> (8 * byte));
    }
    entry += text;
    entry += '\n';
    const ssize_t sent = ::sendto(socket, entry.data(), entry.size(), MSG_NOSIGNAL,
                                  reinterpret_cast<const sockaddr*>(&kJournal), sizeof kJournal);
    ::close(socket);
    return sent >= 0;
  }
};

std::shared_ptr<LogSink> MachineLog() {
  if (::access(kJournal.sun_path, W_OK) == 0) return std::make_shared<Journal>();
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
  const std::lock_guard guard(sinks.lock);
  sinks.current = sink ? std::move(sink) : sinks.machine;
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
