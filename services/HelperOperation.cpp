#include "services/HelperOperation.h"

#include "fsaccess/items/URLInfo.h"
#include "nodes/sync/SyncOptions.h"

using namespace HelperProtocol;

namespace {

TString NameIn(const VrelMessage& message) {
  return TString(ZvString::withFileName(message.get(kCurrentName)));
}

}  // namespace

void TVKHelperOperation::Cancel() {
  TOperation::Cancel();
  CancelHelper();
}

// -- Requests

int32_t TVKHelperOperation::OperationSize(const TNodePtr& source, const TNodePtr& destination,
                                          TOperationRecord& record) {
  if (const int32_t status = LaunchTamsketHelper(false, true)) return status;
  const DestinationSpaceNeeds& needs = fSpaceNeeds;
  // The helper refuses a request with such a name, though the client has yet to hear of it.
  const bool isNameBad = HasAny(record.GetConflict(), kConflictBadName | kConflictNameTooLong);
  const VrelMessage request =
      CreateMessageForHelper(kOperationSizing.request)
          .set(kSourcePath, source->Path().Str())
          .set(kDestinationPath, destination ? destination->Path().Str() : "")
          .set(kTargetName, isNameBad ? "" : ActualTargetName(record).Str())
          .set(kMigration, IsMigration(record))
          .set(kRequestedOperation, record.GetRequestedOperation())
          .set(kConflicts, static_cast<int64_t>(record.GetConflict()))
          .set(kCanMerge, !HasAny(Options(), kOperationKeepsOwners))
          .set(kUserVisibleItemsTotal, needs.userVisibleItemsTotal)
          .set(kFSItemsTotal, needs.FSItemsTotal)
          .set(kLogicalBytesTotal, needs.logicalBytesTotal)
          .set(kPhysicalBytesTotal, needs.physicalBytesTotal)
          .set(kConflictPhysicalDelta, needs.conflictPhysicalDelta)
          .set(kStatusInterval, StatusInterval());
  VrelMessage sizes;
  const int32_t status = SendMessageAndWait(request, &sizes);
  if (sizes.has(kErrorStatus)) UpdateSpaceNeeds(sizes);  // else there was no answer
  return status;
}

void TVKHelperOperation::UpdateSpaceNeeds(const VrelMessage& sizes) {
  DestinationSpaceNeeds& needs = fSpaceNeeds;
  needs.userVisibleItemsTotal = sizes.get(kUserVisibleItemsCompleted);
  needs.FSItemsTotal = sizes.get(kItemsCompleted);
  needs.logicalBytesTotal = sizes.get(kLogicalBytesTotal);
  needs.physicalBytesTotal = sizes.get(kPhysicalBytesTotal);
  needs.conflictPhysicalDelta = sizes.get(kConflictPhysicalDelta);
  needs.maxFileSize = std::max(needs.maxFileSize, sizes.get(kMaxFileSize));
  needs.conflicts |= static_cast<OperationConflict>(sizes.get(kConflicts));
  needs.merge = {};
  if (!sizes.get(kMergeAllowed)) return;
  const auto count = [&](VrelKey<int64_t> key) { return static_cast<uint32_t>(sizes.get(key)); };
  needs.merge = {
      .sourceNewerConflictsCount = count(kSourceNewerCount),
      .sourceItemsNotInDestinationCount = count(kOnlyInSourceCount),
      .destinationNewerConflictsCount = count(kDestinationNewerCount),
      .destinationNewerConflictsBytes = sizes.get(kDestinationNewerBytes),
      .destinationItemsNotInSourceCount = count(kOnlyInDestinationCount),
      .matchedFilesCount = count(kMatchedCount),
      .matchedFilesBytes = sizes.get(kMatchedBytes),
      .diffMetaDataFilesCount = count(kOtherMetadataCount),
      .physicalDelta = sizes.get(kMergeDelta),
      .firstSourceConflictPath = ZvString::withFileName(sizes.get(kFirstSourceConflict)),
      .firstDestinationConflictPath = ZvString::withFileName(sizes.get(kFirstDestinationConflict)),
  };
}

int32_t TVKHelperOperation::Deleting(const TFSInfo& item, OperationResolution resolution,
                                     bool deleteBusy, bool reportProgress) {
  if (const int32_t status = LaunchTamsketHelper(false, true)) return status;
  const TString path = item.Path();
  if (path.IsEmpty()) return kStatusNoPath;
  const Record record = CurrentRecord();
  VrelMessage request =
      CreateMessageForHelper(kDeleteItem.request)
          .set(kSourcePath, path.Str())
          .set(kProcessOptions, static_cast<uint64_t>(Options()))
          .set(kDeleteLocked, fDeletesLocked || resolution == kResolutionReplace ||
                                  resolution == kResolutionReplaceApplication)
          .set(kDeleteBusy, deleteBusy)
          .set(kReportProgress, reportProgress)
          .set(kMergeResolution, resolution)
          .set(kStatusInterval, StatusInterval());
  SetNeedsAuthentication(request, !record || CanAuthenticate(*record));
  const int32_t status = SendMessageAndWait(request);
  if (status == kStatusCancelled) Cancel();
  return status;
}

// -- What the program reports and asks while it works

void TVKHelperOperation::HandleMsgFromHelper(const VrelMessage& message) {
  const std::string name = message.get(kRequest);
  if (name == kSizerUpdate) {
    UpdateStatusBytesCompleted(message.get(kBytesCompleted));
    UpdateStatusItemsTotal(message.get(kUserVisibleItemsCompleted), message.get(kItemsCompleted));
    UpdateStatusCurrentItem(NameIn(message));
    ReportStatus(message.get(kForceReport));
  } else if (name == kNotifyStatus) {
    HandleStatus(message);
  } else if (name == kUpdateItemsCompleted) {
    UpdateItemsDeleted(message.get(kUserVisibleItemsTotal), message.get(kFSItemsTotal),
                       NameIn(message));
    ReportStatus(/*force=*/false);
  } else if (name == HelperProtocol::kFlushRootLock) {
    HandleFlushRootLock(message);
  } else if (name == kReportError) {
    HandleError(message);
  } else if (name == kOperationSizing.reply) {
    ReplyReceived(message);
  } else {
    TVKHelperContext::HandleMsgFromHelper(message);
  }
}

void TVKHelperOperation::HandleStatus(const VrelMessage& message) {
  UpdateStatusBytesCompleted(message.get(kBytesCompleted));
  UpdateStatusCurrentItem(NameIn(message));
  UpdateStatusItemsCompleted(message.get(kUserVisibleItemsCompleted), message.get(kItemsCompleted),
                             /*add=*/false);
  UpdateStatusThroughput(message.get(kThroughput), message.get(kIsCloning));
  UpdateStatusStage(static_cast<OperationStage>(message.get(kStage)));
  ReportStatus(message.get(kForceReport));
}

// The copy of a record's item is whole, or will not become so.
void TVKHelperOperation::HandleFlushRootLock(const VrelMessage& message) {
  const auto item = std::make_shared<TFSInfo>();
  TNodePtr node;
  if (item->Initialize(message.get(kTargetPath).c_str()) != kStatusOK ||
      TNode::GetNodeFromFSInfo(item, node) != kStatusOK || !node)
    return;
  const Record record = CurrentRecord();
  const bool isCancelled = message.get(kOperationCancelled) || (record && record->fIsCancelled);
  const bool canGoOnLater = isCancelled && AllowResumableCopy() &&
                            !TQkURLInfo::SourcePathForResumableCopy(item->QkURL().get()).IsEmpty();
  if (!canGoOnLater) node->SetIsIncomplete(false);
  node->RemoveTemporaryProperties();
  node->HandleSync(kRefreshRecord);
}

void TVKHelperOperation::HandleError(const VrelMessage& message) {
  auto result = static_cast<int32_t>(message.get(kOperationStatus));
  OperationResolution resolution = kResolutionNone;
  TQkURLInfo item;
  if (item.Initialize(message.get(kErrorPath).c_str()) == kStatusOK && result != kStatusCancelled) {
    using Side = TOperationErrorRecord::Side;
    const TRef<TOperationErrorRecord*> question = TOperationErrorRecord::Make(
        static_cast<OperationType>(message.get(kRequestedOperation)), result, &item,
        message.get(kIsReadError) ? Side::Read : Side::Write);
    ReportErrorToUser(*question);
    result = question->Body().error;
    resolution = question->Body().resolution;
  }
  fResult = result;
  Answer(message.reply().set(kResolution, resolution));
  if (resolution == kResolutionCancel) Cancel();
}
