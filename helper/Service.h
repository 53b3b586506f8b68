// Serves one client until it is gone: takes its requests, carries them out, and answers.
//
// A request that the user is refused goes to the elevated copy, if the client allows it. There the
// client is the user's own helper.
#pragma once

#include "helper/ElevatedCopy.h"
#include "helper/Requests.h"

class TService {
 public:
  explicit TService(TClient& client, bool isElevated) : fClient(client), fElevatedCopy(client) {
    fState.isElevated = isElevated;
  }

  void Run();

 private:
  int32_t Handle(const VrelMessage& request, const RequestKind* kind, VrelMessage& reply);
  int32_t ShakeHands(const VrelMessage& handshake);
  int32_t RunElevated(const VrelMessage& request, VrelMessage& reply);

  TClient& fClient;
  HelperState fState;
  VrelMessage fHandshake;
  ElevatedCopy fElevatedCopy;
};
