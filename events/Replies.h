// An operation's report that waits for the client's reply.
//
// The client replies by a number, so a reply that comes twice or too late finds nothing and harms
// nothing. Any thread may reply.
#pragma once

#include <optional>

#include "tamsket/Events.h"

struct OperationOptionsBlock;

class TPendingReply {
 public:
  enum class Outcome {
    Replied,
    Abandoned,  // nobody is left who could reply
  };

  // Puts a new handle into the block's reply slot. A block has one slot, so this waits until an
  // earlier report of the operation has ended.
  explicit TPendingReply(OperationOptionsBlock& options);
  ~TPendingReply();  // empties the slot
  TPendingReply(const TPendingReply&) = delete;
  TPendingReply& operator=(const TPendingReply&) = delete;

  NodeReplyHandle Handle() const { return fHandle; }
  // Without a limit; the reply may have come before. A report that went to no queue and no handler
  // waits for a client that looks at the slot, and only until the operation is cancelled.
  Outcome Wait(bool isHeard = true);

  // 0 for the first reply to a report, kStatusBadParameter for any other.
  static int32_t PostReply(NodeReplyHandle handle) { return End(handle, Outcome::Replied); }
  static void Abandon(NodeReplyHandle handle) { End(handle, Outcome::Abandoned); }

 private:
  static int32_t End(NodeReplyHandle handle, Outcome outcome);

  OperationOptionsBlock& fOptions;
  NodeReplyHandle fHandle = 0;
  std::optional<Outcome> fOutcome;  // guarded by the registry's mutex
};
