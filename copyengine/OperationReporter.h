// How a copy reaches whoever has started it: with its progress, its errors and its questions.
//
// The reader of a copy calls it on one thread, and the writer on another, also at once. Error
// reports of the whole process come one at a time.
#pragma once

#include <string>

#include "fsaccess/items/URLInfo.h"
#include "tamsket/Copying.h"

class TOperationReporter {
 public:
  using Ptr = TQkURLInfo::Ptr;

  struct Counts {
    int64_t bytes = 0;
    int64_t visibleItems = 0;
    int64_t items = 0;
  };
  // What is done so far.
  struct Progress : Counts {
    Ptr source;  // the item that is being copied, and its copy; null at first
    Ptr destination;
    int64_t throughput = 0;  // in bytes a second, 0 until it is known
    bool isFinal = false;
  };

  struct Error {
    int32_t status = 0;
    Ptr subject = nullptr;      // the package around the item, or the item
    Ptr source = nullptr;       // null when the error is about no single item
    Ptr destination = nullptr;  // the folder
    TString name = {};
    Ptr related = nullptr;  // what the client wanted in the item's place
    bool isReadError = false;
  };

  // What is to become of an item.
  struct Decision {
    _PreProcOperationKind kind = kPreProcCopy;
    TRef<QkURLRef> url;
    TRef<QkURLRef> version;
  };

  virtual ~TOperationReporter() = default;

  // By earlier copies of the same operation. The copy counts on from there.
  virtual Counts DoneBefore() const { return {}; }
  virtual bool WantsStatus() const = 0;  // whether the next one does anything
  virtual void UpdateStatus(const Progress& progress) = 0;
  virtual uint32_t StatusChangeInterval() const = 0;  // in sixtieths of a second
  virtual bool CancelRequested() = 0;
  // 0 goes on without the item. Anything else ends the copy, and is its status.
  virtual int32_t ReportError(const Error& error) = 0;

  virtual Decision OperationPre(const Ptr& source, const Ptr& destination) = 0;
  virtual Decision OperationKXKPre(const Ptr& source, bool flag, const Ptr& destination) = 0;
  virtual bool WantsPost() const = 0;  // whether the next one does anything
  virtual void OperationPost(const Ptr& source, const Ptr& destination,
                             NodeNodeOperationPostProcResultFlags flags) = 0;

  // The contents of an item did not arrive.
  virtual int32_t OperationCoordination(const Ptr& source, const Ptr& destination,
                                        TRef<QkURLRef>& url) = 0;
  virtual void OperationCloudFault(const Ptr& source, const Ptr& destination) = 0;

  // The root's copy is whole.
  virtual void FlushRootLock(const Ptr& target) = 0;
};
