#include "platform/sources/Registration.h"

#include <atomic>
#include <memory>

namespace {

// Set once: by the program, or to no sources at all by the first question.
std::atomic<const tamsket::Sources*> gSources = nullptr;

bool Register(const tamsket::Sources& sources) {
  auto kept = std::make_unique<const tamsket::Sources>(sources);
  const tamsket::Sources* none = nullptr;
  if (!gSources.compare_exchange_strong(none, kept.get())) return false;
  static_cast<void>(kept.release());
  return true;
}

}  // namespace

const tamsket::Sources& RegisteredSources() {
  if (!gSources.load()) Register({});
  return *gSources.load();
}

bool VKSetSources(const tamsket::Sources& sources) {
  return Register(sources);
}
