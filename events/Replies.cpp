#include "events/Replies.h"

#include <algorithm>
#include <atomic>
#include <chrono>
#include <condition_variable>
#include <mutex>
#include <vector>

#include "events/Context.h"
#include "events/EventQueue.h"
#include "tamsket/Operations.h"

namespace {

constexpr std::chrono::milliseconds kPollInterval{50};

// Each of these reports is a question on the user's screen, so there are few.
struct Registry {
  std::mutex mutex;  // guards all that follows
  std::condition_variable changed;
  std::vector<TPendingReply*> reports;
  NodeReplyHandle lastHandle = 0;
};

Registry& PendingReplies() {
  static auto& registry = *new Registry;
  return registry;
}

// False when the block names a queue that is gone.
bool QueueForClient(TNodeEvent event, OperationOptionsBlock& options) {
  // The client may free the block as soon as it has seen the operation's last event.
  const OpaqueEventQueue handle = options.eventQueue;
  const NodeWakeCallback wake = options.wake;
  if (!handle) return true;
  const std::shared_ptr queue = TBlockingEventQueue::EventQueueFromID(handle);
  if (!queue) return false;
  event.fOptionsBlock = &options;
  queue->Enqueue(TNodeEventPtr::CreateNodeEvent(std::move(event)));
  if (wake) wake(handle);
  return true;
}

}  // namespace

TPendingReply::TPendingReply(OperationOptionsBlock& options) : fOptions(options) {
  Registry& registry = PendingReplies();
  std::unique_lock guard(registry.mutex);
  const auto hasTheSlot = [&](const TPendingReply* other) { return &other->fOptions == &options; };
  registry.changed.wait(guard, [&] { return std::ranges::none_of(registry.reports, hasTheSlot); });
  registry.reports.push_back(this);
  fHandle = ++registry.lastHandle;
  std::atomic_ref(options.reply).store(fHandle);
}

TPendingReply::~TPendingReply() {
  Registry& registry = PendingReplies();
  const std::lock_guard guard(registry.mutex);
  std::atomic_ref(fOptions.reply).store(0);
  std::erase(registry.reports, this);
  registry.changed.notify_all();
}

TPendingReply::Outcome TPendingReply::Wait(bool isHeard) {
  Registry& registry = PendingReplies();
  std::unique_lock guard(registry.mutex);
  const auto isAnswered = [this] { return fOutcome.has_value(); };
  // A client may set the flag by itself, which wakes nobody.
  while (!isHeard && !registry.changed.wait_for(guard, kPollInterval, isAnswered)) {
    if (std::atomic_ref(fOptions.cancelled)) return Outcome::Abandoned;
  }
  registry.changed.wait(guard, isAnswered);
  return *fOutcome;
}

int32_t TPendingReply::End(NodeReplyHandle handle, Outcome outcome) {
  Registry& registry = PendingReplies();
  const std::lock_guard guard(registry.mutex);
  const auto found = std::ranges::find(registry.reports, handle, &TPendingReply::Handle);
  if (found == registry.reports.end() || (*found)->fOutcome) return kStatusBadParameter;
  (*found)->fOutcome = outcome;
  registry.changed.notify_all();
  return kStatusOK;
}

void TNodeEvent::Notify(TNodeEvent event, OperationOptionsBlock& options) {
  if (TContext::IsOpen()) QueueForClient(std::move(event), options);
}

bool TNodeEvent::NotifyAndWait(TNodeEvent event, OperationOptionsBlock& options) {
  TPendingReply reply(options);
  event.fReply = reply.Handle();
  if (!TContext::IsOpen() || !QueueForClient(std::move(event), options)) return false;
  return reply.Wait(/*isHeard=*/options.eventQueue != 0) == TPendingReply::Outcome::Replied;
}
