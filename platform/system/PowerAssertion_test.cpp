#include "platform/system/PowerAssertion.h"

#include <gtest/gtest.h>
#include <poll.h>
#include <unistd.h>

#include <cstdlib>
#include <optional>
#include <string>

#include "tests/PrivateBus.h"

namespace {

// Stands in for the session service.
class SessionService {
 public:
  SessionService() {
    EXPECT_EQ(pipe(fInhibitor), 0);
    fBus.emplace([this](sd_bus_message* call) { return Answer(call); });
  }
  ~SessionService() { close(fInhibitor[0]); }

  // Waits until the call is over.
  std::string Asked() {
    fBus.reset();
    close(fInhibitor[1]);
    return fAsked;
  }

  bool IsInhibited() const {
    pollfd inhibitor = {fInhibitor[0], 0, 0};
    // Once the last write end is closed, poll reports a hang-up even though no events are asked
    // for. So 0 means that the assertion still holds its copy.
    return poll(&inhibitor, 1, 0) == 0;
  }

 private:
  int Answer(sd_bus_message* call) {
    const char *what, *who, *why, *mode;
    if (!sd_bus_message_is_method_call(call, "org.freedesktop.login1.Manager", "Inhibit") ||
        sd_bus_message_read(call, "ssss", &what, &who, &why, &mode) < 0)
      return 0;
    fAsked = std::string(what) + "/" + why + "/" + mode;
    return sd_bus_reply_method_return(call, "h", fInhibitor[1]);
  }

  int fInhibitor[2];
  std::string fAsked;
  std::optional<PrivateBus> fBus;
};

TEST(PowerAssertion, PreventsIdleSleepUntilReleased) {
  SessionService service;
  const QjPMAssertionID assertion = QjPMAssertionCreateWithName("Copying");
  EXPECT_NE(assertion, 0u);
  EXPECT_EQ(service.Asked(), "idle/Copying/block");
  EXPECT_TRUE(service.IsInhibited());
  QjPMAssertionRelease(assertion);
  EXPECT_FALSE(service.IsInhibited());
}

TEST(PowerAssertion, IsHarmlessWithoutTheService) {
  setenv("DBUS_SYSTEM_BUS_ADDRESS", "unix:path=/nonexistent", 1);
  EXPECT_EQ(QjPMAssertionCreateWithName("Copying"), 0u);
  // 0 stands for a failed request, so releasing it must not close descriptor 0.
  QjPMAssertionRelease(0);
}

}  // namespace
