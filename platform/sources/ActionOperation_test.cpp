/*
 * Runs preflight against a fake provider, once with warnings that are answered at once and once
 * with a reply that never comes. Together the tests cover acceptance, refusal, cancelling from
 * another thread and a warning after the end.
 */
#include "platform/sources/ActionOperation.h"

#include <thread>

#include "tests/FakeSources.h"

namespace {

using tamsket::Answer;
using tamsket::Failure;

TEST(ActionOperation, TheProviderWarnsAndMayRefuse) {
  WithSources(SourceMode::Providers, [](FakeSources& sources) {
    // Warns and replies on the calling thread, before the request has returned, which works only
    // if preflight holds no lock meanwhile.
    sources.providers->preflight.Set([](const auto&, const auto& ask, const auto& reply) {
      if (ask(Failure{.code = EBUSY}).goesOn) {
        reply(tamsket::Done());
      } else {
        reply(Failure{Failure::Kind::General, Failure::kCancelled});
      }
      return nullptr;
    });
    const TRef<YBActionOperation*> action = YBActionOperation::with({});
    EXPECT_FALSE(action->preflight([](const Failure&) { return Answer{.goesOn = true}; }));
    const std::optional refusal = action->preflight([](const Failure&) { return Answer{}; });
    EXPECT_TRUE(refusal && refusal->code == Failure::kCancelled);
  });
}

TEST(ActionOperation, CancellingEndsTheWait) {
  WithSources(SourceMode::Providers, [](FakeSources& sources) {
    const TRef<YBActionOperation*> action = YBActionOperation::with({});
    std::thread user;
    std::function<Answer(Failure)> late;
    sources.providers->preflight.Set([&](const auto&, const auto& ask, auto reply) {
      late = ask;
      user = std::thread([&] { action->cancel(); });
      // Keeps the reply alive but unanswered, so that only the cancel can end the wait.
      return std::make_shared<decltype(reply)>(std::move(reply));
    });
    EXPECT_TRUE(action->preflight([](const Failure&) { return Answer{.goesOn = true}; }));
    user.join();
    // The preflight is over, so the warning must be told to stop without reaching the function
    // passed above.
    EXPECT_FALSE(late(Failure{}).goesOn);
  });
}

}  // namespace
