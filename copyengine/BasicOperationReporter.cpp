/*
 * Turns the events of a copy into calls of the client's C callbacks, and their answers into
 * decisions and statuses. Each call passes the client's reference first and its info last, with
 * borrowed URLs between them. URLs that a client writes back are caught by WrittenURL and handed
 * on as owned references. Most callbacks may be missing, and then a method gives a default answer
 * or does nothing.
 */
#include "copyengine/BasicOperationReporter.h"

#include "foundation/Cast.h"
#include "foundation/Preferences.h"
#include "fsinfo/changes/FileCoordinationRecord.h"
#include "fsinfo/providers/ProviderDomains.h"
#include "platform/sources/ItemManager.h"
#include "tamsket/Status.h"

namespace {

QkURLRef URLOf(const TQkURLInfo::Ptr& item) {
  return item ? item->URL() : nullptr;
}

// Takes over what a client's callback has written.
class WrittenURL {
 public:
  // Lets a callback write straight into the field, as into a plain QkURLRef. Take empties the
  // field, so a URL is released once: by whoever took it, or by the destructor if nobody did.
  QkURLRef* operator&() { return &fURL; }
  TRef<QkURLRef> Take() { return TAutoRef<QkURLRef>(std::exchange(fURL, nullptr)); }
  ~WrittenURL() { Take(); }

 private:
  QkURLRef fURL = nullptr;
};

// A client that only skips or replaces.
_PreProcOperationKind KindOf(bool skips, const TRef<QkURLRef>& url) {
  // Skipping wins, even if the client has also written a URL.
  if (skips) return kPreProcSkip;
  return url ? kPreProcLink : kPreProcCopy;
}

// The library of an application has an identifier for its name.
bool IsLibraryOfApplication(TQkURLInfo& item) {
  if (!OstrelDriveYBFSEnabled() || !UseBaylineFramework() || !item.IsDirectory() ||
      !URLMightBeInBayline(item.URL()))
    return false;
  // The manager is only asked once the item is known to be a directory that may lie there; without
  // a manager the answer is no.
  YBItemManager* const manager = YBItemManagerInstance();
  const TRef<YBItem*> found = manager ? manager->itemForURL(item.URL()) : nullptr;
  return found && found->isContainer();
}

}  // namespace

void CopyClient::ReportStatus(const TQkURLInfo* item, int64_t bytes, int64_t visibleItems,
                              int64_t items, int64_t throughput, OperationStage stage) const {
  if (!callbacks.status || !item) return;
  callbacks.status(reference, item->URL(), bytes, visibleItems, items, throughput, stage, Info());
}

TString CopyClient::TargetName(const TQkURLInfo& source) const {
  // A name that the client asked for goes before the display name of a library.
  if (!requestedName.IsEmpty()) return requestedName;
  // A copy, because the questions below need an item that isn't const.
  TQkURLInfo item(source);
  return IsLibraryOfApplication(item) ? item.DisplayName() : item.Name();
}

void TBasicOperationReporter::UpdateStatus(const Progress& progress) {
  fClient.ReportStatus(progress.destination.get(), progress.bytes, progress.visibleItems,
                       progress.items, progress.throughput, kStagePerforming);
}

// Without a callback a copy is never cancelled from here. The waiting coordinators are only ended
// once the client has said yes.
bool TBasicOperationReporter::CancelRequested() {
  if (!fClient.callbacks.cancel || !fClient.callbacks.cancel(fClient.reference, fClient.Info()))
    return false;
  TFileCoordinationRecord::CancelPendingCoordinators(fOperationID);
  return true;
}

// The client's answer takes the place of the error's status. Without a source or a callback the
// status goes back unchanged.
int32_t TBasicOperationReporter::ReportError(const Error& error) {
  if (!error.source || !fClient.callbacks.error) return error.status;
  return fClient.callbacks.error(fClient.reference, URLOf(error.source), URLOf(error.destination),
                                 URLOf(error.related), error.name.Held(), error.status,
                                 error.isReadError, fClient.Info());
}

// Asks the first callback that is there: resolveVersion, then resolve, then preprocess by way of
// RootPre. The first two return the kind of decision themselves, while preprocess only says
// whether to skip.
TOperationReporter::Decision TBasicOperationReporter::OperationPre(const Ptr& source,
                                                                   const Ptr& destination) {
  const _NodeOperationCopyCallbacksV5& callbacks = fClient.callbacks;
  if (!callbacks.resolveVersion && !callbacks.resolve) return RootPre(source, destination);
  // The places for written URLs go between the destination and the info, so one helper serves the
  // callback that has one and the callback that has two.
  const auto ask = [&](auto callback, auto*... urls) {
    return callback(fClient.reference, URLOf(source), URLOf(destination), urls..., fClient.Info());
  };
  WrittenURL url, version;
  Decision decision;
  decision.kind = callbacks.resolveVersion ? ask(callbacks.resolveVersion, &url, &version)
                                           : ask(callbacks.resolve, &url);
  decision.url = url.Take();
  decision.version = version.Take();
  return decision;
}

TOperationReporter::Decision TBasicOperationReporter::RootPre(const Ptr& source,
                                                              const Ptr& destination) {
  if (!fClient.callbacks.preprocess) return {};
  WrittenURL url;
  const bool skips = fClient.callbacks.preprocess(fClient.reference, URLOf(source),
                                                  URLOf(destination), &url, fClient.Info());
  Decision decision;
  decision.url = url.Take();
  // The URL has to be taken before this, since its presence decides: not skipped and with a URL
  // gives kPreProcLink, without one kPreProcCopy.
  decision.kind = KindOf(skips, decision.url);
  return decision;
}

TOperationReporter::Decision TBasicOperationReporter::OperationKXKPre(const Ptr& source, bool flag,
                                                                      const Ptr& destination) {
  if (!fClient.migrate) return {};
  WrittenURL url;
  const bool skips = fClient.migrate(fClient.reference, URLOf(source), flag, URLOf(destination),
                                     &url, fClient.Info());
  Decision decision;
  decision.url = url.Take();
  decision.kind = KindOf(skips, decision.url);
  return decision;
}

void TBasicOperationReporter::OperationPost(const Ptr& source, const Ptr& destination,
                                            NodeNodeOperationPostProcResultFlags flags) {
  // Called without a test, so the caller has to ask WantsPost first.
  fClient.callbacks.postprocess(fClient.reference, URLOf(source), URLOf(destination), flags,
                                fClient.Info());
}

int32_t TBasicOperationReporter::OperationCoordination(const Ptr& source, const Ptr& destination,
                                                       TRef<QkURLRef>& url) {
  if (!fClient.callbacks.coordinate) return kStatusNotClaimed;
  WrittenURL written;
  const int32_t status = fClient.callbacks.coordinate(fClient.reference, URLOf(source),
                                                      URLOf(destination), &written, fClient.Info());
  // Replaces the caller's URL whatever the status is, with null if the client wrote none. Without
  // a callback it stays untouched.
  url = written.Take();
  return status;
}

void TBasicOperationReporter::OperationCloudFault(const Ptr& source, const Ptr& destination) {
  if (!fClient.callbacks.cloudFault) return;
  fClient.callbacks.cloudFault(fClient.reference, URLOf(source), URLOf(destination),
                               fClient.Info());
}
