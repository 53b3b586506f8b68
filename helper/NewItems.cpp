// New items in places where the client may not make any.
#include "fsinfo/icons/IconFile.h"
#include "helper/Refusals.h"
#include "helper/Requests.h"

using namespace HelperProtocol;

namespace {

// The request's source path names the folder to make something in, so a lock on that folder is
// told in place of a refusal. `make` must set `made` whenever it returns kStatusOK, since its path
// is read right after. A failure leaves the reply without a path.
int32_t Make(TJob& job, const std::function<int32_t(const TFSInfo& folder, TFSInfo::Ptr&)>& make) {
  return ChangeSource(job, [&](const TFSInfo& folder) {
    TFSInfo::Ptr made;
    if (const int32_t status = make(folder, made)) return status;
    job.reply.set(kResultPath, made->Path().Str());
    return kStatusOK;
  });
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
    // The target is looked up before the folder is touched, so one that cannot be read leaves no
    // alias behind.
    if (const int32_t status = target.Initialize(job.Get(kTargetPath).c_str())) return status;
    const TString name = job.Text(kNewName);
    return folder.SetAlias(&target, &name, /*names=*/nullptr, made);
  });
}

// The client fills it.
int32_t CreateIconFile(TJob& job) {
  return Make(job, [&](const TFSInfo& folder, TFSInfo::Ptr& made) {
    using enum IconFile::Kind;
    IconFile file(folder, job.Get(kIsLocalVolume) ? kOfVolume : kOfFolder, /*helper=*/nullptr);
    if (const int32_t status = file.Create()) return status;
    // Creating the icon file yields just a status, while Make takes the path from a record, so one
    // is read afresh.
    made = std::make_shared<TFSInfo>();
    return made->Initialize(file.Path().Str().c_str());
  });
}
