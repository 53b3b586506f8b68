// How far the copy or transfer of one item has come. tamsket/InlineProgress.h explains the fields.
#pragma once

#include "foundation/String.h"
#include "platform/objects/Collections.h"
#include "tamsket/InlineProgress.h"

struct TProgressInfo {
  struct Amounts {
    int64_t total = 0;
    int64_t completed = 0;
    float percentage = 0;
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

  TRef<QkDictionaryRef> CreateProgressDictionary() const;
};
