// The progress that a node shows beside its name.
#include "fsinfo/providers/DeviceOperations.h"
#include "nodes/Node.h"
#include "nodes/properties/ProgressMap.h"

namespace {

std::optional<TProgressInfo> ProgressOfDevice(const DruvDevice& device) {
  const TRef<ZvProgress*> progress = DruvDeviceOperationProgress(&device);
  if (!progress) return std::nullopt;
  // A fraction from 0 to 1, shown as a percentage: 0.25 becomes 25. A cancelled operation counts
  // as ended whatever its fraction is.
  const double fraction = progress->fractionCompleted();
  const bool hasEnded = fraction == 1.0 || progress->isCancelled();
  return TProgressInfo{
      .state = hasEnded ? kNodeInlineProgressEnded : kNodeInlineProgressRunning,
      .whole = {progress->totalUnitCount(), progress->completedUnitCount(),
                static_cast<float>(fraction * 100)},
      .canCancel = progress->isCancellable(),
      .canPause = progress->isPausable(),
  };
}

std::optional<TProgressInfo> ProgressOfCopy(const TFSInfo& record) {
  if (!record.Has(RecordFlag::kShowsProgress)) return std::nullopt;
  // Below zero means that no amount is known yet: -1 gives the started state, while 0 already
  // counts as running. The negative number itself is passed on as the percentage.
  const double percentage = record.Stored(&TFSInfoOverflow::operationPercentage);
  return TProgressInfo{
      .state = percentage < 0 ? kNodeInlineProgressStarted : kNodeInlineProgressRunning,
      .whole = {.percentage = static_cast<float>(percentage)},
      .operationType = kNodeInlineProgressCopyOperation,
  };
}

}  // namespace

TRef<QkDictionaryRef> TNode::CopyInlineProgress() const {
  const TFSInfo::Ptr record = GetFSInfo();
  const TRef<DruvDevice*> device = record->GetDruvDevice();
  // A device answers for itself alone. For other nodes published progress comes first, and the
  // record's copy percentage is used only when there is none. The result is null if no source has
  // anything.
  auto progress = device ? ProgressOfDevice(*device) : TProgressMap::GetProgress(*this);
  if (!device && !progress) progress = ProgressOfCopy(*record);
  return progress ? progress->CreateProgressDictionary() : nullptr;
}
