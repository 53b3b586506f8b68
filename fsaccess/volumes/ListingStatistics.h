// Figures of the listings of each folder, for those who tune the system. TFSVolumeInfo inherits
// these. Any thread may call.
#pragma once

#include "foundation/String.h"
#include "platform/objects/Collections.h"

class ListingStatistics {
 public:
  static void UpdateIterationPerfData(const TString& path, double duration,
                                      bool shouldHaveUsedReadDir, bool didUseReadDir,
                                      unsigned long numberOfItems);

  // How often exactly this path was listed, and the figures of the last time. Null when never.
  static TRef<QkDictionaryRef> CopyPerfCounterForPath(const TString& path);
};
