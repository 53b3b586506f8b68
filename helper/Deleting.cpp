// Deleting items for the client.
#include "fsinfo/FSInfo.h"
#include "helper/Requests.h"

using namespace HelperProtocol;

int32_t DeleteItem(TJob& job) {
  Placeholders& placeholders = job.state.placeholders;
  if (const auto placeholder = placeholders.FindAt(job.Get(kSourcePath)))
    return placeholders.Remove(placeholder);
  TFSInfo item;
  if (const int32_t status = item.Initialize(job.Text(kSourcePath).Str().c_str())) return status;
  return item.DeleteDeep1(job.Get(kDeleteLocked), job.Get(kDeleteBusy));
}
