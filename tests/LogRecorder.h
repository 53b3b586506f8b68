// Takes the process's log lines for as long as it lives.
#pragma once

#include <mutex>
#include <string>
#include <vector>

#include "platform/objects/Log.h"

class LogRecorder {
 public:
  LogRecorder() { SetLogSink(fSink); }
  ~LogRecorder() { SetLogSink(nullptr); }

  // "category level: text", with the levels' numbers.
  std::vector<std::string> lines() const { return fSink->Lines(); }

 private:
  class Sink final : public LogSink {
   public:
    bool takes(QkLogLevel) const override { return true; }
    void write(const LogLine& line) override {
      const std::lock_guard guard(fLock);
      fLines.push_back(FormatText("%s %d: %s", {line.category, line.level, line.text}));
    }
    std::vector<std::string> Lines() {
      const std::lock_guard guard(fLock);
      return fLines;
    }

   private:
    std::mutex fLock;
    std::vector<std::string> fLines;  // guarded by fLock
  };

  const std::shared_ptr<Sink> fSink = std::make_shared<Sink>();
};
