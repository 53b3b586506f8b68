// Serves one client until it is gone: takes its requests, carries them out, and answers.
#pragma once

#include "helper/Requests.h"

class TService {
 public:
  explicit TService(TClient& client, bool isElevated) : fClient(client) {
    fState.isElevated = isElevated;
  }

  void Run();

 private:
  int32_t Handle(const VrelMessage& request, const RequestKind* kind, VrelMessage& reply);
  int32_t ShakeHands(const VrelMessage& handshake);

  TClient& fClient;
  HelperState fState;
};
