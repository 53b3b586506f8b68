#include "platform/volumes/FileSystemKinds.h"

#include "platform/volumes/MountList.h"
#include "platform/volumes/VolumeValues.h"

namespace {

constexpr uint64_t kLinks = kVolumeSupportsSymbolicLinks | kVolumeSupportsHardLinks;
constexpr uint64_t kUnix = kLinks | kVolumeIsCaseSensitive;
// The journal is what makes a native format a whole one for those who ask, with or without it.
constexpr uint64_t kNative = kUnix | kVolumeIsJournaled;
constexpr uint64_t kCloning = kNative | kVolumeSupportsCloning;

constexpr FileSystemKind kFAT = {"msdos", "FAT",     kFATSignature, 0, kVolumeHasNoRootDates,
                                 false,   UINT32_MAX};
constexpr FileSystemKind kExFAT = {
    "exfat", "exFAT", kSignatureInIdentifier, 0x4558, kVolumeHasNoRootDates, false};
constexpr FileSystemKind kSMB = {"smbfs", "SMB", kSignatureInIdentifier, 0x534D,
                                 kLinks | kVolumeSupportsKernelCopy};
constexpr FileSystemKind kNTFS = {"ntfs", "NTFS", kNTFSSignature, 0, kUnix, false};

constexpr struct {
  std::string_view type;
  FileSystemKind kind;
} kKinds[] = {
    {"btrfs", {"btrfs", "Btrfs", kNativeSignature, 0, kCloning}},
    {"bcachefs", {"bcachefs", "bcachefs", kNativeSignature, 0, kCloning}},
    {"xfs", {"xfs", "XFS", kNativeSignature, 0, kNative}},
    {"vfat", kFAT},
    {"msdos", kFAT},
    {"exfat", kExFAT},
    {"ntfs", kNTFS},
    {"ntfs3", kNTFS},
    // The list does not tell what a program reads from a disk; nearly always it is this.
    {"fuseblk", {"fuseblk", "FUSE", kNTFSSignature, 0, kUnix, false}},
    {"iso9660", {"iso9660", "ISO 9660", kCompactDiscSignature, 0, kUnix, false}},
    {"cifs", kSMB},
    {"smb3", kSMB},
    {"smbfs", kSMB},
    {"nfs", {"nfs", "NFS", kNFSSignature, 0, kUnix}},
    {"nfs4", {"nfs", "NFS", kNFSSignature, 0, kUnix | kVolumeSupportsKernelCopy}},
};

}  // namespace

FileSystemKind KindOfFileSystem(const Mount& volume) {
  for (const auto& [type, kind] : kKinds) {
    if (volume.type == type) return kind;
  }
  return {.name = volume.type, .description = volume.type, .flags = kNative};
}
