#include "foundation/FileDescriptor.h"

#include "foundation/StatusTranslation.h"
#include "platform/files/Files.h"
#include "tamsket/Status.h"

namespace {

constexpr mode_t kNewFilePermissions = 0644;
constexpr mode_t kOwnerWrites = 0200;  // or the copy could not be continued

Files::Links LinksFor(Symlinks symlinks) {
  switch (symlinks) {
    case Symlinks::Follow:
      return Files::Links::Follow;
    case Symlinks::RefuseAny:
      return Files::Links::RefuseAny;
    case Symlinks::RefuseLast:
      break;
  }
  return Files::Links::RefuseLast;
}

TRef<QkFileSecurity*> SecurityForNewFile(const QkFileSecurity& security) {
  const TRef<QkFileSecurity*> copy = security.clone();
  copy->clearGroup();
  copy->mode = copy->mode.value_or(kNewFilePermissions) | kOwnerWrites;
  return copy;
}

}  // namespace

TFileDescriptor::~TFileDescriptor() {
  Close();
}

int32_t TFileDescriptor::Open(const char* path, OpenFlags flags, Symlinks symlinks,
                              QkFileSecurityRef security, bool noCache, bool exclusiveLock,
                              bool applySecurity) {
  if (!path) return kStatusNotPermitted;
  return Open(Files::Place(path), flags, symlinks, security, noCache, exclusiveLock, applySecurity);
}

int32_t TFileDescriptor::Open(const Files::Place& place, OpenFlags flags, Symlinks symlinks,
                              QkFileSecurityRef security, bool noCache, bool exclusiveLock,
                              bool applySecurity) {
  if (IsOpen()) return kStatusNotPermitted;

  Files::OpenHow how;
  how.access = flags == OpenFlags::Read ? Files::Access::Read : Files::Access::Write;
  how.links = LinksFor(symlinks);
  how.permissions = kNewFilePermissions;
  if (exclusiveLock) how.lock = Files::Lock::Exclusive;
  TRef<QkFileSecurity*> securityOfNewFile;
  if (flags == OpenFlags::Create) {
    how.creation = Files::Creation::New;
    if (applySecurity && security) securityOfNewFile = SecurityForNewFile(*security);
    how.security = securityOfNewFile.get();
  }

  fDescriptor = 0;
  OpenFile file;
  const ErrorNumber error = Files::Open(place, how, file);
  if (error == kEPERM || error == kEAGAIN) return kStatusNotPermitted;
  if (error != kNoError) return TranslatePOSIXError(error, place.path());
  if (noCache) Files::AvoidCaching(file.descriptor());
  fDescriptor = file.release();
  return 0;
}

int32_t TFileDescriptor::Close() {
  if (!IsOpen()) return kStatusNotPermitted;
  const ErrorNumber error = Files::Close(fDescriptor);
  fDescriptor = error == kNoError ? 0 : -1;
  return TranslatePOSIXError(error, nullptr);
}
