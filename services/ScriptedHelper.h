// A peer in the helper program's place, which does what a test says. It lives in the test's own
// process, and serves every context that connects while it exists.
//
//   ScriptedHelper helper([&](const VrelMessage& request, VrelMessage& reply) {
//     helper.Send(Named(kSizerUpdate).set(kBytesCompleted, 5));
//     reply.set(kUserVisibleItemsCompleted, 1);
//     return kStatusOK;
//   });
//
// The script is called for each request but the handshake, one at a time, and returns the status.
// Meanwhile commands are read, as the program does.
#pragma once

#include <sys/socket.h>
#include <unistd.h>

#include <algorithm>
#include <condition_variable>
#include <vector>

#include "services/HelperContext.h"

class ScriptedHelper {
 public:
  using Script = std::function<int32_t(const VrelMessage& request, VrelMessage& reply)>;
  static constexpr int32_t kNoStatus = -1;  // leaves the status out of the reply

  explicit ScriptedHelper(Script script) : fScript(std::move(script)) { gHelperStandIn = &fStart; }
  ~ScriptedHelper() {  // after all contexts have quit
    gHelperStandIn = nullptr;
    for (const Peer& each : fPeers) each.connection->close();
    fWork->sync([] {});
  }
  ScriptedHelper(const ScriptedHelper&) = delete;

  // -- For the script. All of it is about the latest connection.

  void Send(const VrelMessage& message) { Connection()->send(message); }
  // What the client answers; nothing when it is gone.
  std::optional<VrelMessage> Ask(const VrelMessage& question) {
    return Connection()->sendAndWait(question);
  }
  // Waits for a command or a request, which may have come before.
  void WaitFor(const std::string& name) {
    std::unique_lock guard(fLock);
    fHasCome.wait(guard, [&] { return std::ranges::count(fReceived, name) > 0; });
  }
  void Die() { Connection()->close(); }  // the script may go on, but nobody hears of it
  void SendRubbish() {
    const std::lock_guard guard(fLock);
    constexpr char kRubbish[] = "\3\0\0\0abc";
    EXPECT_EQ(write(fPeers.back().socket.descriptor(), kRubbish, 7), 7);
  }

  // -- For the test

  // The names of all commands and requests so far, in order.
  std::vector<std::string> Received() {
    const std::lock_guard guard(fLock);
    return fReceived;
  }
  // Answers the handshake; may do what a script may.
  Script fHandshake = [](const VrelMessage&, VrelMessage&) { return kStatusOK; };

 private:
  struct Peer {
    VrelConnection::Ptr connection;
    OpenFile socket;  // the same, for rubbish
  };

  VrelConnection::Ptr Connection() {
    const std::lock_guard guard(fLock);
    return fPeers.back().connection;
  }

  OpenFile Start() {
    int pair[2];
    EXPECT_EQ(socketpair(AF_UNIX, SOCK_STREAM | SOCK_CLOEXEC, 0, pair), 0);
    OpenFile copy(dup(pair[1]));
    const std::lock_guard guard(fLock);
    fPeers.push_back({VrelConnection::make(OpenFile(pair[1]),
                                           [this](const VrelMessage* message) {
                                             if (message) Take(*message);
                                           }),
                      std::move(copy)});
    return OpenFile(pair[0]);
  }

  void Take(const VrelMessage& message) {
    using namespace HelperProtocol;
    const std::string name = message.get(kRequest);
    {
      const std::lock_guard guard(fLock);
      fReceived.push_back(name);
    }
    fHasCome.notify_all();
    const auto isName = [&](const char* each) { return name == each; };
    if (!std::ranges::any_of(std::array{kExit, kCancel, kPause, kResume}, isName))
      fWork->async([this, message] { Serve(message); });
  }

  void Serve(const VrelMessage& request) {
    using namespace HelperProtocol;
    const std::string name = request.get(kRequest);
    VrelMessage reply = request.reply();
    for (const Late& each : {kOperationSizing, kDeleteItem, kChildCreateLock, kRunCopyMove,
                             kSetRootMetadata, kRunTrash, kDeleteBackup, kSetChildPermissions})
      if (name == each.request) reply = Named(each.reply);
    const VrelConnection::Ptr client = Connection();
    const int32_t status = (name == kHandshake ? fHandshake : fScript)(request, reply);
    if (status != kNoStatus) reply.set(kErrorStatus, status);
    client->send(reply);
  }

  const Script fScript;
  const std::function<OpenFile()> fStart = [this] { return Start(); };
  const TRef<DispatchQueue*> fWork = DispatchQueue::make("Scripted helper");

  std::mutex fLock;  // guards all that follows
  std::condition_variable fHasCome;
  std::vector<std::string> fReceived;
  std::vector<Peer> fPeers;
};
