// How far the copy or transfer of one item has come. tamsket/InlineProgress.h explains the fields.
#pragma once

#include <memory>

#include "foundation/String.h"
#include "platform/objects/Collections.h"
#include "tamsket/InlineProgress.h"

// How a client's wish reaches the program that is at work.
class IProgressCanceller {
 public:
  virtual ~IProgressCanceller() = default;
  virtual void CancelTaskForProgress(bool byUser) = 0;
};

struct TProgressInfo {
  struct Amounts {
    int64_t total = 0;
    int64_t completed = 0;
    float percentage = 0;
    bool operator==(const Amounts&) const = default;
  };

  int8_t state = kNodeInlineProgressEnded;
  Amounts whole{};
  Amounts download{};
  Amounts upload{};
  float timeEstimate = 0;
  bool canCancel = false;
  bool canPause = false;
  bool isUserDownload = false;
  TString operationType{};
  TRef<ZvObject*> image{};
  std::shared_ptr<IProgressCanceller> canceller{};

  bool operator==(const TProgressInfo&) const = default;
  // What later reports do not change.
  void KeepFixedPartOf(const TProgressInfo& first) {
    isUserDownload = first.isUserDownload;
    image = first.image;
    canceller = first.canceller;
  }
  TRef<QkDictionaryRef> CreateProgressDictionary() const;
};
