#include "platform/system/PowerAssertion.h"

#include <fcntl.h>
#include <unistd.h>

#include <cerrno>

#include "platform/ipc/SystemBus.h"

// The service prevents sleep until the descriptor that it answers with is closed, so the descriptor
// is the assertion. A program that crashes loses it too.
QjPMAssertionID QjPMAssertionCreateWithName(const char* name) {
  constexpr std::chrono::seconds kLimit{2};  // file operations wait for the answer
  SystemBus bus;
  const SystemBus::Reply reply =
      bus.call({"org.freedesktop.login1", "/org/freedesktop/login1",
                "org.freedesktop.login1.Manager", "Inhibit"},
               kLimit, "ssss", "idle", program_invocation_short_name, name, "block");
  int descriptor = -1;
  if (!reply.read("h", &descriptor)) return 0;
  // The reply owns the one it holds. A copy of at least 3 is never 0, which means failure.
  const int kept = fcntl(descriptor, F_DUPFD_CLOEXEC, 3);
  return kept < 0 ? 0 : static_cast<QjPMAssertionID>(kept);
}

void QjPMAssertionRelease(QjPMAssertionID assertion) {
  if (assertion != 0) close(static_cast<int>(assertion));
}
