#include "platform/ipc/VrelConnection.h"

#include <sys/socket.h>

#include <array>
#include <cerrno>
#include <cstring>
#include <utility>

namespace {

// The longest that the system sends are some lists of names, of a few kilobytes.
constexpr uint32_t kLongestMessage = 16 << 20;

}  // namespace

VrelConnection::VrelConnection(OpenFile socket, Handler handler)
    : fSocket(std::move(socket)), fHandler(std::move(handler)) {}

VrelConnection::~VrelConnection() {
  if (fSource) EventThread::shared().cancel(fSource);
}

VrelConnection::Ptr VrelConnection::make(OpenFile socket, Handler handler) {
  const Ptr connection(new VrelConnection(std::move(socket), std::move(handler)));
  connection->startReading();
  return connection;
}

void VrelConnection::startReading() {
  // The poller must not keep a connection that nobody holds.
  const auto read = [weak = weak_from_this()] {
    if (const Ptr self = weak.lock()) self->read();
  };
  {
    const std::lock_guard guard(fLock);
    fSource = EventThread::shared().add(fSocket.descriptor(), EventThread::Event::Readable,
                                        fReading.get(), read);
    if (fSource) return;
  }
  lose();
}

// -- Receiving

void VrelConnection::read() {
  std::array<char, 16384> buffer;
  while (true) {
    const ssize_t count = recv(fSocket.descriptor(), buffer.data(), buffer.size(), MSG_DONTWAIT);
    if (count < 0 && errno == EINTR) continue;
    if (count < 0 && errno == EAGAIN) return;
    if (count <= 0) return lose();
    fReceived.append(buffer.data(), static_cast<size_t>(count));
    if (!takeMessages()) return lose();
  }
}

bool VrelConnection::takeMessages() {
  std::string_view rest = fReceived;
  uint32_t size = 0;
  while (rest.size() >= sizeof(size)) {
    std::memcpy(&size, rest.data(), sizeof(size));
    if (size > kLongestMessage) return false;
    if (rest.size() < sizeof(size) + size) break;
    std::optional<VrelMessage> message = VrelMessage::decode(rest.substr(sizeof(size), size));
    if (!message) return false;
    take(*std::move(message));
    rest.remove_prefix(sizeof(size) + size);
  }
  fReceived.erase(0, fReceived.size() - rest.size());
  return true;
}

void VrelConnection::take(VrelMessage message) {
  if (message.fKind != VrelMessage::Kind::Reply) {
    return fEvents->async(
        [self = shared_from_this(), message = std::move(message)] { self->handle(&message); });
  }
  Handler reply;
  {
    const std::lock_guard guard(fLock);
    const auto found = fQuestions.find(message.fNumber);
    if (found == fQuestions.end()) return;
    reply = std::move(found->second);
    fQuestions.erase(found);
  }
  reply(&message);
}

void VrelConnection::endReading() {
  fReading->async([self = shared_from_this()] {
    self->read();
    self->lose();
  });
}

bool VrelConnection::isLost() const {
  const std::lock_guard guard(fLock);
  return fIsLost;
}

void VrelConnection::lose() {
  std::map<uint64_t, Handler> questions;
  {
    const std::lock_guard guard(fLock);
    if (std::exchange(fIsLost, true)) return;
    if (fSource) EventThread::shared().cancel(std::exchange(fSource, 0));
    questions.swap(fQuestions);
  }
  for (const auto& [number, reply] : questions) reply(nullptr);
  fEvents->async([self = shared_from_this()] { self->handle(nullptr); });
}

void VrelConnection::handle(const VrelMessage* message) {
  const Handler handler = fHandler;  // it may close the connection, which forgets it
  if (handler) handler(message);
}

// -- Sending

void VrelConnection::write(const VrelMessage& message) {
  const std::string bytes = message.encoded();
  const auto size = static_cast<uint32_t>(bytes.size());
  std::string frame(reinterpret_cast<const char*>(&size), sizeof(size));
  frame += bytes;
  const std::lock_guard guard(fSending);
  for (std::string_view rest = frame; !rest.empty();) {
    const ssize_t count = ::send(fSocket.descriptor(), rest.data(), rest.size(), MSG_NOSIGNAL);
    if (count < 0 && errno == EINTR) continue;
    // The rest of a message cannot be sent later, and nobody answers one that did not arrive.
    if (count < 0) return endReading();
    rest.remove_prefix(static_cast<size_t>(count));
  }
}

void VrelConnection::send(const VrelMessage& message) {
  write(message);
}

void VrelConnection::sendForReply(VrelMessage message, Handler reply) {
  message.fKind = VrelMessage::Kind::Question;
  {
    const std::lock_guard guard(fLock);
    if (!fIsLost) {
      message.fNumber = ++fLastNumber;
      fQuestions.emplace(message.fNumber, std::move(reply));
    }
  }
  if (message.fNumber == 0) return reply(nullptr);
  write(message);
}

std::optional<VrelMessage> VrelConnection::sendAndWait(const VrelMessage& message) {
  std::optional<VrelMessage> answer;
  const TRef<DispatchSemaphore*> hasAnswer = DispatchSemaphore::make(0);
  // Holds the semaphore, which the waiting thread may let go while `signal` has yet to return.
  sendForReply(message, [&answer, hasAnswer](const VrelMessage* reply) {
    if (reply) answer = *reply;
    hasAnswer->signal();
  });
  hasAnswer->wait();
  return answer;
}

void VrelConnection::close() {
  const auto forget = [this] { fHandler = nullptr; };
  if (fEvents->isCurrent()) {
    forget();
  } else {
    fEvents->sync(forget);
  }
  lose();
  shutdown(fSocket.descriptor(), SHUT_RDWR);
}
