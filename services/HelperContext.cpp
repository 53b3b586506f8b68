#include "services/HelperContext.h"

#include <algorithm>
#include <array>
#include <chrono>
#include <utility>

#include "foundation/Log.h"
#include "foundation/Preferences.h"
#include "foundation/StatusTranslation.h"

using namespace HelperProtocol;

namespace {

constexpr std::chrono::seconds kTimeToEnd(5);

bool PathsFit(const VrelMessage& message) {
  return std::ranges::all_of(
      std::array{kSourcePath, kDestinationPath, kParentPath, kTargetPath, kIconPath},
      [&](VrelKey<Text> key) { return message.get(key).size() <= kLongestPath; });
}

int32_t StatusOf(const std::optional<VrelMessage>& answer, VrelMessage* reply, int32_t ifLost) {
  if (!answer || !answer->has(kErrorStatus)) return ifLost;
  if (reply) *reply = *answer;
  return static_cast<int32_t>(answer->get(kErrorStatus));
}

}  // namespace

TVKHelperContext::~TVKHelperContext() {
  Quit();
}

// -- The connection

int32_t TVKHelperContext::LaunchTamsketHelper(bool authorizeImmediately,
                                              bool enableResumableCopies) {
  if (GetConnection()) return kStatusOK;
  Quit();  // what is left of a connection that was lost
  OpenFile socket;
  if (const ErrorNumber error = StartProgram(socket)) {
    LogMessage(TLogCategory::General, QkLogLevel::Error,
               "The helper program could not be started (error %d)", static_cast<int>(error));
    return kStatusNoOperation;
  }
  const Connection connection = VrelConnection::make(
      std::move(socket), [this](const VrelMessage* message) { HandleHelperEvent(message); });
  {
    const std::lock_guard guard(fLock);
    fConnection = connection;
    fIsLost = false;
  }
  VrelMessage handshake = CreateMessageForHelper(kHandshake);
  handshake.set(kProtocol, kVersion)
      .set(kAuthorizeImmediately, authorizeImmediately)
      .set(kEnableBayline, UseBaylineFramework())
      .set(kResumableCopies, enableResumableCopies)
      .set(kProcessOptions, static_cast<uint64_t>(fOptions));
  if (!fPrompt.IsEmpty()) handshake.set(kAuthMessage, fPrompt.Str());
  const int32_t status =
      StatusOf(connection->sendAndWait(handshake), /*reply=*/nullptr, kStatusNoOperation);

  // The client may pause and resume meanwhile. What is sent last is what holds.
  for (bool isPaused = false; isPaused != fIsPaused;) {
    isPaused = !isPaused;
    Command(isPaused ? kPause : kResume);
  }
  if (fIsCancelled) Command(kCancel);
  return status;
}

ErrorNumber TVKHelperContext::StartProgram(OpenFile& socket) {
  if (!gHelperStandIn) return ChildProcess::start(ProgramPath(kProgram), {}, fProgram, socket);
  socket = (*gHelperStandIn)();
  return kNoError;
}

void TVKHelperContext::Quit() {
  Connection connection;
  {
    const std::lock_guard guard(fLock);
    connection.swap(fConnection);
  }
  if (connection) {
    connection->send(CreateMessageForHelper(kExit));
    connection->close();
  }
  if (fProgram) fProgram->waitForEnd(kTimeToEnd);
  fProgram = nullptr;
}

TVKHelperContext::Connection TVKHelperContext::GetConnection() const {
  const std::lock_guard guard(fLock);
  return fIsLost ? nullptr : fConnection;
}

// -- Commands

void TVKHelperContext::Command(const char* name) {
  if (const Connection connection = GetConnection()) connection->send(CreateMessageForHelper(name));
}

void TVKHelperContext::CancelHelper() {
  fIsCancelled = true;
  Command(kCancel);
}

void TVKHelperContext::PauseHelper() {
  fIsPaused = true;
  Command(kPause);
}

void TVKHelperContext::ResumeHelper() {
  fIsPaused = false;
  Command(kResume);
}

// -- Requests

VrelMessage TVKHelperContext::CreateMessageForHelper(const char* name) const {
  return Named(name).set(kUseBayline, UseBaylineFramework());
}

void TVKHelperContext::SetNeedsAuthentication(VrelMessage& message, bool needs) const {
  message.set(kNeedsAuthentication, needs);
  if (!fPrompt.IsEmpty()) message.set(kAuthMessage, fPrompt.Str());
}

VrelMessage TVKHelperContext::ElevatedRequest(const char* name) const {
  VrelMessage request =
      CreateMessageForHelper(name).set(kProcessOptions, static_cast<uint64_t>(fOptions));
  SetNeedsAuthentication(request, true);
  return request;
}

int32_t TVKHelperContext::SendMessageWithReplySync(const VrelMessage& message, VrelMessage* reply,
                                                   int32_t ifLost) {
  if (!PathsFit(message)) return kStatusNoPath;
  const Connection connection = GetConnection();
  return connection ? StatusOf(connection->sendAndWait(message), reply, ifLost) : ifLost;
}

int32_t TVKHelperContext::SendMessageAndWait(const VrelMessage& message, VrelMessage* reply) {
  if (!PathsFit(message)) return kStatusNoPath;
  Connection connection;
  {
    const std::lock_guard guard(fLock);
    if (!fConnection || fIsLost) return kStatusHelperLost;
    connection = fConnection;
    fIsWaiting = true;
  }
  connection->send(message);
  std::unique_lock guard(fLock);
  fHasReply.wait(guard, [this] { return !fIsWaiting; });
  return StatusOf(std::exchange(fReply, std::nullopt), reply, kStatusHelperLost);
}

void TVKHelperContext::Answer(const VrelMessage& reply) {
  if (const Connection connection = GetConnection()) connection->send(reply);
}

// -- What the program sends

void TVKHelperContext::HandleHelperEvent(const VrelMessage* message) {
  if (message) {
    if (message->has(kRequest)) HandleMsgFromHelper(*message);
    return;
  }
  {
    const std::lock_guard guard(fLock);
    fIsLost = true;
    fIsWaiting = false;
  }
  fHasReply.notify_all();
}

void TVKHelperContext::HandleMsgFromHelper(const VrelMessage& message) {
  if (message.get(kRequest) == kDeleteItem.reply) ReplyReceived(message);
}

void TVKHelperContext::ReplyReceived(const VrelMessage& reply) {
  {
    const std::lock_guard guard(fLock);
    if (!std::exchange(fIsWaiting, false)) return;
    fReply = reply;
  }
  fHasReply.notify_all();
}
