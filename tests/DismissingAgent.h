// Stands for a desktop whose user closes the dialogue in which polkit asks for a password.
#pragma once

#include <systemd/sd-bus.h>
#include <unistd.h>

#include <fstream>
#include <iterator>
#include <sstream>
#include <string>
#include <thread>

// Registers with polkit as the authentication agent of one process and answers its requests to
// authenticate with the Cancelled error. The constructor sets up the connection, the filter and
// the registration on the calling thread, and only then starts the thread that serves the bus.
// From there until the destructor has joined it, that thread alone uses fBus.
class DismissingAgent {
 public:
  // For what the process asks polkit.
  explicit DismissingAgent(pid_t process) {
    sd_bus_open_system(&fBus);
    sd_bus_add_filter(fBus, nullptr, Dismiss, nullptr);
    fIsRegistered =
        sd_bus_call_method(
            fBus, "org.freedesktop.PolicyKit1", "/org/freedesktop/PolicyKit1/Authority",
            "org.freedesktop.PolicyKit1.Authority", "RegisterAuthenticationAgent", nullptr, nullptr,
            "(sa{sv})ss", "unix-process", 3, "pid", "u", process, "start-time", "t",
            StartOf(process), "uid", "i", getuid(), "C", "/agent") >= 0;
    fThread = std::thread([this] {
      while (!fIsDone) {
        // Waits 10 ms at most, so that fIsDone is noticed soon even on a quiet bus.
        if (sd_bus_process(fBus, nullptr) == 0) sd_bus_wait(fBus, /*microseconds=*/10'000);
      }
    });
  }
  ~DismissingAgent() {
    fIsDone = true;
    fThread.join();
    sd_bus_flush_close_unref(fBus);
  }

  bool IsRegistered() const { return fIsRegistered; }

 private:
  static int Dismiss(sd_bus_message* call, void*, sd_bus_error*) {
    if (!sd_bus_message_is_method_call(call, nullptr, "BeginAuthentication")) return 0;
    return sd_bus_reply_method_errorf(call, "org.freedesktop.PolicyKit1.Error.Cancelled",
                                      "dismissed");
  }

  static uint64_t StartOf(pid_t process) {
    std::ifstream file("/proc/" + std::to_string(process) + "/stat");
    const std::string text(std::istreambuf_iterator<char>(file), {});
    // The command name, field 2, may itself hold spaces and parentheses, so counting starts behind
    // the last ')' and its space. The loop then reads fields 3 to 22 and keeps the last, the start
    // time.
    std::istringstream rest(text.substr(text.rfind(')') + 2));
    std::string word;
    for (int field = 3; field <= 22; ++field) rest >> word;
    return std::stoull(word);
  }

  sd_bus* fBus = nullptr;
  bool fIsRegistered = false;
  std::atomic<bool> fIsDone = false;
  std::thread fThread;
};
