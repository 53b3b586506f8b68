// How folders are listed, for the whole process. The preferences are read on first use; a client
// may overrule them. TFSVolumeInfo inherits these. Any thread may call.
#pragma once

class ListingSettings {
 public:
  static bool ShouldWriteNetworkPropertyStores();
  static bool ShouldSkipXjProperties();
  static bool ShouldRecordIterationTimes();
  static void SetPopulationPrefs(bool noNetworkStores, bool canUseReadDir, bool timeIterations);

  // Whether the peer-sharing volume is listed through the network browser.
  static bool UseNWBrowserForSkimlet();

 protected:
  static bool CanUseReadDir();
};
