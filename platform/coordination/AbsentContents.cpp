#include "platform/coordination/AbsentContents.h"

#include "platform/items/Placeholder.h"
#include "platform/objects/ErrorNumbers.h"

std::optional<AbsentContents> AbsentContents::Of(QkURLRef url, bool deep) {
  if (TRef<ZvURL*> item = _QkURLCopyLogicalURLOfPromiseAtURL(url))
    return AbsentContents(std::move(item), Holder::CloudDrive, deep);
  return std::nullopt;
}

// LATER(sources): ask the source that holds the contents.
std::shared_ptr<void> AbsentContents::Fetch(std::function<void(TRef<QkErrorRef>)> done) const {
  done(ZvError::withPOSIX(kEDEADLK, fItem->path().get()));
  return nullptr;
}
