#include "api/BorrowedEvents.h"

#include <algorithm>
#include <iterator>
#include <vector>

#include "events/EventQueue.h"

namespace {

struct Round {
  OpaqueEventQueue queue;
  bool hasEnded;
  std::vector<TRef<NodeEventRef>> events;
};

// Set once the thread's rounds are being destroyed.
constinit thread_local bool tThreadEnded = false;

// At most one round for each queue, in the order in which they began.
struct Rounds : std::vector<Round> {
  ~Rounds() { tThreadEnded = true; }
};
thread_local Rounds tRounds;

Rounds::iterator Find(OpaqueEventQueue queue) {
  return std::ranges::find(tRounds, queue, &Round::queue);
}

}  // namespace

void BorrowedEvents::BeginRound(OpaqueEventQueue queue) {
  if (tThreadEnded) return;
  const auto previous = Find(queue);
  if (previous == tRounds.end() || !previous->hasEnded) return;

  // Who comes back to a queue has also done with what it read before its last visit there. So this
  // is the time for the events of queues that other threads have disposed of.
  const auto end = std::next(previous);
  const auto firstOver = std::stable_partition(tRounds.begin(), end, [&](const Round& round) {
    return round.queue != queue && TBlockingEventQueue::EventQueueFromID(round.queue);
  });
  const std::vector<Round> over(std::make_move_iterator(firstOver), std::make_move_iterator(end));
  tRounds.erase(firstOver, end);
}

bool BorrowedEvents::Keep(OpaqueEventQueue queue, NodeEventRef event) {
  if (tThreadEnded) return false;
  auto round = Find(queue);
  if (round == tRounds.end()) round = tRounds.insert(round, Round{queue, false, {}});
  round->events.emplace_back(event);
  return true;
}

void BorrowedEvents::EndRound(OpaqueEventQueue queue) {
  if (tThreadEnded) return;
  if (const auto round = Find(queue); round != tRounds.end()) round->hasEnded = true;
}

void BorrowedEvents::Forget(OpaqueEventQueue queue) {
  if (tThreadEnded) return;
  const auto round = Find(queue);
  if (round == tRounds.end()) return;
  const Round forgotten = std::move(*round);
  tRounds.erase(round);
}
