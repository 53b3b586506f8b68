#include "platform/files/MetadataCopy.h"

#include <cerrno>

#include "platform/files/FileSecurity.h"
#include "platform/files/MachineLocks.h"
#include "platform/files/RawAttributes.h"
#include "platform/files/SetIDBits.h"

namespace Files {
namespace {

// A volume that has no notion of a thing. FUSE servers say so with ENOSYS, ioctl with ENOTTY.
ErrorNumber UnlessUnsupported(ErrorNumber error) {
  const bool isUnsupported = error == kENOTSUP || error == ErrorNumberFromMachine(ENOSYS) ||
                             error == ErrorNumberFromMachine(ENOTTY);
  return isUnsupported ? kNoError : error;
}

// Also what this user may not set. FAT refuses with EPERM, sshfs and SMB with EACCES.
ErrorNumber UnlessRefused(ErrorNumber error) {
  return error == kEPERM || error == kEACCES ? kNoError : UnlessUnsupported(error);
}

// EINVAL is for an owner or group without a number in this user namespace, or on the NFS server.
ErrorNumber UnlessRefusedOrUnmapped(ErrorNumber error) {
  return error == kEINVAL ? kNoError : UnlessRefused(error);
}

ErrorNumber CopyAttribute(const AttributeItem& from, const AttributeItem& to,
                          const std::string& name) {
  std::vector<uint8_t> value;
  const ErrorNumber error = ReadRawAttribute(from, name.c_str(), value);
  if (error == kENOATTR) return kNoError;  // removed since it was listed
  return error ? error : WriteRawAttribute(to, name.c_str(), value);
}

ErrorNumber CopyOrdinaryAttributes(const AttributeItem& from, const AttributeItem& to,
                                   const std::vector<std::string>& names, Fidelity fidelity) {
  const bool isMove = fidelity == Fidelity::Move;
  for (const std::string& name : names) {
    if (!name.starts_with("user.") && name != kDefaultAccessListName) continue;
    if (name == kItemRecordName && !isMove) continue;
    const ErrorNumber error = CopyAttribute(from, to, name);
    if (error && name.ends_with(kResourceForkName)) return error;
    if (isMove && UnlessUnsupported(error)) return error;
  }
  return kNoError;
}

constexpr char kCapabilitiesName[] = "security.capability";

// Other "security." attributes are labels that the destination gives by its own policy. XFS shows
// root the access lists a second time, under "trusted.SGI_".
bool IsPrivilegedAttribute(const std::string& name) {
  return name == kCapabilitiesName ||
         (name.starts_with("trusted.") && !name.starts_with("trusted.SGI_"));
}

ErrorNumber CopyPrivilegedAttributes(const AttributeItem& from, const AttributeItem& to,
                                     const std::vector<std::string>& names,
                                     const FileStatus& source) {
  for (const std::string& name : names) {
    if (!IsPrivilegedAttribute(name)) continue;
    if (name == kCapabilitiesName && !MayPassOnSetIDBits(source)) continue;
    if (const ErrorNumber error = UnlessRefused(CopyAttribute(from, to, name))) return error;
  }
  return kNoError;
}

ErrorNumber ApplySecurityOfMove(int to, const QkFileSecurity& security) {
  const SecurityErrors errors = ApplyEachOfSecurity(to, security);
  if (const ErrorNumber error = UnlessRefusedOrUnmapped(errors.group)) return error;
  if (const ErrorNumber error = UnlessRefusedOrUnmapped(errors.owner)) return error;
  if (const ErrorNumber error = UnlessUnsupported(errors.accessList)) return error;
  return UnlessRefused(errors.mode);
}

}  // namespace

ErrorNumber DropInheritedAccessLists(const AttributeItem& item, ItemKind kind) {
  // A look first: a volume that gave no list may still refuse to remove one.
  const auto drop = [&](const char* name) {
    size_t size = 0;
    const ErrorNumber error = RawAttributeSize(item, name, size);
    if (error == kNoError) return RemoveRawAttribute(item, name);
    return error == kENOATTR ? kNoError : UnlessUnsupported(error);
  };
  if (const ErrorNumber error = drop(kAccessListName)) return error;
  return kind == ItemKind::Folder ? drop(kDefaultAccessListName) : kNoError;
}

// The order matters: "user." attributes can be written only while the mode allows writing, a change
// of owner removes file capabilities, and every change may touch the dates.
ErrorNumber CopyMetadata(int from, int to, const FileStatus& source, Ownership ownership,
                         Fidelity fidelity) {
  std::vector<std::string> names;
  if (const ErrorNumber error = UnlessUnsupported(ListRawAttributes(from, names))) return error;
  if (const ErrorNumber error = CopyOrdinaryAttributes(from, to, names, fidelity)) return error;

  const TRef<QkFileSecurity*> security = QkFileSecurity::make();
  if (const ErrorNumber error = ReadSecurity(from, *security)) return error;
  if (ownership == Ownership::New) {
    security->clearOwner();
    security->clearGroup();
  } else if (ownership == Ownership::KeepOwner) {
    FileStatus made;
    if (Status(to, made) != kNoError || made.group != source.group) security->clearGroup();
  }
  if (!MayPassOnSetIDBits(source)) security->clearSetIDBits();
  if (fidelity != Fidelity::Move) {
    ApplySecurity(to, *security);
    SetTimes(to, source.accessed, source.modified);
    return kNoError;
  }
  if (const ErrorNumber error = ApplySecurityOfMove(to, *security)) return error;
  if (const ErrorNumber error = CopyPrivilegedAttributes(from, to, names, source)) return error;
  return UnlessRefused(SetTimes(to, source.accessed, source.modified));
}

ErrorNumber CopyMetadataOfSpecial(const Place& from, const Place& to, const FileStatus& source) {
  // Whatever has taken the place of the copy, a hard link to a file of root's for one, must not get
  // the source's owner and mode.
  OpenFile copy;
  FileStatus made;
  if (const ErrorNumber error = Open(to, {.access = Access::Watch}, copy)) return error;
  if (const ErrorNumber error = Status(copy.descriptor(), made)) return error;
  if (made.kind != source.kind || made.links > 1) return kEEXIST;

  std::vector<std::string> names;
  if (const ErrorNumber error = UnlessUnsupported(ListRawAttributes(from, names))) return error;
  const TRef<QkFileSecurity*> security = QkFileSecurity::make();
  if (const ErrorNumber error = ReadSecurity(from, *security)) return error;
  if (source.kind == ItemKind::Link) {
    security->mode.reset();
  } else if (!security->accessList) {
    security->dropAccessList();
  }
  if (const ErrorNumber error = ApplySecurityOfMove(copy.descriptor(), *security)) return error;
  if (const ErrorNumber error = CopyPrivilegedAttributes(from, to, names, source)) return error;
  return UnlessRefused(SetTimes(to, source.accessed, source.modified));
}

ErrorNumber SyncIfServed(int copy, const FileStatus& made) {
  if (IsSyncedAsWhole(made)) return kNoError;
  const ErrorNumber error = Sync(copy);
  return error == kEINVAL ? kNoError : UnlessUnsupported(error);
}

ErrorNumber CopyMachineLocks(const FileStatus& source, const Place& to) {
  if (!source.isImmutable && !source.isAppendOnly) return kNoError;
  return UnlessRefused(SetMachineLocks(to, {source.isImmutable, source.isAppendOnly}));
}

}  // namespace Files
