// A fixture for tests of single requests to the helper program. The test is its client.
#pragma once

#include <functional>
#include <mutex>
#include <vector>

#include "fsinfo/RecordTest.h"
#include "services/HelperContext.h"

class RequestTest : public RecordTest {
 protected:
  using Message = VrelMessage;

  // Notes what the program reports, and gives one answer to all that it asks.
  class Client final : public TVKHelperContext {
   public:
    ~Client() override { Quit(); }

    Message Make(const char* request, const std::string& source) const {
      return CreateMessageForHelper(request).set(HelperProtocol::kSourcePath, source);
    }
    // Sends a request that has a late reply, and returns its status.
    int32_t Run(const Message& request) {
      EXPECT_EQ(Connect(), kStatusOK);
      return SendMessageAndWait(request);
    }
    int32_t Ask(const Message& request, Message* reply = nullptr) {
      EXPECT_EQ(Connect(), kStatusOK);
      return SendMessageWithReplySync(request, reply);
    }

    int64_t fAnswer = 0;
    // Read them only after the reply.
    std::vector<Message> fReports;
    std::vector<Message> fQuestions;

   private:
    void HandleMsgFromHelper(const Message& message) override {
      const std::string name = message.get(HelperProtocol::kRequest);
      if (name.ends_with("_Reply")) return ReplyReceived(message);
      const bool isQuestion = message.has(HelperProtocol::kOperationStatus);
      (isQuestion ? fQuestions : fReports).push_back(message);
      if (isQuestion) Answer(message.reply().set(HelperProtocol::kResolution, fAnswer));
    }
  };

  // Of all questions, the name of the item and the status.
  std::vector<std::pair<std::string, int64_t>> Questions() const {
    std::vector<std::pair<std::string, int64_t>> questions;
    for (const Message& each : fClient.fQuestions) {
      const std::string path = each.get(HelperProtocol::kErrorPath);
      questions.emplace_back(path.substr(path.rfind('/') + 1),
                             each.get(HelperProtocol::kOperationStatus));
    }
    return questions;
  }

  Client fClient;
};
