#include "helper/ElevatedCopy.h"

#include <chrono>

#include "platform/system/Elevation.h"

using namespace HelperProtocol;

namespace {

constexpr std::chrono::seconds kTimeToEnd(5);

}  // namespace

ElevatedCopy::~ElevatedCopy() {
  End();
}

Consent ElevatedCopy::Start(const VrelMessage& handshake) {
  if (!fConsent) fConsent = AskForConsent(handshake);
  return *fConsent;
}

Consent ElevatedCopy::AskForConsent(const VrelMessage& handshake) {
  OpenFile socket;
  if (StartElevatedCopy(fProgram, socket) != kNoError) return Consent::Unavailable;
  fConnection = VrelConnection::make(std::move(socket),
                                     [this](const VrelMessage* message) { PassOn(message); });
  const std::optional<VrelMessage> answer = fClient.Ask(handshake, *fConnection);
  if (answer && answer->get(kErrorStatus) == kStatusOK) {
    fClient.SetCommandHandler(
        [copy = fConnection](const VrelMessage& command) { copy->send(command); });
    return Consent::Given;
  }
  if (fClient.IsCancelled()) {
    fProgram->askToEnd();  // which takes the question back
    return Consent::Dismissed;
  }
  return fProgram->waitForEnd(kTimeToEnd) == kQuestionDismissed ? Consent::Dismissed
                                                                : Consent::Unavailable;
}

int32_t ElevatedCopy::Run(const VrelMessage& request, HelperState& state, VrelMessage& reply) {
  VrelMessage counted = request;
  WriteCounts(state, counted);
  const std::optional<VrelMessage> answer = fConnection->sendAndWait(counted);
  if (!answer) return kStatusHelperLost;
  fConnection->waitForHandler();  // the client gets the last report before the reply
  ReadCounts(*answer, state);
  reply.setAll(*answer);
  return static_cast<int32_t>(answer->get(kErrorStatus));
}

void ElevatedCopy::PassOn(const VrelMessage* message) {
  if (!message) return;
  if (!message->isQuestion()) return fClient.Send(*message);
  if (const std::optional<VrelMessage> answer = fClient.Ask(*message))
    fConnection->send(message->reply().setAll(*answer));
}

void ElevatedCopy::End() {
  fClient.SetCommandHandler(nullptr);
  if (fConnection) {
    fConnection->send(Named(kExit));
    fConnection->close();
  }
  if (fProgram) fProgram->waitForEnd(kTimeToEnd);
}

void WriteCounts(const HelperState& state, VrelMessage& message) {
  message.set(kCountedBytes, state.bytesCompleted)
      .set(kCountedVisibleItems, state.visibleItemsCompleted)
      .set(kCountedItems, state.itemsCompleted);
}

void ReadCounts(const VrelMessage& message, HelperState& state) {
  state.bytesCompleted = message.get(kCountedBytes);
  state.visibleItemsCompleted = message.get(kCountedVisibleItems);
  state.itemsCompleted = message.get(kCountedItems);
}
