/*
 * Splits the messages of one connection between two threads. The reading thread queues requests
 * and turns the four commands into flags; the working thread takes requests off the queue and
 * sleeps until one comes, a pause ends or the client is gone. One mutex guards queue and flags,
 * and whoever adds a request or handles a command wakes all sleepers, since they wait for
 * different things.
 */
#include "helper/Client.h"

#include <utility>

#include "copyengine/CopyQueue.h"
#include "services/HelperProtocol.h"

using namespace HelperProtocol;

namespace {

bool IsCommand(const std::string& name) {
  return name == kExit || name == kCancel || name == kPause || name == kResume;
}

}  // namespace

TClient::TClient(OpenFile socket)
    : fConnection(VrelConnection::make(std::move(socket),
                                       [this](const VrelMessage* message) { Handle(message); })) {}

// -- On the thread that reads

void TClient::Handle(const VrelMessage* message) {
  // No message at all becomes kExit, so that a lost connection takes the same path as a client
  // that says it is done.
  const VrelMessage received = message ? *message : Named(kExit);
  const std::string name = received.get(kRequest);
  if (!IsCommand(name)) {
    const std::lock_guard guard(fLock);
    fRequests.push_back(received);
    fHasChanged.notify_all();
    return;
  }
  HandleCommand(name);
  std::function<void(const VrelMessage&)> handler;
  {
    const std::lock_guard guard(fLock);
    // Copied under the lock but called without it, so that the handler may use methods that take
    // fLock.
    handler = fCommandHandler;
  }
  if (handler) handler(received);
}

void TClient::HandleCommand(const std::string& name) {
  bool isPaused = false;
  {
    const std::lock_guard guard(fLock);
    // Never cleared again: after a cancel, a late pause leaves fIsPaused false and a resume
    // revives nothing.
    fIsCancelled = fIsCancelled || name == kCancel || name == kExit;
    fIsGone = fIsGone || name == kExit;
    isPaused = fIsPaused = name == kPause && !fIsCancelled;
    fHasChanged.notify_all();
  }
  // Cancel and exit also let suspended copies go on, so that these can notice the end.
  TCopyQueue::SetSuspended(isPaused);
}

void TClient::SetCommandHandler(std::function<void(const VrelMessage&)> handler) {
  const std::lock_guard guard(fLock);
  fCommandHandler = std::move(handler);
}

// -- For the thread that does the work

std::optional<VrelMessage> TClient::NextRequest() {
  std::unique_lock guard(fLock);
  fHasChanged.wait(guard, [this] { return fIsGone || !fRequests.empty(); });
  // Requests queued before the end are still handed out; only then comes nothing.
  if (fRequests.empty()) return std::nullopt;
  VrelMessage request = std::move(fRequests.front());
  fRequests.pop_front();
  return request;
}

bool TClient::CancelRequested() {
  std::unique_lock guard(fLock);
  fHasChanged.wait(guard, [this] { return fIsCancelled || !fIsPaused; });
  return fIsCancelled;
}

bool TClient::IsCancelled() const {
  const std::lock_guard guard(fLock);
  return fIsCancelled;
}

std::optional<VrelMessage> TClient::Ask(const VrelMessage& question, VrelConnection& other) {
  // The answer may come when nobody waits for it any more.
  struct Answer {
    std::optional<VrelMessage> message;
    bool hasCome = false;
  };
  const auto answer = std::make_shared<Answer>();
  other.sendForReply(question, [this, answer](const VrelMessage* reply) {
    const std::lock_guard guard(fLock);
    // A null reply leaves the message empty but still ends the wait.
    if (reply) answer->message = *reply;
    answer->hasCome = true;
    fHasChanged.notify_all();
  });
  std::unique_lock guard(fLock);
  fHasChanged.wait(guard, [&] { return answer->hasCome || fIsCancelled; });
  return std::move(answer->message);
}
