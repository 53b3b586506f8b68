/*
 * Remembers, for each volume number, the node noted last, and hands it out once.
 */
#include "nodes/volumes/LastVolumeNodes.h"

#include <map>
#include <mutex>

#include "nodes/Node.h"

namespace {

UnfairLock gLock;

// By volume number. Guarded by gLock.
std::map<int16_t, TWeakNodePtr>& LastNodes() {
  static auto& nodes = *new std::map<int16_t, TWeakNodePtr>;
  return nodes;
}

}  // namespace

void NoteLastNodeOfVolume(const TNodePtr& node) {
  const int16_t vRefNum = node->GetVRefNum();
  TWeakNodePtr weak(node);
  const std::lock_guard guard(gLock);
  LastNodes()[vRefNum] = std::move(weak);
}

TNodePtr TakeLastNodeOfVolume(int16_t vRefNum) {
  std::unique_lock guard(gLock);
  // Extracting removes the entry, so a second call gives an empty pointer. The weak reference is
  // resolved after unlocking, which keeps gLock to the map alone.
  const auto entry = LastNodes().extract(vRefNum);
  guard.unlock();
  return entry ? entry.mapped().Lock() : TNodePtr();
}
