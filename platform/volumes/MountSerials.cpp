/*
 * Asks the kernel for the serial numbers of all mounts it lists and maps each mount's identifier
 * to its serial. The caller's mounts are then filled from that map by identifier. A mount that the
 * map lacks takes the number from the earlier list, and if that lacks it too, its serial stays as
 * it was.
 */
#include "platform/volumes/MountSerials.h"

#include <unistd.h>

#include <array>
#include <unordered_map>

namespace {

// statmount and listmount, which the C library does not know yet.
constexpr long kStatMount = 457;
constexpr long kListMount = 458;
constexpr uint64_t kRootMount = ~uint64_t{0};
constexpr uint64_t kBasicFacts = 2;

struct Request {
  uint32_t size = sizeof(Request);
  uint32_t unused = 0;
  uint64_t serial = 0;
  uint64_t parameter = 0;
};

// Only the identifier at byte 56 is read; the two paddings must keep it there.
struct Answer {
  uint8_t before[56];
  uint32_t id;
  uint8_t after[452];
};

std::unordered_map<uint64_t, uint64_t> SerialsByIdentifier() {
  std::unordered_map<uint64_t, uint64_t> found;
  std::array<uint64_t, 256> serials{};
  for (Request list = {.serial = kRootMount};; list.parameter = serials.back()) {
    const long count = syscall(kListMount, &list, serials.data(), serials.size(), 0);
    for (long i = 0; i < count; ++i) {
      const Request one = {.serial = serials[static_cast<size_t>(i)], .parameter = kBasicFacts};
      Answer answer{};
      if (syscall(kStatMount, &one, &answer, sizeof answer, 0) == 0) found[answer.id] = one.serial;
    }
    // A failed call gives -1, which also ends the loop. With 300 mounts the first call fills 256
    // places and the second goes on after the last of these.
    if (count < std::ssize(serials)) return found;
  }
}

}  // namespace

void AddSerialNumbers(std::vector<Mount>& mounts, const std::vector<Mount>& earlier) {
  const std::unordered_map<uint64_t, uint64_t> serials = SerialsByIdentifier();
  for (Mount& mount : mounts) {
    if (const auto found = serials.find(mount.id); found != serials.end()) {
      mount.serial = found->second;
    } else if (const Mount* const before = FindMount(earlier, mount.id)) {
      mount.serial = before->serial;
    }
  }
}
