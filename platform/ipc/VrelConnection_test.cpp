/*
 * Joins two connections over both ends of one socket pair inside a single process and checks what
 * either end hears. The client's handler notes the text of each message, or "lost", in a vector
 * and then releases a semaphore; a test that expects entries acquires it once for each before it
 * reads the vector. The other end stays a bare socket until a test starts a peer on it, so a test
 * can also write raw bytes there.
 */
#include "platform/ipc/VrelConnection.h"

#include <gmock/gmock.h>
#include <sys/socket.h>
#include <unistd.h>

#include <semaphore>

namespace {

using namespace std::string_literals;
using testing::ElementsAre;

constexpr VrelKey<std::string> kText{"text"};
constexpr VrelKey<bool> kFlag{"flag"};
constexpr VrelKey<int64_t> kSigned{"signed"};
constexpr VrelKey<uint64_t> kUnsigned{"unsigned"};
constexpr VrelKey<double> kDouble{"double"};
constexpr VrelKey<VrelData> kData{"data"};
constexpr VrelKey<VrelList> kList{"list"};

class VrelConnectionTest : public testing::Test {
 protected:
  VrelConnectionTest() {
    int pair[2];
    // ASSERT_EQ contains a return statement, which a constructor cannot have.
    EXPECT_EQ(socketpair(AF_UNIX, SOCK_STREAM | SOCK_CLOEXEC, 0, pair), 0);
    fOther = OpenFile(pair[1]);
    fClient = VrelConnection::make(OpenFile(pair[0]), [this](const VrelMessage* message) {
      // The entry is stored before the semaphore is released, so the thread that acquires it may
      // read the vector without a lock.
      fReceived.push_back(message ? message->get(kText) : "lost");
      fHasCome.release();
    });
  }
  ~VrelConnectionTest() override {
    // The handlers use members of this object. Closing waits until they have returned, so none of
    // them runs on while the members are destroyed. A test that starts no peer leaves fPeer null.
    fClient->close();
    if (fPeer) fPeer->close();
  }

  void StartPeer(VrelConnection::Handler handler) {
    // Handlers that answer use fPeer, which is set only after make has returned. The client must
    // therefore send its first message after this call.
    fPeer = VrelConnection::make(std::move(fOther), std::move(handler));
  }
  static VrelMessage Text(std::string text) { return VrelMessage().set(kText, std::move(text)); }

  OpenFile fOther;
  std::vector<std::string> fReceived;  // once fHasCome says so
  std::counting_semaphore<> fHasCome{0};
  VrelConnection::Ptr fClient;
  VrelConnection::Ptr fPeer;
};

TEST_F(VrelConnectionTest, CarriesEveryKindOfValue) {
  StartPeer([this](const VrelMessage* message) {
    if (!message) return;
    fPeer->send(message->reply()
                    .set(kFlag, message->get(kFlag))
                    .set(kSigned, message->get(kSigned))
                    .set(kUnsigned, message->get(kUnsigned))
                    .set(kDouble, message->get(kDouble))
                    .set(kText, message->get(kText))
                    .set(kData, message->get(kData))
                    .set(kList, message->get(kList)));
  });
  // The suffix keeps the zero byte and what follows it: 13 bytes, where a plain literal would end
  // after 11.
  const std::string text = "no UTF-8: \xff\0."s;
  const std::optional<VrelMessage> answer = fClient->sendAndWait(Text(text)
                                                                     .set(kFlag, true)
                                                                     .set(kSigned, -5)
                                                                     .set(kUnsigned, ~0ull)
                                                                     .set(kDouble, 0.5)
                                                                     .set(kData, {1, 0})
                                                                     .set(kList, {{}, {2}}));
  ASSERT_TRUE(answer);
  EXPECT_TRUE(answer->get(kFlag));
  EXPECT_EQ(answer->get(kSigned), -5);
  EXPECT_EQ(answer->get(kUnsigned), ~0ull);
  EXPECT_EQ(answer->get(kDouble), 0.5);
  EXPECT_EQ(answer->get(kText), text);
  EXPECT_EQ(answer->get(kData), VrelData({1, 0}));
  EXPECT_EQ(answer->get(kList), VrelList({{}, {2}}));
  // The value under "text" is a string, so has() is false for an int64_t and get() falls back to
  // 0.
  EXPECT_EQ(answer->get(VrelKey<int64_t>{"text"}), 0);  // of another kind
}

TEST_F(VrelConnectionTest, RepliesPassAMessageThatIsBeingHandled) {
  std::binary_semaphore isAnswered{0};
  StartPeer([&](const VrelMessage* message) {
    if (!message) return;
    if (message->get(kText) == "question") return fPeer->send(message->reply());
    isAnswered.acquire();
    fPeer->send(Text("handled"));
  });
  const VrelConnection::Ptr client = fClient;
  client->send(Text("slow"));
  isAnswered.release();
  EXPECT_TRUE(client->sendAndWait(Text("question")));
  fHasCome.acquire();
  // The reply went to sendAndWait and not to the handler, so it left no entry here.
  EXPECT_THAT(fReceived, ElementsAre("handled"));
}

TEST_F(VrelConnectionTest, ALongMessageArrivesWhole) {
  StartPeer([this](const VrelMessage* message) {
    if (message) fPeer->send(*message);
  });
  // Far more than a socket usually takes at once, so the message comes in pieces that have to be
  // joined.
  const std::string text(5'000'000, 'x');
  fClient->send(Text(text));
  fHasCome.acquire();
  EXPECT_THAT(fReceived, ElementsAre(text));
}

TEST_F(VrelConnectionTest, WhoeverWaitsHearsOfTheLoss) {
  StartPeer([this](const VrelMessage* message) {
    // This closes the connection from its own handler, the one caller for which close does not
    // wait. No reply is ever sent, so only the loss can wake the client.
    if (message) fPeer->close();
  });
  EXPECT_FALSE(fClient->sendAndWait(Text("never answered")));
  fHasCome.acquire();
  EXPECT_THAT(fReceived, ElementsAre("lost"));
  // With the loss already known, a new question has to return as well and not wait for a reply
  // that cannot come.
  EXPECT_FALSE(fClient->sendAndWait(Text("sent to nobody")));
}

TEST_F(VrelConnectionTest, APeerThatSendsRubbishIsGone) {
  // No peer is started, and fOther stays open: the loss comes from the bytes themselves and not
  // from a closed socket. The suffix keeps the zeros, so nine bytes are written.
  const std::string rubbish = "\x05\0\0\0abcde"s;
  ASSERT_EQ(write(fOther.descriptor(), rubbish.data(), rubbish.size()),
            static_cast<ssize_t>(rubbish.size()));
  fHasCome.acquire();
  EXPECT_THAT(fReceived, ElementsAre("lost"));
}

TEST_F(VrelConnectionTest, WhatHasComeIsHandledThoughReadingEnds) {
  StartPeer([](const VrelMessage*) {});
  fPeer->send(Text("last"));
  fClient->endReading();
  // Once for the message and once for the loss.
  fHasCome.acquire();
  fHasCome.acquire();
  EXPECT_THAT(fReceived, ElementsAre("last", "lost"));
  EXPECT_TRUE(fClient->isLost());
  EXPECT_FALSE(fClient->sendAndWait(Text("question")));
}

TEST_F(VrelConnectionTest, NothingIsHandledAfterClosing) {
  StartPeer([](const VrelMessage*) {});
  fClient->close();
  fPeer->send(Text("late"));
  fPeer->close();
  EXPECT_FALSE(fClient->sendAndWait(Text("question")));
  // It may be read without the semaphore, as close has waited for the handler and ended its calls.
  // Not even "lost" is noted.
  EXPECT_TRUE(fReceived.empty());
}

}  // namespace
