// The process that the helper works for: the one that has started it.
//
// Its messages are read on one thread, and its requests are carried out on another, so that it can
// pause and cancel what is under way. When it is gone, that counts as cancelled.
#pragma once

#include <condition_variable>
#include <deque>
#include <mutex>
#include <optional>

#include "platform/ipc/VrelConnection.h"

class TClient {
 public:
  explicit TClient(OpenFile socket);
  ~TClient() { fConnection->close(); }
  TClient(const TClient&) = delete;
  TClient& operator=(const TClient&) = delete;

  // -- For the thread that does the work

  // Waits for the next one. Nothing once the client is gone, or has said that it is done.
  std::optional<VrelMessage> NextRequest();
  bool CancelRequested();  // waits while the client has paused the work
  // The same without waiting: copies pause by themselves (TCopyQueue::SetSuspended).
  bool IsCancelled() const;
  void Send(const VrelMessage& message) { fConnection->send(message); }
  // Nothing when no answer can come any more, or the client cancels meanwhile. Any thread may ask.
  std::optional<VrelMessage> Ask(const VrelMessage& question) {
    return Ask(question, *fConnection);
  }
  // The same of another process.
  std::optional<VrelMessage> Ask(const VrelMessage& question, VrelConnection& other);

  // -- For any thread

  void End() { fConnection->endReading(); }  // as if the client were gone
  // Called for each command, on the thread that reads it. The end of the client is one, too.
  void SetCommandHandler(std::function<void(const VrelMessage&)> handler);

 private:
  void Handle(const VrelMessage* message);
  void HandleCommand(const std::string& name);

  mutable std::mutex fLock;  // guards all that follows, but for the last
  std::condition_variable fHasChanged;
  std::deque<VrelMessage> fRequests;
  bool fIsPaused = false;
  bool fIsCancelled = false;
  bool fIsGone = false;
  std::function<void(const VrelMessage&)> fCommandHandler;
  const VrelConnection::Ptr fConnection;  // last: its handler uses all the others
};
