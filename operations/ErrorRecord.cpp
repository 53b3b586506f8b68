/*
 * Makes the records that an operation hands to its client, either around an iterator of conflicts
 * or for a single error with its item and side. The body holds plain pointers and a path buffer of
 * fixed size. The counted references kept beside it hold on to the error object and the operation
 * for as long as the record exists.
 */
#include "operations/ErrorRecord.h"

#include "foundation/Log.h"
#include "foundation/Redaction.h"
#include "fsaccess/items/URLInfo.h"
#include "fsinfo/FSInfo.h"
#include "operations/Operation.h"

TOperationErrorRecord::TOperationErrorRecord(OperationType type, int32_t error, Side side) {
  fBody.error = error;
  fBody.operation = type;
  fBody.readError = side == Side::Read;
}

TOperationErrorRecord::~TOperationErrorRecord() = default;

// An item without a path is named by its URL, and so is one whose path is too long for a record.
// What is too long here is cut.
void TOperationErrorRecord::SetPath(const TString& path, QkURLRef url) {
  TString text = path;
  // A file URL gives its path and any other URL its whole text. With neither path nor URL the text
  // stays empty.
  if (text.IsEmpty() && url) text = url->isFileURL() ? url->path() : url->absoluteString();
  // One byte is held back, so that the zero with which the body was initialized still ends a text
  // that fills the buffer.
  const std::string_view bytes = text.Utf8().substr(0, sizeof fBody.path - 1);
  bytes.copy(fBody.path, bytes.size());
}

// Sets both together: the body's pointer is for the client, and the member keeps the operation
// alive behind it.
void TOperationErrorRecord::SetOperation(TOperation* operation) {
  fOperation = operation;
  fBody.runningOperation = operation;
}

TRef<TOperationErrorRecord*> TOperationErrorRecord::Make(OperationIterator* records) {
  TAutoRef<TOperationErrorRecord*> made(
      new TOperationErrorRecord(kOperationNone, kStatusOK, Side::Read));
  made->fRecords = records;
  // The body points into this very object, so it must not be copied to another record or used
  // after this one is gone. An iterator written through the pointer shows up in Records().
  made->fBody.conflictIterator = &made->fRecords;
  return made;
}

TRef<TOperationErrorRecord*> TOperationErrorRecord::Make(OperationType type, int32_t error,
                                                         const TQkURLInfo* item, Side side) {
  TAutoRef<TOperationErrorRecord*> made(new TOperationErrorRecord(type, error, side));
  if (item) made->SetPath(item->Path(), item->URL());
  if (LogWithVantlogEnabled()) {
    if (item) {
      // The format marks the path as public, so only its sanitized form may be passed.
      LogMessage(TLogCategory::CopyEngine, QkLogLevel::Error,
                 "Error %d at path: %{public}@ on %{public}s", error, SanitizedPath(item->Path()),
                 side == Side::Read ? "read" : "write");
    } else {
      LogMessage(TLogCategory::CopyEngine, QkLogLevel::Error, "Error %d with no path", error);
    }
  }
  return made;
}

TRef<TOperationErrorRecord*> TOperationErrorRecord::Make(OperationType type, int32_t error,
                                                         const TFSInfo* item, Side side,
                                                         QkErrorRef errorObject) {
  TAutoRef<TOperationErrorRecord*> made(new TOperationErrorRecord(type, error, side));
  // The temporary reference to the URL lasts until SetPath has returned, which is enough because
  // the text is copied into the body.
  if (item) made->SetPath(item->Path(), item->QkURL().get());
  made->fErrorObject = errorObject;
  made->fBody.errorObject = errorObject;
  return made;
}
