#include "helper/Service.h"

#include "foundation/PathName.h"
#include "foundation/StatusTranslation.h"
#include "fsaccess/items/ResumableCopies.h"
#include "fsinfo/Helper.h"
#include "platform/files/Files.h"
#include "platform/files/TrustedPath.h"
#include "platform/system/ElevatedProgram.h"
#include "platform/system/UserActedFor.h"

using namespace HelperProtocol;

namespace {

// A folder to work in may be named by a symlink, an item never is: that symlink is the item.
constexpr struct {
  VrelKey<Text> key;
  Files::LastLink lastLink;
} kPaths[] = {
    {kSourcePath, Files::LastLink::Keep},   {kDestinationPath, Files::LastLink::Follow},
    {kParentPath, Files::LastLink::Follow}, {kTargetPath, Files::LastLink::Keep},
    {kIconPath, Files::LastLink::Keep},
};

bool IsPlainPath(const std::string& path) {
  if (path.empty()) return true;
  return path.size() <= kLongestPath && path.front() == '/' &&
         (path + "/").find("/../") == std::string::npos;
}

// Clients give names as they are shown, or as they stand on the disk.
bool TakeName(VrelMessage& request, VrelKey<Text> key) {
  if (request.get(key).empty()) return true;
  const TString name = SlashesToColons(TString(ZvString::withFileName(request.get(key))));
  request.set(key, name.Str());
  return Files::IsItemName(name.Utf8());
}

int32_t CheckPathsAndNames(VrelMessage& request) {
  for (const auto& path : kPaths)
    if (!IsPlainPath(request.get(path.key))) return kStatusNoItem;
  return TakeName(request, kNewName) && TakeName(request, kTargetName) ? kStatusOK
                                                                       : kStatusBadFileName;
}

// Root would get to wherever a stranger's symlink leads.
int32_t ResolveSymlinks(VrelMessage& request) {
  if (!RefuseSymlinksOnNewVolumes()) return kStatusNotPermitted;
  for (const auto& [key, lastLink] : kPaths) {
    std::string path = request.get(key);
    if (path.empty()) continue;
    if (const ErrorNumber error = Files::TrustedPath(path, UserActedFor(), lastLink, path))
      return TranslatePOSIXError(error, nullptr);
    if (path.size() > kLongestPath) return kStatusNoItem;
    request.set(key, std::move(path));
  }
  return kStatusOK;
}

// Even after it has cancelled, a client removes what it has asked for before.
bool IsCleaningUp(const VrelMessage& request) {
  return request.get(kRequest) == kDeleteItem.request && !request.has(kMergeResolution);
}

int32_t RunSafely(const RequestKind& kind, TJob& job) {
  try {
    return kind.run(job);
  } catch (...) {  // the client hears of it, and goes on
    return kStatusNoOperation;
  }
}

}  // namespace

void TService::Run() {
  while (const std::optional<VrelMessage> request = fClient.NextRequest()) {
    const StAutoreleaseScope scope;
    const std::string name = request->get(kRequest);
    const RequestKind* const kind = FindRequest(name);
    // Nobody knows how to answer it, but the client hears of the end.
    if (!kind && name != kHandshake) return;
    VrelMessage reply = kind && kind->lateReply && !request->isQuestion() ? Named(kind->lateReply)
                                                                          : request->reply();
    if (fState.isElevated) ReadCounts(*request, fState);
    const int32_t status =
        name == kHandshake ? ShakeHands(*request) : Handle(*request, kind, reply);
    if (fState.isElevated) WriteCounts(fState, reply);
    fClient.Send(reply.set(kErrorStatus, status));
  }
}

int32_t TService::ShakeHands(const VrelMessage& handshake) {
  if (handshake.get(kProtocol) != kVersion) return kStatusNoOperation;
  fHandshake = handshake;
  fState.mayAuthenticate = handshake.get(kAuthorizeImmediately);
  gHelperResumesCopies = handshake.get(kResumableCopies);
  return kStatusOK;
}

int32_t TService::Handle(const VrelMessage& request, const RequestKind* kind, VrelMessage& reply) {
  if (!kind) return kStatusNoOperation;
  if (fClient.IsCancelled() && !IsCleaningUp(request)) return kStatusCancelled;
  VrelMessage checked = request;
  if (const int32_t status = CheckPathsAndNames(checked)) return status;
  if (fState.isElevated) {
    if (kind->elevation == Elevation::Never) return kStatusNotPermitted;
    if (const int32_t status = ResolveSymlinks(checked)) return status;
  }
  while (true) {
    TJob job(checked, fClient, fState, reply);
    const int32_t status = RunSafely(*kind, job);
    const bool canHelp = IsRefusal(status) && kind->elevation == Elevation::WhenRefused;
    if (!canHelp || !job.MayGetRights()) return status;
    switch (fElevatedCopy.Start(fHandshake)) {
      case Consent::Given:
        return RunElevated(request, reply);
      case Consent::Dismissed:
        return kStatusCancelled;
      case Consent::Unavailable:  // so the client has to hear of each item that was refused
        fState.canBeElevated = false;
    }
  }
}

int32_t TService::RunElevated(const VrelMessage& request, VrelMessage& reply) {
  // Else what the copy has made could not be removed.
  fState.mayAuthenticate = true;
  // The copy has not heard of a pause that began before.
  if (!IsCleaningUp(request) && fClient.CancelRequested()) return kStatusCancelled;
  const int32_t status = fElevatedCopy.Run(request, fState, reply);
  FileStatus made;
  if (status == kStatusOK && request.get(kRequest) == kChildCreateLock.request &&
      Files::Status(reply.get(kResultPath), made) == kNoError)
    fState.elevatedPlaceholders.push_back(made);
  return status;
}
