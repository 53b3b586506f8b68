// How often each notification option is held. Any thread may read the counts; they change under the
// registration lock.
#pragma once

#include <array>
#include <atomic>
#include <bit>

#include "foundation/OptionSets.h"
#include "tamsket/Events.h"

class TOptionCounts {
 public:
  // The options that keep a registration alive.
  static constexpr std::array kCounted = {kNotifySelf, kNotifyChildren, kNotifyDeepChildren,
                                          kNotifyChildMetadata, kNotifyCloudStatus};

  // `option` is one of kCounted.
  int32_t Of(NodeNotificationOptions option) const { return fCounts[Index(option)]; }
  int32_t Total() const { return fTotal; }

  // Both answer the options whose count left or reached 0.
  NodeNotificationOptions Add(NodeNotificationOptions options) { return Change(options, +1); }
  NodeNotificationOptions Subtract(NodeNotificationOptions options) { return Change(options, -1); }

  // Those of the options whose count is above 0.
  NodeNotificationOptions Held(NodeNotificationOptions options) const {
    NodeNotificationOptions held{};
    for (const NodeNotificationOptions option : kCounted) {
      if (Of(option) > 0) held |= option;
    }
    return held & options;
  }

 private:
  static constexpr size_t Index(NodeNotificationOptions option) {
    return std::countr_zero(static_cast<uint32_t>(option));
  }

  NodeNotificationOptions Change(NodeNotificationOptions options, int32_t step) {
    NodeNotificationOptions switched{};
    for (const NodeNotificationOptions option : kCounted) {
      if (!HasAny(options, option)) continue;
      const int32_t before = fCounts[Index(option)].fetch_add(step);
      if (before == 0 || before + step == 0) switched |= option;
      fTotal += step;
    }
    return switched;
  }

  std::array<std::atomic<int32_t>, kCounted.size()> fCounts{};
  std::atomic<int32_t> fTotal = 0;
};
