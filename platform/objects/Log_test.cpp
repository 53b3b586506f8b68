/*
 * Checks that the log hides arguments not marked public and that a sink which spoils errno does
 * not disturb the caller's.
 */
#include "platform/objects/Log.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <cerrno>

#include "tests/LogRecorder.h"

namespace {

TEST(Log, HidesWhatIsNotPublic) {
  const LogRecorder recorder;
  QkLog::make("system", "part")->write(QkLogLevel::Error, "%s %{public}s", {"secret", "shown"});
  EXPECT_THAT(recorder.lines(), testing::ElementsAre("part 3: <private> shown"));
}

TEST(Log, KeepsErrno) {
  class Failing final : public LogSink {
    bool takes(QkLogLevel) const override {
      errno = EIO;
      return true;
    }
    void write(const LogLine&) override { errno = EIO; }
  };
  // The sink serves the whole process, so it is taken out again at the end, before other tests
  // log.
  SetLogSink(std::make_shared<Failing>());
  errno = ENOENT;
  const auto log = QkLog::make("system", "part");
  if (log->isEnabled(QkLogLevel::Info)) log->write(QkLogLevel::Info, "Lost", {});
  EXPECT_EQ(errno, ENOENT);
  SetLogSink(nullptr);
}

}  // namespace
