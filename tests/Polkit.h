// The system's own polkit, on a D-Bus of its own, for the time of a test of root's. Covers /run and
// polkit's folders, so mounts must be private (MountedVolume.h).
#pragma once

#include <signal.h>
#include <spawn.h>
#include <sys/mount.h>
#include <sys/stat.h>
#include <sys/wait.h>
#include <systemd/sd-bus.h>
#include <unistd.h>

#include <fstream>
#include <string>
#include <vector>

class Polkit {
 public:
  // `action` is the text of the only action file. `result` is what the rules say to it, in their
  // language: "YES", "NO", or "AUTH_ADMIN" to have an agent asked.
  Polkit(const std::string& action, const std::string& result) {
    const std::string actions = "/usr/share/polkit-1/actions", rules = "/etc/polkit-1/rules.d";
    for (const std::string& each : {std::string("/run"), actions, rules})
      fIsRunning &= mount("memory", each.c_str(), "tmpfs", 0, "mode=0755") == 0;
    mkdir("/run/dbus", 0755);
    std::ofstream(actions + "/test.policy") << action;
    std::ofstream(rules + "/00-test.rules")
        << "polkit.addRule(function() { return polkit.Result." + result + "; });";
    fIsRunning &= Start({"/usr/bin/dbus-daemon", "--system", "--nofork", "--nopidfile"}) &&
                  HasService(nullptr) && Start({"/usr/lib/polkit-1/polkitd", "--no-debug"}) &&
                  HasService("org.freedesktop.PolicyKit1");
  }
  ~Polkit() {
    for (const pid_t each : fPrograms) kill(each, SIGKILL);
    for (const pid_t each : fPrograms) waitpid(each, nullptr, 0);
  }
  Polkit(const Polkit&) = delete;
  Polkit& operator=(const Polkit&) = delete;

  bool IsRunning() const { return fIsRunning; }

 private:
  bool Start(std::vector<std::string> command) {
    std::vector<char*> arguments;
    for (std::string& each : command) arguments.push_back(each.data());
    arguments.push_back(nullptr);
    char* nothing[] = {nullptr};
    pid_t program = 0;
    if (posix_spawn(&program, arguments[0], nullptr, nullptr, arguments.data(), nothing) != 0)
      return false;
    fPrograms.push_back(program);
    return true;
  }

  // Waits for it, or for the bus alone. Asking the bus does not start it.
  static bool HasService(const char* name) {
    bool isThere = false;
    for (int i = 0; i < 1000 && !isThere; ++i) {
      sd_bus* bus = nullptr;
      isThere = sd_bus_open_system(&bus) >= 0 &&
                (!name || sd_bus_get_name_creds(bus, name, 0, nullptr) >= 0);
      sd_bus_flush_close_unref(bus);
      if (!isThere) usleep(10'000);
    }
    return isThere;
  }

  bool fIsRunning = true;
  std::vector<pid_t> fPrograms;
};
