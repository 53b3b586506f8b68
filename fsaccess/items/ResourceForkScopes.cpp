#include "fsaccess/items/ResourceForkScopes.h"

#include "foundation/StatusTranslation.h"
#include "tamsket/Status.h"

namespace {

int32_t StatusOf(ErrorNumber error) {
  return error == kENOATTR ? kStatusNoResource : TranslatePOSIXError(error, nullptr);
}

}  // namespace

int32_t StOpenResourceFork::AddResource(uint32_t type, int16_t identifier, QkDataRef data) const {
  if (!fFile) return kStatusResourceNotAdded;
  return StatusOf(fFile->setResource(type, identifier, data));
}

int32_t StOpenResourceFork::RemoveExistingResource(uint32_t type, int16_t identifier) {
  return fFile ? StatusOf(fFile->removeResource(type, identifier)) : 0;
}

int32_t StOpenResourceFork::Close() {
  const std::unique_ptr<ResourceFile> file = std::move(fFile);
  return file ? StatusOf(file->close()) : 0;
}

StOpenResourceForkReadOnly::StOpenResourceForkReadOnly(const IForkOwner& item,
                                                       ResourceFile::Fork fork) {
  if (!item.IsSymbolicLink()) item.OpenResourceFork(Files::Access::Read, fFile, fork);
}
