/*
 * Puts an action to the file providers and blocks until they answer or the user cancels. Warnings
 * arrive through Ask, which passes them to the caller's function, while the final answer is stored
 * in a Call. The callbacks share that Call with the waiting thread, so it outlives preflight if a
 * provider keeps them. fLock guards its state and fIsCancelled, and fChanged wakes the waiting
 * thread to check them again.
 */
#include "platform/sources/ActionOperation.h"

#include "platform/sources/Registration.h"
#include "platform/sources/Replies.h"

// One preflight. A provider may hold on to it for longer.
struct YBActionOperation::Call {
  const Warning* warn;  // null once the preflight has ended
  int warnings = 0;     // that the user is being asked about
  std::optional<std::variant<tamsket::Done, tamsket::Failure>> answer{};  // of the providers
};

TRef<YBActionOperation*> YBActionOperation::with(tamsket::Action action) {
  return TAutoRef<YBActionOperation*>(new YBActionOperation(std::move(action)));
}

TRef<YBActionOperation*> YBActionOperation::creatingFolder(tamsket::Item parent, std::string name) {
  return with({.kind = tamsket::Action::Kind::CreateFolder,
               .destination = std::move(parent),
               .name = std::move(name)});
}

std::optional<tamsket::Failure> YBActionOperation::preflight(const Warning& warn) {
  const tamsket::Failure refusal{tamsket::Failure::Kind::General, tamsket::Failure::kCancelled};
  const auto& providers = RegisteredSources().fileProviders;
  if (!providers) return refusal;
  const auto call = std::make_shared<Call>(Call{.warn = &warn});
  const TRef<YBActionOperation*> self = this;
  const auto ask = [&](tamsket::Reply<tamsket::Done> reply) {
    return providers->Preflight(
        value(),
        [self, call](const tamsket::Failure& warning) { return self->Ask(*call, warning); },
        std::move(reply));
  };
  // fLock must not be held here: a provider may warn or answer before this returns, and both
  // callbacks take the lock.
  const tamsket::Token work = AskOnce<tamsket::Done>(ask, [self, call](const auto& answer) {
    const std::lock_guard guard(self->fLock);
    call->answer = answer;
    self->fChanged.notify_all();
  });
  std::unique_lock guard(fLock);
  // Waits for running warnings even after a cancel, because they use the caller's function, which
  // may be gone once this returns.
  fChanged.wait(guard, [&] { return (fIsCancelled || call->answer) && call->warnings == 0; });
  // From now on Ask finds null and turns late warnings away.
  call->warn = nullptr;
  // A cancel outweighs an answer. It must be tested first, since there may be no answer to read
  // below.
  if (fIsCancelled) return refusal;
  const auto* const failure = std::get_if<tamsket::Failure>(&*call->answer);
  return failure ? std::optional(*failure) : std::nullopt;
}

tamsket::Answer YBActionOperation::Ask(Call& call, const tamsket::Failure& warning) {
  const Warning* warn;
  {
    const std::lock_guard guard(fLock);
    warn = fIsCancelled ? nullptr : call.warn;
    if (!warn) return {};
    // Counted under the same lock as the test above, so that preflight cannot end in between.
    ++call.warnings;
  }
  // Called without the lock, as the user may take long and cancel must still get through.
  const tamsket::Answer answer = (*warn)(warning);
  const std::lock_guard guard(fLock);
  --call.warnings;
  fChanged.notify_all();
  return answer;
}

void YBActionOperation::cancel() {
  const std::lock_guard guard(fLock);
  // Never reset, so a later preflight of this operation is refused too.
  fIsCancelled = true;
  fChanged.notify_all();
}

std::string YBActionOperation::description() const {
  return "<YBActionOperation " + std::to_string(static_cast<int>(value().kind)) + ">";
}
