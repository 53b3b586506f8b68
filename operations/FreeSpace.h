// A service of the desktop that frees space on a volume by deleting what can be had again. Linux
// has none, so only tests make such requests.
#pragma once

#include <atomic>
#include <cstdint>
#include <functional>
#include <memory>

#include "foundation/String.h"

class IFreeSpaceRequest {
 public:
  // 1, 4, 5 and 8 say that the request has ended, 6 and 7 that it has failed, others that it is
  // under way.
  using Report = std::function<void(int status)>;

  virtual ~IFreeSpaceRequest() = default;
  virtual void Begin(Report report) = 0;  // returns at once
  virtual void Cancel() = 0;              // on any thread; ends the request
};

struct TFreeSpaceDemand {
  TString mountPoint;
  uint64_t bytes;
  bool mayAskUser;
  TString label;
};
using FreeSpaceRequestMaker = std::shared_ptr<IFreeSpaceRequest> (*)(const TFreeSpaceDemand&);

inline std::atomic<FreeSpaceRequestMaker> gFreeSpaceRequestMaker = nullptr;
