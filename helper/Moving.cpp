// Moving and renaming where the client may not. Nothing is ever replaced.
#include "fsaccess/items/TrustMark.h"
#include "helper/Refusals.h"
#include "helper/Requests.h"

using namespace HelperProtocol;

int32_t Rename(TJob& job) {
  const std::string path = job.Get(kSourcePath);
  const bool setsHidden = job.Get(kChangeExtensionHidden);
  const int32_t status = ChangeSource(job, [&](TFSInfo& item) {
    const auto [newPath, result] = item.Rename(job.Text(kNewName), /*acceptSameName=*/setsHidden);
    if (result != kStatusOK || !setsHidden) return result;
    // The item is no longer where the request says.
    if (!newPath.IsEmpty()) job.MustNotBeRepeated();
    TFSInfo renamed;
    const int32_t found =
        renamed.Initialize(newPath.IsEmpty() ? path.c_str() : newPath.Str().c_str());
    return found ? found : renamed.SetIsExtensionHidden(job.Get(kExtensionHidden));
  });
  return RefusalOrLock(status, {FolderAround(path)});
}

int32_t MoveAndRename(TJob& job) {
  const std::string source = job.Get(kSourcePath);
  const std::string destination = job.Get(kDestinationPath);
  const TString name = job.Text(kNewName);
  TString path;
  int32_t status = ChangeSource(job, [&](const TFSInfo& item) {
    TFSInfo folder;
    const int32_t found = folder.Initialize(destination.c_str());
    return found ? found : item.MoveAndRenameTo(folder, name.IsEmpty() ? nullptr : &name, path);
  });
  status = RefusalOrLock(status, {FolderAround(source), destination});
  FileStatus copy;
  // A name that is taken is noticed before a lack of rights. So the item was copied to another
  // volume, and may not be removed here.
  if (IsRefusal(status) && !path.IsEmpty() && Files::Status(*path.Held(), copy) == kNoError)
    return kStatusNotDeleted;
  if (status != kStatusOK) return status;
  job.reply.set(kResultPath, path.Str())
      .set(kTranslocationChanged, ChangeTrustMark(path, job.Get(kApplyDoNotTranslocate),
                                                  job.Get(kRemoveDoNotTranslocate)));
  return kStatusOK;
}
