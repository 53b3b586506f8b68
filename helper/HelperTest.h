// A fixture for tests of the helper program. The test is its client.
#pragma once

#include <functional>
#include <map>
#include <string>
#include <utility>
#include <vector>

#include "fsinfo/RecordTest.h"
#include "services/HelperContext.h"

// Notes what the program reports, and answers what it asks.
class HelperClient final : public TVKHelperContext {
 public:
  ~HelperClient() override { Quit(); }

  std::function<int64_t(const VrelMessage& question)> answer = [](const VrelMessage&) {
    return kResolutionCancel;
  };
  // Read them only after the reply.
  std::map<std::string, VrelMessage> last;  // of each kind
  std::vector<VrelMessage> questions;

 private:
  void HandleMsgFromHelper(const VrelMessage& message) override {
    const std::string name = message.get(HelperProtocol::kRequest);
    last[name] = message;
    if (name.ends_with("_Reply")) return ReplyReceived(message);
    if (!message.isQuestion()) return;
    questions.push_back(message);
    Answer(message.reply().set(HelperProtocol::kResolution, answer(message)));
  }
};

class HelperTest : public RecordTest {
 protected:
  void SetUp() override { ASSERT_EQ(client.LaunchTamsketHelper(false, resumes), kStatusOK); }

  VrelMessage Request(const char* name, const std::string& source) const {
    return HelperProtocol::Named(name).set(HelperProtocol::kSourcePath, At(source));
  }
  // For a request that has a late reply.
  int32_t Send(const VrelMessage& request) {
    reply = {};
    return client.SendMessageAndWait(request, &reply);
  }

  // Of all questions, the name of the item and the status.
  std::vector<std::pair<std::string, int64_t>> Questions() const {
    std::vector<std::pair<std::string, int64_t>> questions;
    for (const VrelMessage& each : client.questions) {
      const std::string path = each.get(HelperProtocol::kErrorPath);
      questions.emplace_back(path.substr(path.rfind('/') + 1),
                             each.get(HelperProtocol::kOperationStatus));
    }
    return questions;
  }

  bool resumes = false;
  VrelMessage reply;
  HelperClient client;
};
