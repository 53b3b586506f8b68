/*
 * Plays the system bus on a socket of its own, so that the assertion calls meet a service that the
 * test controls. SessionService listens before it puts its address in the environment, answers
 * Hello and Inhibit on a thread and hands out the write end of a pipe. Whether that end is still
 * open tells if sleep is inhibited. Asked() must follow the client's call and come before
 * IsInhibited(), as it joins the thread and closes the test's own write end.
 */
#include "platform/PowerAssertion.h"

#include <gtest/gtest.h>
#include <poll.h>
#include <sys/socket.h>
#include <sys/un.h>
#include <systemd/sd-bus.h>
#include <unistd.h>

#include <cstdlib>
#include <string>
#include <thread>

namespace {

// Stands in for the system bus and the session service behind it, for one call.
class SessionService {
 public:
  SessionService() {
    EXPECT_EQ(pipe(fInhibitor), 0);
    // An address that begins with NUL is no file.
    const std::string name = "tamsket-test-" + std::to_string(getpid());
    sockaddr_un address = {AF_UNIX, {}};
    name.copy(address.sun_path + 1, sizeof address.sun_path - 1);
    // Counts the family, the leading NUL and the name, without the unused rest: in an abstract
    // address each byte counted is part of the name.
    const auto size = static_cast<socklen_t>(offsetof(sockaddr_un, sun_path) + 1 + name.size());
    fListener = socket(AF_UNIX, SOCK_STREAM, 0);
    EXPECT_EQ(bind(fListener, reinterpret_cast<sockaddr*>(&address), size), 0);
    EXPECT_EQ(listen(fListener, 1), 0);
    setenv("DBUS_SYSTEM_BUS_ADDRESS", ("unix:abstract=" + name).c_str(), 1);
    fThread = std::thread([this] { Serve(); });
  }

  // Waits until the call is over.
  std::string Asked() {
    fThread.join();
    // The client's copy must be the last one open, or the pipe would not hang up on release.
    close(fInhibitor[1]);
    return fAsked;
  }

  bool IsInhibited() const {
    // No events are asked for, since poll() reports a hang-up anyway; 0 means that a write end is
    // still open.
    pollfd inhibitor = {fInhibitor[0], 0, 0};
    return poll(&inhibitor, 1, 0) == 0;
  }

  ~SessionService() {
    close(fInhibitor[0]);
    close(fListener);
    unsetenv("DBUS_SYSTEM_BUS_ADDRESS");
  }

 private:
  void Serve() {
    const int connection = accept(fListener, nullptr, nullptr);
    sd_bus* bus = nullptr;
    sd_bus_new(&bus);
    sd_bus_set_fd(bus, connection, connection);
    sd_bus_set_server(
        bus, 1, SD_ID128_MAKE(01, 02, 03, 04, 05, 06, 07, 08, 09, 0a, 0b, 0c, 0d, 0e, 0f, 10));
    sd_bus_negotiate_fds(bus, 1);
    sd_bus_add_filter(bus, nullptr, Answer, this);
    sd_bus_start(bus);
    int result = 0;
    // The result turns negative once the client has closed its connection, which ends the thread;
    // 0 means there is nothing to do but wait.
    while ((result = sd_bus_process(bus, nullptr)) >= 0) {
      if (result == 0) sd_bus_wait(bus, UINT64_MAX);
    }
    sd_bus_unref(bus);
  }

  static int Answer(sd_bus_message* message, void* context, sd_bus_error*) {
    auto& service = *static_cast<SessionService*>(context);
    if (sd_bus_message_is_method_call(message, "org.freedesktop.DBus", "Hello"))
      return sd_bus_reply_method_return(message, "s", ":1.1");
    const char *what, *who, *why, *mode;
    if (!sd_bus_message_is_method_call(message, "org.freedesktop.login1.Manager", "Inhibit") ||
        sd_bus_message_read(message, "ssss", &what, &who, &why, &mode) < 0)
      return 0;
    service.fAsked = std::string(what) + "/" + why + "/" + mode;
    // The message takes a duplicate of the descriptor, so the service's own stays open until
    // Asked().
    return sd_bus_reply_method_return(message, "h", service.fInhibitor[1]);
  }

  int fInhibitor[2];
  int fListener;
  std::string fAsked;
  std::thread fThread;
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
  QjPMAssertionRelease(0);
}

}  // namespace
