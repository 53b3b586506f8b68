#include "platform/PowerAssertion.h"

#include <fcntl.h>
#include <systemd/sd-bus.h>
#include <unistd.h>

#include <memory>

namespace {

template <auto function>
struct Calls {
  template <class T>
  void operator()(T* object) const {
    function(object);
  }
};
using Bus = std::unique_ptr<sd_bus, Calls<sd_bus_flush_close_unref>>;
using Message = std::unique_ptr<sd_bus_message, Calls<sd_bus_message_unref>>;

// File operations wait for the answer.
constexpr uint64_t kLimitInMicroseconds = 2'000'000;

}  // namespace

// The service prevents sleep until the descriptor that it answers with is closed, so the descriptor
// is the assertion. A program that crashes loses it too.
QjPMAssertionID QjPMAssertionCreateWithName(const char* name) {
  sd_bus* opened = nullptr;
  if (sd_bus_open_system(&opened) < 0) return 0;
  const Bus bus(opened);
  sd_bus_set_method_call_timeout(bus.get(), kLimitInMicroseconds);

  sd_bus_message* answer = nullptr;
  if (sd_bus_call_method(bus.get(), "org.freedesktop.login1", "/org/freedesktop/login1",
                         "org.freedesktop.login1.Manager", "Inhibit", nullptr, &answer, "ssss",
                         "idle", program_invocation_short_name, name, "block") < 0)
    return 0;
  const Message message(answer);

  int descriptor = -1;
  if (sd_bus_message_read(message.get(), "h", &descriptor) < 0) return 0;
  // The message owns the one it holds. A copy of at least 3 is never 0, which means failure.
  const int kept = fcntl(descriptor, F_DUPFD_CLOEXEC, 3);
  return kept < 0 ? 0 : static_cast<QjPMAssertionID>(kept);
}

void QjPMAssertionRelease(QjPMAssertionID assertion) {
  if (assertion != 0) close(static_cast<int>(assertion));
}
