// Copies that can go on where they were interrupted.
//
// An unfinished item is stamped with the identity of its source and with a checkpoint, the last
// time at which all that it held was known to be on the disk. An unfinished folder bears a marker
// that tells which machine copies it from where. The stamps are extended attributes (XattrNames.h),
// and TQkURLInfo writes and reads them:
//
//   source inode         8 bytes, unsigned, little-endian
//   source volume UUID   its text in UTF-8, without an end mark
//   checkpoint           8 bytes, a little-endian double: seconds since 2001
//   marker               a metadata string: the machine's HardwareID, then the source's path
//
// Older copies have the first two under their flagged names. Any thread may call.
#pragma once

#include <atomic>

#include "platform/metadata/MetadataKeys.h"
#include "platform/objects/String.h"

class TQkURLInfo;

inline std::atomic<bool> gIsHelperProgram = false;
inline std::atomic<bool> gHelperResumesCopies = false;  // what its client has asked for

// Only the file browser resumes copies, and the helper program for whoever wants it.
bool AreResumableCopiesActive();
double CheckPointInterval();  // in seconds

// Moves the stamps from their flagged names to the plain ones. False when the item has none there.
bool MigrateResumableCopyAttributes(const TQkURLInfo& item);
