// Stops the code under test at system calls of the test's choice, to make them fail or to change
// the disk at just that moment. It needs no privileges: a seccomp filter hands the calls over.
#pragma once

#include <linux/filter.h>
#include <linux/seccomp.h>
#include <poll.h>
#include <sys/eventfd.h>
#include <sys/ioctl.h>
#include <sys/prctl.h>
#include <sys/syscall.h>
#include <unistd.h>

#include <cstddef>
#include <functional>
#include <future>
#include <thread>
#include <vector>

inline constexpr int kLetCallPass = 0;

// Runs `work` on a thread of its own. Before each of its calls with one of the numbers (SYS_...),
// `before` runs on this thread and returns kLetCallPass, or the errno that the call fails with.
// False, with nothing run, where the machine has no such filters.
inline bool InterceptCalls(const std::vector<uint32_t>& numbers, const std::function<int()>& before,
                           const std::function<void()>& work) {
  std::vector<sock_filter> filter = {
      BPF_STMT(BPF_LD | BPF_W | BPF_ABS, offsetof(seccomp_data, nr))};
  for (const uint32_t number : numbers) {
    filter.push_back(BPF_JUMP(BPF_JMP | BPF_JEQ | BPF_K, number, 0, 1));
    filter.push_back(BPF_STMT(BPF_RET | BPF_K, SECCOMP_RET_USER_NOTIF));
  }
  filter.push_back(BPF_STMT(BPF_RET | BPF_K, SECCOMP_RET_ALLOW));

  const int done = eventfd(0, EFD_CLOEXEC);
  std::promise<int> installed;
  std::thread worker([&] {
    const sock_fprog program = {static_cast<unsigned short>(filter.size()), filter.data()};
    prctl(PR_SET_NO_NEW_PRIVS, 1, 0, 0, 0);
    const auto listener = static_cast<int>(
        syscall(SYS_seccomp, SECCOMP_SET_MODE_FILTER, SECCOMP_FILTER_FLAG_NEW_LISTENER, &program));
    installed.set_value(listener);
    if (listener >= 0) work();
    eventfd_write(done, 1);
  });

  const int listener = installed.get_future().get();
  pollfd waits[] = {{listener, POLLIN, 0}, {done, POLLIN, 0}};
  while (poll(waits, 2, -1) < 0 || !waits[1].revents) {
    seccomp_notif call = {};
    if (!(waits[0].revents & POLLIN) || ioctl(listener, SECCOMP_IOCTL_NOTIF_RECV, &call) != 0)
      continue;
    seccomp_notif_resp answer = {.id = call.id, .val = 0, .error = -before(), .flags = 0};
    if (answer.error == kLetCallPass) answer.flags = SECCOMP_USER_NOTIF_FLAG_CONTINUE;
    ioctl(listener, SECCOMP_IOCTL_NOTIF_SEND, &answer);
  }
  // Even its end makes calls, which nobody answers any more.
  if (listener >= 0) close(listener);
  worker.join();
  close(done);
  return listener >= 0;
}

inline bool CanInterceptCalls() {
  return InterceptCalls(
      {}, [] { return kLetCallPass; }, [] {});
}
