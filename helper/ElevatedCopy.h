// The helper's link to its elevated copy, which repeats as root what the user was refused.
//
// The copy is started for the first request that needs it. That is when an administrator is asked,
// once in the life of the helper. What the copy reports and asks while it works goes on to the
// client, and the client's commands go on to the copy. Belongs to the thread that does the work,
// which must be the main one (platform/system/Elevation.h).
#pragma once

#include <memory>

#include "helper/Job.h"
#include "platform/system/ChildProcess.h"

enum class Consent : uint8_t {
  Given,
  Dismissed,    // by the user
  Unavailable,  // nobody can be asked
};

class ElevatedCopy {
 public:
  explicit ElevatedCopy(TClient& client) : fClient(client) {}
  ~ElevatedCopy();  // ends it, and waits a few seconds for that
  ElevatedCopy(const ElevatedCopy&) = delete;
  ElevatedCopy& operator=(const ElevatedCopy&) = delete;

  Consent Start(const VrelMessage& handshake);  // asks only once
  // Returns the status of the copy's reply, and takes over all of it.
  int32_t Run(const VrelMessage& request, HelperState& state, VrelMessage& reply);

 private:
  Consent AskForConsent(const VrelMessage& handshake);
  void PassOn(const VrelMessage* message);
  void End();

  TClient& fClient;
  std::optional<Consent> fConsent;
  std::unique_ptr<ChildProcess> fProgram;
  VrelConnection::Ptr fConnection;
};

// Counts go on across both processes: they travel with each request, and back with its reply.
void WriteCounts(const HelperState& state, VrelMessage& message);
void ReadCounts(const VrelMessage& message, HelperState& state);
