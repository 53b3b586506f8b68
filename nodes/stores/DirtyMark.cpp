/*
 * Clears the mark after a flush only if nothing was set meanwhile, by counting the settings above
 * it.
 */
#include "nodes/stores/DirtyMark.h"

namespace {

void Tell(bool isDirty) {
  if (const auto callback = gInstantOffCallback.load()) callback(isDirty);
}

}  // namespace

void TDirtyMark::Set() {
  uint64_t before = fState;
  // From 0 this gives 3, then 5, so no two settings leave the same state.
  while (!fState.compare_exchange_weak(before, (before | kIsSet) + 2)) {
  }
  if (!(before & kIsSet)) Tell(true);
}

void TDirtyMark::Clear() {
  if (fState.fetch_and(~kIsSet) & kIsSet) Tell(false);
}

void TDirtyMark::ClearUnlessSetSince(State state) {
  auto before = static_cast<uint64_t>(state);
  if ((before & kIsSet) && fState.compare_exchange_strong(before, before & ~kIsSet)) Tell(false);
}
