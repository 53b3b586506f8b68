// A fixture for tests that have the helper work as an operation does: it places a placeholder, asks
// for a copy, and answers questions.
#pragma once

#include <functional>
#include <map>
#include <string>

#include "copyengine/CopyTest.h"
#include "services/HelperContext.h"
#include "tamsket/Operations.h"

class HelperTest : public CopyTest {
 protected:
  class Client final : public TVKHelperContext {
   public:
    std::function<OperationResolution(const VrelMessage& question)> onError;
    std::map<std::string, VrelMessage> last;  // of each kind, while no request is under way

    using TVKHelperContext::SendMessageAndWait;

   private:
    void HandleMsgFromHelper(const VrelMessage& message) override {
      const std::string name = message.get(HelperProtocol::kRequest);
      last[name] = message;
      if (name == HelperProtocol::kReportError) {
        const OperationResolution answer = onError ? onError(message) : kResolutionCancel;
        Answer(message.reply().set(HelperProtocol::kResolution, answer));
      } else if (name.ends_with("_Reply")) {
        ReplyReceived(message);
      }
    }
  };

  void SetUp() override { ASSERT_EQ(client.LaunchTamsketHelper(false, resumes), kStatusOK); }

  int32_t Place(const std::string& source, const std::string& folder, const std::string& name) {
    return client.SendMessageAndWait(HelperProtocol::Named(HelperProtocol::kChildCreateLock.request)
                                         .set(HelperProtocol::kSourcePath, At(source))
                                         .set(HelperProtocol::kParentPath, At(folder))
                                         .set(HelperProtocol::kNewName, name),
                                     &reply);
  }

  VrelMessage Request(const HelperProtocol::Late& kind, OperationType type,
                      const std::string& source, const std::string& folder,
                      const std::string& name = "") const {
    return HelperProtocol::Named(kind.request)
        .set(HelperProtocol::kRequestedOperation, type)
        .set(HelperProtocol::kSourcePath, At(source))
        .set(HelperProtocol::kDestinationPath, At(folder))
        .set(HelperProtocol::kTargetName, name);
  }
  int32_t Send(const VrelMessage& request) {
    reply = {};
    return client.SendMessageAndWait(request, &reply);
  }
  // Copies or moves the item.
  int32_t Perform(OperationType type, const std::string& source, const std::string& folder,
                  int64_t options = 0) {
    return Send(Request(HelperProtocol::kRunCopyMove, type, source, folder)
                    .set(HelperProtocol::kMoveCopyOptions, options));
  }
  int64_t Completed() const { return reply.get(HelperProtocol::kCompletedOperation); }

  bool resumes = false;
  VrelMessage reply;
  Client client;
};
