// The protection class and the quarantine of a file, which travel with its copies.
#include "foundation/StatusTranslation.h"
#include "fsaccess/items/URLInfo.h"
#include "fsaccess/items/XattrNames.h"
#include "fsaccess/items/Xattrs.h"
#include "tamsket/Status.h"

// -- No volume here protects files by class. The class that a file had elsewhere can be preserved.

EProtectionClass TQkURLInfo::GetProtectionClass() const {
  return EProtectionClass::Unknown;
}

// This never succeeds. An item that can be reached gives kStatusNotSupported, and otherwise the
// error tells why it cannot be reached.
int32_t TQkURLInfo::SetProtectionClass(EProtectionClass) const {
  TRef<QkErrorRef> error;
  return QkURLResourceIsReachable(URL(), &error) ? kStatusNotSupported
                                                 : TranslateQkError(error.get());
}

EProtectionClass TQkURLInfo::GetPreservedProtectionClass() const {
  const auto number = ReadXattrNumber<uint32_t>(PathAsCStr(), ProtectionClassXattrName());
  // This has to be the highest known class, because a larger number is read as Unknown.
  constexpr auto kLast = EProtectionClass::CompleteUntilFirstUserAuthentication;
  // The attribute comes from the disk and may hold any number, so the range is checked before the
  // cast.
  const bool isKnown = number && *number <= static_cast<uint32_t>(kLast);
  return isKnown ? static_cast<EProtectionClass>(*number) : EProtectionClass::Unknown;
}

void TQkURLInfo::SetPreservedProtectionClass(EProtectionClass protection) const {
  ReachedItem item;
  // Unknown is not written, so a class preserved earlier stays. Failures are not reported.
  if (protection == EProtectionClass::Unknown || Reach(item) != 0) return;
  WriteXattrNumber(item.place(), ProtectionClassXattrName(), static_cast<uint32_t>(protection));
}

// -- Quarantine

int32_t TQkURLInfo::CopyQuarantineData(TRef<QkQuarantineRef>& out, const char* path, bool setFlag,
                                       bool clearFlag, bool& changed) {
  constexpr uint32_t kFlagOfCopies = 0x100;
  changed = false;
  if (!path) return kStatusNoPath;
  out = QkQuarantine::make();
  if (const ErrorNumber error = Files::ReadQuarantine(path, *out)) {
    out = nullptr;
    // Having no quarantine, or a volume that cannot store one, is a success with a null `out`.
    // Callers must check `out` as well as the status.
    return error == kENOATTR || error == kENOTSUP ? 0 : TranslatePOSIXError(error, path);
  }
  // Each argument permits one direction: `clearFlag` applies if the flag is there, `setFlag` if it
  // is not. Flags of 0x181 with `clearFlag` become 0x081. With both set, the flag is always
  // flipped. Only `out` changes, not the file.
  changed = out->flags & kFlagOfCopies ? clearFlag : setFlag;
  if (changed) out->flags ^= kFlagOfCopies;
  return 0;
}

void TQkURLInfo::CopyQuarantineData(TRef<QkQuarantineRef>& out, bool setFlag,
                                    bool clearFlag) const {
  // The status is dropped here, so a null `out` may mean either no quarantine or a failed read.
  bool changed = false;
  CopyQuarantineData(out, PathAsCStr(), setFlag, clearFlag, changed);
}

int32_t TQkURLInfo::SetQuarantineData(QkQuarantineRef quarantine) {
  const char* const path = PathAsCStr();
  if (!path) return kStatusNoPath;
  // Null means that there is nothing to pass on. A quarantine that the file already has is left
  // alone.
  if (!quarantine) return 0;
  ReachedItem item;
  if (const int32_t status = Reach(item)) return status;
  return TranslatePOSIXError(Files::WriteQuarantine(item.place(), *quarantine), path);
}
