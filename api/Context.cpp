#include "tamsket/Context.h"

#include <mutex>

#include "api/Entry.h"
#include "foundation/Log.h"
#include "foundation/Preferences.h"
#include "fsaccess/volumes/VolumeInfo.h"
#include "nodes/globals/StartAndStop.h"
#include "nodes/stores/DirtyMark.h"
#include "platform/system/Bundle.h"
#include "services/Services.h"

namespace {

void LogVKPath() {
  const TRef<ZvString*> path = QkBundle::pathOfLibrary();
  if (!LogWithVantlogEnabled()) return;
  if (path) {
    LogMessage(TLogCategory::General, QkLogLevel::Info, "%{public}s VK loaded at %{public}s",
               "Release", path->utf8());
  } else {
    LogMessage(TLogCategory::General, QkLogLevel::Error, "dladdr failed");
  }
}

}  // namespace

VKStatus NodeContextOpen() {
  StartLastingThreads();  // whatever uses a queue first gives them its nice value
  return Entry([] {
    if (LogWithVantlogEnabled()) LogMessage(TLogCategory::General, QkLogLevel::Debug, "VK Started");
    LogVKPath();
    InstallServices();
    OpenGraph();
    return kStatusOK;
  });
}

VKStatus NodeContextClose() {
  return Entry([] {
    CloseGraph();
    return kStatusOK;
  });
}

void _NodeContextOpenExtended() {
  TContext::gHandleFolderManager = true;
  TContext::sOpenVKStoreOnEnumeration = true;
  TContext::sManageSidebar = true;
  NodeContextOpen();
  Entry([] {
    if (UseBaylineFramework() && LogWithVantlogEnabled())
      LogMessage(TLogCategory::YBProvider, QkLogLevel::Default, "Bayline enabled");
  });
}

void WvNode::start() {
  _NodeContextOpenExtended();
}
VKStatus WvNode::end() {
  return NodeContextClose();
}

void NodeContextFlush() {
  Entry([] { TFSVolumeInfo::FlushVolumes(/*force=*/true); });
}

VKStatus _NodeContextSetOptions(uint32_t option) {
  if (option == kContextDefaults) return kStatusOK;
  if (option != kContextAllowsStoresOfRoot) return kStatusNoValue;
  TFSVolumeInfo::gAllowRootStoreCreation = true;
  return kStatusOK;
}

void _NodeSetInstantOffCallback(void (*callback)(bool isDirty)) {
  gInstantOffCallback = callback;
}

void _NodeSetCustomNodesCallBacks(void (*release)(NodeRef node, void* data)) {
  TContext::sReleaseCustomNodeCallback = release;
}

uint32_t _NodeVKFeatures() {
  return Entry([] {
    return kFeatureNodes | (UseBaylineFramework() ? kFeatureProviders : 0) |
           (TFSVolumeInfo::UseNWBrowserForSkimlet() ? kFeaturePeerBrowser : 0);
  });
}

int32_t _TamsketAPIVersion() {
  return WvNode::tamsketAPIVersion();
}
