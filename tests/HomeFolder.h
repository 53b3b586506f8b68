// An empty home folder for the time of a test.
#pragma once

#include <cstdlib>
#include <optional>
#include <string>

#include "tests/TemporaryFolder.h"

class HomeFolder : public TemporaryFolder {
 public:
  enum class Afterwards {
    kRestore,
    kKeepPath,  // work that outlasts the test reads the variables, and must not find the real home
  };

  explicit HomeFolder(Afterwards afterwards = Afterwards::kRestore) : fAfterwards(afterwards) {
    setenv("HOME", Path().c_str(), 1);
    unsetenv("XDG_CONFIG_HOME");
    unsetenv("XDG_DATA_HOME");
  }
  ~HomeFolder() {
    if (fAfterwards == Afterwards::kKeepPath) return;
    Restore("HOME", fHome);
    Restore("XDG_CONFIG_HOME", fSettings);
    Restore("XDG_DATA_HOME", fData);
  }

 private:
  static std::optional<std::string> Variable(const char* name) {
    const char* const value = std::getenv(name);
    return value ? std::optional<std::string>(value) : std::nullopt;
  }
  static void Restore(const char* name, const std::optional<std::string>& value) {
    if (value) {
      setenv(name, value->c_str(), 1);
    } else {
      unsetenv(name);
    }
  }

  const Afterwards fAfterwards;
  const std::optional<std::string> fHome = Variable("HOME");
  const std::optional<std::string> fSettings = Variable("XDG_CONFIG_HOME");
  const std::optional<std::string> fData = Variable("XDG_DATA_HOME");
};
