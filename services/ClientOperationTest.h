// A fixture for tests of the operations that clients start: OperationTest, with the real ones.
#pragma once

#include "operations/OperationMaker.h"
#include "operations/OperationTest.h"
#include "services/ScriptedHelper.h"
#include "services/Services.h"

class ClientOperationTest : public OperationTest {
 protected:
  ClientOperationTest() { InstallServices(); }
  ~ClientOperationTest() override {
    gOperationMaker = nullptr;
    gHelperMaker = nullptr;
  }

  // Runs what the first record's type says, with one request if it takes any.
  void Start(TSuboperationRequest request = {}) { StartAll({std::move(request)}); }
  void StartAll(const std::vector<TSuboperationRequest>& requests) {
    fReports.clear();
    fOptions.cancelled = 0;
    const TRef<TOperation*> operation = CreateNewOperation(Selector(), "", fOperationOptions);
    ASSERT_TRUE(operation);
    SetHandlers(*operation);
    fTask = TNodeOperationTask::Make(operation);
    fTask->Run();
    for (const TSuboperationRequest& each : requests)
      fTask->RequestSuboperation(std::make_shared<TSuboperationRequest>(each));
    Request(kLastSuboperation);
    fEnd.acquire();
  }
  static std::string Error(int32_t status) { return "error " + std::to_string(status); }

  static constexpr auto kSucceed = [](const VrelMessage&, VrelMessage&) { return kStatusOK; };
};
