// The system's log: lines with a subsystem, a category and a level.
//
// Lines go to the journal where the machine has one, else to standard error. Any thread may write.
// Writing changes no errno, so that a call may be logged before its error is read.
#pragma once

#include <initializer_list>
#include <memory>
#include <string_view>

#include "platform/objects/Format.h"

inline constexpr const char* kLogSubsystem = "com.corvell.Tamsket";

enum class QkLogLevel { Default, Info, Debug, Error };

// Writes the lines of one category. The names must outlive it: they are constants.
class QkLog final : public ZvObject {
 public:
  static TRef<QkLog*> make(const char* subsystem, const char* category);

  const char* category() const { return fCategory; }

  // Whether anyone would see a line of the level.
  bool isEnabled(QkLogLevel level) const;
  // Arguments that the format does not mark public print as "<private>", unmarked numbers excepted.
  void write(QkLogLevel level, const char* format,
             std::initializer_list<FormatArgument> arguments) const;

 private:
  QkLog(const char* subsystem, const char* category) : fSubsystem(subsystem), fCategory(category) {}

  const char* const fSubsystem;
  const char* const fCategory;
};

// For a failure in the platform layer that no caller would hear of.
void LogPlatformError(const char* format, std::initializer_list<FormatArgument> arguments = {});

struct LogLine {
  const char* subsystem;
  const char* category;
  QkLogLevel level;
  std::string_view text;
};

// Where lines go. Called on any thread, also on several at once.
class LogSink {
 public:
  virtual ~LogSink() = default;
  virtual bool takes(QkLogLevel level) const = 0;
  virtual void write(const LogLine& line) = 0;
};

// Sends all lines of the process to a sink; null brings back the machine's own log.
void SetLogSink(std::shared_ptr<LogSink> sink);
