// Deleting single items for the client.
#include "foundation/StatusTranslation.h"
#include "fsaccess/items/XattrNames.h"
#include "fsinfo/changes/RecordRoute.h"
#include "helper/Deletion.h"
#include "helper/Refusals.h"
#include "helper/Requests.h"
#include "tamsket/Operations.h"

using namespace HelperProtocol;

namespace {

constexpr DeletionMessages kMessages = {
    .progress = kUpdateItemsCompleted,
    .visibleItems = kUserVisibleItemsTotal,
    .question = kReportError,
    .goesOn = [](int64_t answer) { return answer == kResolutionSkip; },
};

}  // namespace

int32_t DeleteItem(TJob& job) {
  // Without this, the client removes what a copy has left behind, even after it has cancelled.
  const bool isOfOperation = job.Has(kMergeResolution);
  FileStatus there;
  if (!isOfOperation && Files::Status(job.Get(kSourcePath), there) == kNoError) {
    if (const auto placeholder = job.state.placeholders.FindAt(job.Get(kSourcePath)))
      return job.state.placeholders.Remove(placeholder);
    if (job.state.IsElevatedPlaceholder(there)) return kStatusAccessDenied;
  }
  TDeletion deletion(job, job.Get(kReportProgress) ? &kMessages : nullptr,
                     isOfOperation ? TDeletion::Commands::Obeyed : TDeletion::Commands::Ignored);
  const int32_t status = ChangeSource(job, [&](const TFSInfo& item) {
    ReachedItem reached;
    if (const int32_t failure = ReachItemOf(item, reached)) return failure;
    if (item.IsBusyApplication()) return kStatusApplicationRuns;
    deletion.Delete(reached.place(), job.Get(kSourcePath),
                    {.clearLocks = job.Get(kDeleteLocked), .forceUnlink = job.Get(kDeleteBusy)});
    return kStatusOK;
  });
  return status ? status : deletion.Status();
}

int32_t AbortResumableCopy(TJob& job) {
  const std::string path = job.Get(kSourcePath);
  return ChangeSource(job, [&](const TFSInfo& item) {
    // Marks that may not be read look like none.
    size_t size = 0;
    if (Files::AttributeSize(path, SourceInodeXattrName(/*flagged=*/false), size) == kEACCES)
      return kStatusAccessDenied;
    if (!item.Has(RecordFlag::kResumableCopyTarget)) return kStatusNoItem;
    ReachedItem reached;
    if (const int32_t failure = ReachItemOf(item, reached)) return failure;
    TDeletion deletion(job, /*messages=*/nullptr);
    deletion.Delete(reached.place(), path, {.clearLocks = true, .forceUnlink = true});
    return deletion.Status();
  });
}

// There are none on this system.
int32_t DeleteBackup(TJob&) {
  return kStatusNotBackup;
}
