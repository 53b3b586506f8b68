/*
 * Defines the names under which a progress report is published and turns a TProgressInfo into a
 * dictionary that uses them. The constants are of two sorts: keys, and fixed strings that serve as
 * values for the operation keys. The conversion copies the fields as they stand and works out
 * nothing, so whoever fills the struct must keep amounts and percentages in step.
 */
#include "nodes/properties/ProgressInfo.h"

#include "platform/objects/Values.h"

// Constant initialisation makes these usable from the static initialisers of other files, whatever
// their order. The strings are what readers of the dictionary look up, so changing one breaks them
// even though the code still compiles.
constinit const QkStringRef kNodeInlineProgressStateKey = "InlineState"_qk;
constinit const QkStringRef kNodeInlineProgressPercentageDoneKey = "InlinePercentageDone"_qk;
constinit const QkStringRef kNodeInlineProgressTotalSizeKey = "TotalSize"_qk;
constinit const QkStringRef kNodeInlineProgressCompletedSizeKey = "CompletedSize"_qk;
constinit const QkStringRef kNodeInlineProgressTimeEstimateKey = "InlineTimeEstimate"_qk;
// Download and upload have amounts of their own beside those of the whole, so that an item can
// report both directions at once.
constinit const QkStringRef kNodeDownloadProgressPercentageDoneKey = "DownloadPercentageDone"_qk;
constinit const QkStringRef kNodeDownloadProgressTotalSizeKey = "DownloadTotalSize"_qk;
constinit const QkStringRef kNodeDownloadCompletedSizeKey = "DownloadCompletedSize"_qk;
constinit const QkStringRef kNodeUploadProgressPercentageDoneKey = "UploadPercentageDone"_qk;
constinit const QkStringRef kNodeUploadProgressTotalSizeKey = "UploadTotalSize"_qk;
constinit const QkStringRef kNodeUploadCompletedSizeKey = "UploadCompletedSize"_qk;
constinit const QkStringRef kNodeInlineProgressCancellableKey = "InlineCanCancel"_qk;
constinit const QkStringRef kNodeInlineProgressPausableKey = "InlineCanPause"_qk;
constinit const QkStringRef kNodeInlineProgressUserDownloadKey = "UserDownload"_qk;
constinit const QkStringRef kNodeInlineProgressImageKey = "InlineImage"_qk;
constinit const QkStringRef kNodeInlineProgressOperationTypeKey = "InlineOperationType"_qk;
// From here on some constants are values, not keys: this one is stored under the operation type
// key.
constinit const QkStringRef kNodeInlineProgressCopyOperation = "CopyOperationType"_qk;
constinit const QkStringRef kNodeInlineProgressUbiquityOperation = "UbiquityOperationType"_qk;
constinit const QkStringRef kNodeInlineProgressSkimletOperation = "SkimletOperationType"_qk;
constinit const QkStringRef kNodeInlineProgressSubOperationTypeKey = "SubOperationType"_qk;
constinit const QkStringRef kNodeInlineProgressUbiquityDownloadSubOperation =
    "UbiquityDownloadSubOperation"_qk;
constinit const QkStringRef kNodeInlineProgressUbiquityUploadSubOperation =
    "UbiquityUploadSubOperation"_qk;

// Amounts that were never set go out as 0, so a reader can't tell them from a true zero: a copy
// known only by its percentage may show 40 percent of a total of 0. The canceller is left out, as
// it is reached through TProgressMap::CancelProgress. An empty operation type is given as null
// instead of an empty string.
TRef<QkDictionaryRef> TProgressInfo::CreateProgressDictionary() const {
  return ZvDictionary::with({
      {kNodeInlineProgressStateKey, ZvNumber::with(state)},
      {kNodeInlineProgressPercentageDoneKey, ZvNumber::with(double{whole.percentage})},
      {kNodeInlineProgressTotalSizeKey, ZvNumber::with(whole.total)},
      {kNodeInlineProgressCompletedSizeKey, ZvNumber::with(whole.completed)},
      {kNodeInlineProgressTimeEstimateKey, ZvNumber::with(double{timeEstimate})},
      {kNodeDownloadProgressPercentageDoneKey, ZvNumber::with(double{download.percentage})},
      {kNodeDownloadProgressTotalSizeKey, ZvNumber::with(download.total)},
      {kNodeDownloadCompletedSizeKey, ZvNumber::with(download.completed)},
      {kNodeUploadProgressPercentageDoneKey, ZvNumber::with(double{upload.percentage})},
      {kNodeUploadProgressTotalSizeKey, ZvNumber::with(upload.total)},
      {kNodeUploadCompletedSizeKey, ZvNumber::with(upload.completed)},
      {kNodeInlineProgressCancellableKey, QkBooleanWith(canCancel)},
      {kNodeInlineProgressPausableKey, QkBooleanWith(canPause)},
      {kNodeInlineProgressUserDownloadKey, QkBooleanWith(isUserDownload)},
      {kNodeInlineProgressImageKey, image},
      {kNodeInlineProgressOperationTypeKey,
       operationType.IsEmpty() ? nullptr : operationType.Held()->copy()},
  });
}
