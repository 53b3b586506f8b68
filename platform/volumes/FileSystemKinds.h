// What the types of file systems can do, and what the rest of the system calls them.
#pragma once

#include <cstdint>
#include <string_view>

struct Mount;

// Two characters that name a format in the old volume calls. Volumes of one signature and
// identifier keep dates with the same precision.
enum VolumeSignature : uint16_t {
  kNativeSignature = 0x482B,  // keeps all that the system itself keeps of an item
  kNFSSignature = 0x4E4A,
  kFATSignature = 0x4953,
  kNTFSSignature = 0x4E54,
  kCompactDiscSignature = 0x4147,
  kSignatureInIdentifier = 0x6375,  // the identifier of the file system tells the format
};

struct FileSystemKind {
  std::string_view name;         // "msdos" for all of FAT, "smbfs" for all of SMB
  std::string_view description;  // for people
  uint16_t signature = kNativeSignature;
  uint16_t identifier = 0;
  uint64_t flags = 0;  // VolumeFlag
  bool hasPermissions = true;
  uint64_t largestFile = INT64_MAX;
};

// A type that is not known counts as a native one. The texts may point into the mount.
FileSystemKind KindOfFileSystem(const Mount& volume);
