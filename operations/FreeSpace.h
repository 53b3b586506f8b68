// A service of the desktop that frees space on a volume by deleting what can be had again. Linux
// has none, so only tests make such requests.
#pragma once

#include <atomic>
#include <cstdint>
#include <memory>

#include "foundation/String.h"

class IFreeSpaceRequest {
 public:
  virtual ~IFreeSpaceRequest() = default;
  virtual bool Run() = 0;     // returns once the request has ended; false when it has failed
  virtual void Cancel() = 0;  // on any thread, also before Run; ends the request
};

struct TFreeSpaceDemand {
  TString mountPoint;
  uint64_t bytes;
  bool mayAskUser;
  TString label;
};
using FreeSpaceRequestMaker = std::shared_ptr<IFreeSpaceRequest> (*)(const TFreeSpaceDemand&);

inline std::atomic<FreeSpaceRequestMaker> gFreeSpaceRequestMaker = nullptr;
