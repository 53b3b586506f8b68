// One end of a connection to another process of this system, over a pair of sockets.
//
// Messages are sent at once, on the caller's thread. Those that arrive are handed over one after
// the other, in the order in which they were sent. Only replies are taken apart from them, and with
// them the loss of the connection: whoever waits for a reply hears of it while a message is still
// being handled. Any thread may call.
#pragma once

#include <functional>
#include <map>
#include <memory>
#include <mutex>
#include <optional>

#include "platform/files/OpenFile.h"
#include "platform/ipc/VrelMessage.h"
#include "platform/threads/EventThread.h"

class VrelConnection : public std::enable_shared_from_this<VrelConnection> {
 public:
  using Ptr = std::shared_ptr<VrelConnection>;
  // Null says that the connection is lost: nothing more comes.
  using Handler = std::function<void(const VrelMessage*)>;

  // A process that sends anything but messages is as good as gone.
  static Ptr make(OpenFile socket, Handler handler);
  ~VrelConnection();

  void send(const VrelMessage& message);
  // The handler is called once, and must not wait for anything.
  void sendForReply(VrelMessage message, Handler reply);
  std::optional<VrelMessage> sendAndWait(const VrelMessage& message);  // nothing: it is lost

  // What has come is still handled, and then the connection is lost. It can still send. For a
  // process that has ended: a fork of either process may hold its socket open.
  void endReading();
  bool isLost() const;  // true before the handler hears of it
  // Waits until the handler has returned from all that came before. Not for the handler itself.
  void waitForHandler() {
    fEvents->sync([] {});
  }

  // Waits for the handler to return, unless that is the caller, and never calls it again. What was
  // sent still arrives.
  void close();

 private:
  VrelConnection(OpenFile socket, Handler handler);
  void startReading();
  void read();
  bool takeMessages();  // false when what has come is none
  void take(VrelMessage message);
  void lose();
  void handle(const VrelMessage* message);
  void write(const VrelMessage& message);

  const OpenFile fSocket;
  const TRef<DispatchQueue*> fReading = DispatchQueue::make("Vrel reader");
  const TRef<DispatchQueue*> fEvents = DispatchQueue::make("Vrel events");
  std::string fReceived;  // belongs to fReading
  Handler fHandler;       // belongs to fEvents

  std::mutex fSending;  // held while a message is written

  mutable std::mutex fLock;  // guards all that follows
  EventThread::Source fSource = 0;
  bool fIsLost = false;
  uint64_t fLastNumber = 0;
  std::map<uint64_t, Handler> fQuestions;  // that wait for their replies
};
