/*
 * Puts a recording sink in place of the machine's log and checks the names passed along, the
 * hiding of arguments not marked public, the level question and errno.
 */
#include "platform/Log.h"

#include <gtest/gtest.h>

#include <cerrno>

namespace {

class Recorder final : public LogSink {
 public:
  bool takes(QkLogLevel level) const override { return level != QkLogLevel::Debug; }
  void write(const LogLine& line) override {
    fText = FormatText("%s/%s: %s", {line.subsystem, line.category, line.text});
    // Spoils errno, so the test passes only if write() puts the caller's value back.
    errno = ENOSPC;
  }
  std::string fText;
};

TEST(Log, WritesToItsSinkAndKeepsErrno) {
  const auto recorder = std::make_shared<Recorder>();
  SetLogSink(recorder);
  const auto log = QkLog::make("system", "part");
  errno = ENOENT;
  log->write(QkLogLevel::Error, "%s %{public}s", {"secret", "shown"});
  EXPECT_EQ(errno, ENOENT);
  EXPECT_EQ(recorder->fText, "system/part: <private> shown");
  EXPECT_FALSE(log->isEnabled(QkLogLevel::Debug));
  SetLogSink(nullptr);
}

}  // namespace
