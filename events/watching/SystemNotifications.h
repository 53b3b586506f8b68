// TSystemNotificationTask turns notices from outside the library into work on the graph: changes on
// disk, volumes that come and go, and changes of the system's settings. It exists while the library
// is open.
#pragma once

#include <cstdint>

#include "foundation/String.h"
#include "platform/threads/Dispatch.h"
#include "platform/volumes/VolumeObserver.h"

// Notices of the distributed centre. Each names its volume by number, under kVolumeRefNumKey.
inline ZvString* const kUnmountAssistantStarted = "com.corvell.felvonarrith.process.start"_qk;
inline ZvString* const kUnmountAssistantEnded = "com.corvell.felvonarrith.process.end"_qk;
inline ZvString* const kFSFileManagerVolumePropertyChanged =
    "kFSFileManagerVolumePropertyChanged"_qk;
inline ZvString* const kVolumeRefNumKey = "VolumeRefNum"_qk;

class TSystemNotificationTask {
 public:
  // The serial queue on which changes on disk are handled. Made on first use.
  static DispatchQueue* SystemNotificationQueue();

  // For the first open, after TNode::Initialize, and the last close; under the context mutex.
  static void MakeSystemNotificationTask();
  static void FinalizeSystemNotificationTask();

  // Has the changes in a folder reported, with `deep` also those below it. Counted, and for any
  // thread. Starting opens the folders on the way, so hold no lock. An empty path starts nothing.
  // For the folder of a node, call TNode::UpdateWatches instead, which follows renames.
  static void StartObservingDirectory(const TString& path, bool deep);
  static void StopObservingDirectory(const TString& path, bool deep);

 private:
  TSystemNotificationTask();
  ~TSystemNotificationTask();

  const TRef<QkVolumeObserver*> fVolumeObserver;
  const int32_t fPurgeableToken;
};
