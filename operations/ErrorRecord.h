// A question of an operation to its client: an error, or the conflicts that it has found.
//
// The operation makes the record, hands its body to the client and waits. The client writes its
// answer into the body before it posts its reply, so the two never use it at the same time. Events
// may keep a record for longer than the question lasts.
#pragma once

#include "foundation/CountedClasses.h"
#include "foundation/RefCount.h"
#include "foundation/String.h"
#include "platform/objects/Error.h"
#include "tamsket/Operations.h"

class TFSInfo;
class TQkURLInfo;

class TOperationErrorRecord : public TCounted<TOperationErrorRecord> {
 public:
  enum class Side { Read, Write };

  static TRef<TOperationErrorRecord*> Make(OperationIterator* records);  // of conflicts
  // The item may be null.
  static TRef<TOperationErrorRecord*> Make(OperationType type, int32_t error,
                                           const TQkURLInfo* item, Side side);
  static TRef<TOperationErrorRecord*> Make(OperationType type, int32_t error, const TFSInfo* item,
                                           Side side, QkErrorRef errorObject = nullptr);

  OperationErrorRecord& Body() { return fBody; }
  OperationIterator* Records() const { return fRecords; }
  void SetOperation(TOperation* operation);
  const TOperation* Operation() const { return fOperation.get(); }

 private:
  friend TCounted;
  TOperationErrorRecord(OperationType type, int32_t error, Side side);
  ~TOperationErrorRecord();
  void SetPath(const TString& path, QkURLRef url);

  OperationErrorRecord fBody = {};
  OperationIterator* fRecords = nullptr;  // the body's `conflictIterator` points here
  TRef<QkErrorRef> fErrorObject;
  TRef<TOperation*> fOperation;
};
