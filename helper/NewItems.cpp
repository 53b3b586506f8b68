// New folders and aliases in places where the client may not make any.
#include "fsinfo/FSInfo.h"
#include "helper/Requests.h"

using namespace HelperProtocol;

namespace {

int32_t Make(TJob& job, const std::function<int32_t(const TFSInfo& folder, TFSInfo::Ptr&)>& make) {
  TFSInfo folder;
  if (const int32_t status = folder.Initialize(job.Text(kSourcePath).Str().c_str())) return status;
  TFSInfo::Ptr made;
  if (const int32_t status = make(folder, made)) return status;
  job.reply.set(kResultPath, made->Path().Str());
  return kStatusOK;
}

}  // namespace

int32_t CreateFolder(TJob& job) {
  return Make(job, [&](const TFSInfo& folder, TFSInfo::Ptr& made) {
    return folder.CreateDirectory(job.Text(kNewName), /*names=*/nullptr, made);
  });
}

int32_t CreateAlias(TJob& job) {
  return Make(job, [&](const TFSInfo& folder, TFSInfo::Ptr& made) {
    TFSInfo target;
    if (const int32_t status = target.Initialize(job.Text(kTargetPath).Str().c_str()))
      return status;
    const TString name = job.Text(kNewName);
    return folder.SetAlias(&target, &name, /*names=*/nullptr, made);
  });
}
