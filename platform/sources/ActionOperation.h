// What the user is about to do with items of a provider, which may warn him or refuse.
#pragma once

#include <condition_variable>
#include <functional>
#include <mutex>
#include <optional>

#include "platform/sources/SourceValues.h"

class YBActionOperation final : public SourceObject<tamsket::Action> {
 public:
  using Warning = std::function<tamsket::Answer(tamsket::Failure)>;

  static TRef<YBActionOperation*> with(tamsket::Action action);
  static TRef<YBActionOperation*> creatingFolder(tamsket::Item parent, std::string name);

  // Asks the providers, and waits without a limit, since `warn` may ask the user. It is called on
  // any thread, but never once this has returned: a provider that warns too late is told to stop.
  // The failure has the code kCancelled when a provider refuses, after `cancel`, and without
  // providers. Any other will show when the action is carried out.
  std::optional<tamsket::Failure> preflight(const Warning& warn);
  // On any thread. It ends a preflight, once the user has answered if he is being asked.
  void cancel();

  std::string description() const override;

 private:
  using SourceObject::SourceObject;

  struct Call;
  tamsket::Answer Ask(Call& call, const tamsket::Failure& warning);

  std::mutex fLock;
  std::condition_variable fChanged;
  bool fIsCancelled = false;  // guarded by fLock, as every Call
};
