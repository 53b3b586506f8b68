#include "helper/Service.h"

#include "foundation/PathName.h"
#include "fsaccess/items/ResumableCopies.h"
#include "platform/files/Files.h"

using namespace HelperProtocol;

namespace {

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
  for (const auto key : {kSourcePath, kDestinationPath, kParentPath, kTargetPath, kIconPath})
    if (!IsPlainPath(request.get(key))) return kStatusNoItem;
  return TakeName(request, kNewName) && TakeName(request, kTargetName) ? kStatusOK
                                                                       : kStatusBadFileName;
}

// Even after it has cancelled, a client removes what it has asked for before.
bool IsCleaningUp(const VrelMessage& request) {
  return request.get(kRequest) == kDeleteItem.request && !request.has(kMergeResolution);
}

}  // namespace

void TService::Run() {
  while (const std::optional<VrelMessage> request = fClient.NextRequest()) {
    const StAutoreleaseScope scope;
    const std::string name = request->get(kRequest);
    const RequestKind* const kind = FindRequest(name);
    // Nobody knows how to answer it, but the client hears of the end.
    if (!kind && name != kHandshake) return;
    VrelMessage reply = kind && kind->lateReply ? Named(kind->lateReply) : request->reply();
    const int32_t status =
        name == kHandshake ? ShakeHands(*request) : Handle(*request, kind, reply);
    fClient.Send(reply.set(kErrorStatus, status));
  }
}

int32_t TService::ShakeHands(const VrelMessage& handshake) {
  if (handshake.get(kProtocol) != kVersion) return kStatusNoOperation;
  fState.mayAuthenticate = handshake.get(kAuthorizeImmediately);
  gHelperResumesCopies = handshake.get(kResumableCopies);
  return kStatusOK;
}

int32_t TService::Handle(const VrelMessage& request, const RequestKind* kind, VrelMessage& reply) {
  if (!kind) return kStatusNoOperation;
  if (fClient.IsCancelled() && !IsCleaningUp(request)) return kStatusCancelled;
  VrelMessage checked = request;
  if (const int32_t status = CheckPathsAndNames(checked)) return status;
  TJob job(checked, fClient, fState, reply);
  try {
    return kind->run(job);
  } catch (...) {  // the client hears of it, and goes on
    return kStatusNoOperation;
  }
}
