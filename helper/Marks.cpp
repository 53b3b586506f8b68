// What the client may not write to an item: its label, its tags, and the like.
#include "fsinfo/metadata/Labels.h"
#include "helper/Refusals.h"
#include "helper/Requests.h"

using namespace HelperProtocol;

namespace {

int16_t LabelOf(const TJob& job) {
  return static_cast<int16_t>(job.Get(kLabel));
}

// A symbolic link takes no marks, and no right changes that.
int32_t MarkSource(const TJob& job, const std::function<int32_t(TFSInfo& item)>& mark) {
  return ChangeSource(
      job, [&](TFSInfo& item) { return item.IsSymlink() ? kStatusNotSupported : mark(item); });
}

}  // namespace

int32_t SetLabel(TJob& job) {
  return MarkSource(job, [&](TFSInfo& item) { return item.SetLabel(LabelOf(job)); });
}

int32_t SetTags(TJob& job) {
  return MarkSource(job, [&](TFSInfo& item) {
    return SetEncodedTagsAndLabel(item, job.Names(kTags).get(), LabelOf(job));
  });
}

int32_t SetAppCategories(TJob& job) {
  return ChangeSource(job, [&](TFSInfo& item) {
    return item.IsApplication() ? item.SetAppCategories(job.Names(kCategories).get())
                                : kStatusNoItem;
  });
}

// The folder says that it has an icon, and holds the file with it.
int32_t RemoveIconFile(TJob& job) {
  const std::string path = job.Get(kParentPath);
  TFSInfo folder;
  int32_t status = folder.Initialize(path.c_str());
  if (status == kStatusOK) status = folder.SetCustomIcon(nullptr, /*elevated=*/false);
  return RefusalOrLock(status, {path});
}
