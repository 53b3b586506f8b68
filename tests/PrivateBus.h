// Takes the place of the system's D-Bus, and of the services on it, for the time of a test.
#pragma once

#include <gtest/gtest.h>
#include <sys/socket.h>
#include <sys/un.h>
#include <systemd/sd-bus.h>
#include <unistd.h>

#include <cstdlib>
#include <functional>
#include <string>
#include <thread>

class PrivateBus {
 public:
  // Runs on the bus's own thread. Returns what sd_bus_reply_... returned, or 0 for an unknown call.
  using Service = std::function<int(sd_bus_message* call)>;

  explicit PrivateBus(Service service) : fService(std::move(service)) {
    // An address that begins with NUL is no file.
    const std::string name = "tamsket-test-" + std::to_string(getpid());
    sockaddr_un address = {AF_UNIX, {}};
    name.copy(address.sun_path + 1, sizeof address.sun_path - 1);
    const auto size = static_cast<socklen_t>(offsetof(sockaddr_un, sun_path) + 1 + name.size());
    EXPECT_EQ(bind(fListener, reinterpret_cast<sockaddr*>(&address), size), 0);
    EXPECT_EQ(listen(fListener, 1), 0);
    setenv("DBUS_SYSTEM_BUS_ADDRESS", ("unix:abstract=" + name).c_str(), 1);
    fThread = std::thread([this] {
      for (int client; (client = accept4(fListener, nullptr, nullptr, SOCK_CLOEXEC)) >= 0;)
        Serve(client);
    });
  }
  ~PrivateBus() { Stop(); }

  // Waits for the last client to leave. From then on there is no bus.
  void Stop() {
    if (!fThread.joinable()) return;
    shutdown(fListener, SHUT_RDWR);
    fThread.join();
    close(fListener);
  }

 private:
  void Serve(int client) {
    sd_bus* bus = nullptr;
    sd_bus_new(&bus);
    sd_bus_set_fd(bus, client, client);
    sd_bus_set_server(
        bus, 1, SD_ID128_MAKE(01, 02, 03, 04, 05, 06, 07, 08, 09, 0a, 0b, 0c, 0d, 0e, 0f, 10));
    sd_bus_negotiate_fds(bus, 1);
    sd_bus_add_filter(bus, nullptr, Answer, this);
    sd_bus_start(bus);
    int result = 0;
    while ((result = sd_bus_process(bus, nullptr)) >= 0) {
      if (result == 0) sd_bus_wait(bus, UINT64_MAX);
    }
    sd_bus_unref(bus);
  }

  static int Answer(sd_bus_message* message, void* context, sd_bus_error*) {
    if (sd_bus_message_is_method_call(message, "org.freedesktop.DBus", "Hello"))
      return sd_bus_reply_method_return(message, "s", ":1.1");
    if (!sd_bus_message_is_method_call(message, nullptr, nullptr)) return 0;
    return static_cast<PrivateBus*>(context)->fService(message);
  }

  const Service fService;
  const int fListener = socket(AF_UNIX, SOCK_STREAM | SOCK_CLOEXEC, 0);
  std::thread fThread;
};
