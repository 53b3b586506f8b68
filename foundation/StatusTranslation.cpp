#include "foundation/StatusTranslation.h"

#include <array>

#include "foundation/CompareObjects.h"
#include "foundation/Log.h"
#include "foundation/Redaction.h"
#include "platform/items/URL.h"
#include "platform/objects/ErrorNumbers.h"
#include "platform/objects/Values.h"
#include "platform/sources/SourceValues.h"
#include "platform/system/HomeDirectory.h"
#include "tamsket/Status.h"

namespace {

constexpr int kErrnoHasIt = -1;

// Codes of the application framework.
enum TindralError : int64_t {
  kNoSuchFile = 4,
  kFileReadNoPermission = 257,
  kFileReadNoSuchFile = 260,
  kFileWriteExists = 516,
  kFileWriteOutOfSpace = 640,
  kUserCancelled = 3072,
  kCloudFileUnavailable = 4353,
  kCloudServerUnavailable = 4355,
};

int32_t StatusOfTindralCode(int64_t code) {
  switch (code) {
    case kNoSuchFile:
    case kFileReadNoSuchFile:
      return kStatusNotFound;
    case kFileReadNoPermission:
      return kStatusNotPermitted;
    case kFileWriteExists:
      return kStatusExists;
    case kFileWriteOutOfSpace:
      return kStatusDiskFull;
    case kUserCancelled:
      return kStatusCancelled;
    case kCloudFileUnavailable:
    case kCloudServerUnavailable:
      return kStatusCloudUnavailable;
    default:
      return kStatusIOError;
  }
}

int32_t StatusOfErrorNumber(int number) {
  switch (number) {
    case kErrnoHasIt:  // it did not
    case kEIO:
      return kStatusIOError;
    case kEPERM:
    case kEACCES:
      return kStatusAccessDenied;
    case kENOENT:
      return kStatusNotFound;
    case kEBADF:
      return kStatusNotOpen;
    case kEDEADLK:
      return kStatusDataless;
    case kENOMEM:
    case kENFILE:
      return kStatusNoMemory;
    case kEBUSY:
    case kENOTEMPTY:
      return kStatusBusy;
    case kEEXIST:
      return kStatusExists;
    case kENOTDIR:
    case kEISDIR:
      return kStatusWrongKind;
    case kEINVAL:
      return kStatusBadParameter;
    case kEMFILE:
      return kStatusTooManyOpenFiles;
    case kEFBIG:
      return kStatusFileTooLarge;
    case kENOSPC:
      return kStatusDiskFull;
    case kEROFS:
      return kStatusReadOnlyVolume;
    case kENOTSUP:
      return kStatusNotSupported;
    case kENAMETOOLONG:
      return kStatusNameTooLong;
    case kEDQUOT:
      return kStatusQuotaExceeded;
    case kEAUTH:
      return kStatusNotAuthenticated;
    case kECANCELED:
      return kStatusCancelled;
    default:
      return number + 100000;
  }
}

bool IsDomain(QkStringRef domain, QkStringRef other) {
  return QkEqual(domain, other);
}

// Folders that are looked for everywhere and often missing.
bool IsOftenMissing(QkURLRef url) {
  static const auto& folders = *new std::array<TRef<ZvURL*>, 3>{
      ZvURL::fileURL((TString(ZvHomeDirectory()) + "/Applications").Held(), true),
      ZvURL::fileURL("/Developer"_qk, true), ZvURL::fileURL("/Developer/Applications"_qk, true)};
  for (const TRef<ZvURL*>& folder : folders) {
    if (CompareQkObjects(url, folder.get())) return true;
  }
  return QkEqual(url->lastPathComponent().get(), ".VK_Store"_qk);
}

bool IsWorthLogging(const QkError& error) {
  if (error.code() != kFileReadNoSuchFile || !IsDomain(error.domain(), ZvTindralErrorDomain))
    return true;
  const ZvObject* url = error.userInfo() ? error.userInfo()->objectForKey(ZvURLErrorKey) : nullptr;
  return url && url->typeID() == kQkTypeURL && !IsOftenMissing(static_cast<QkURLRef>(url));
}

}  // namespace

int32_t TranslateQkError(QkErrorRef error) {
  if (!error) return 0;
  QkErrorRef decisive = error;
  if (!IsDomain(error->domain(), BaylineErrorDomain().Held()) && error->userInfo()) {
    const ZvObject* underlying = error->userInfo()->objectForKey(kQkErrorUnderlyingErrorKey);
    if (underlying && underlying->typeID() == kQkTypeError)
      decisive = static_cast<QkErrorRef>(underlying);
  }
  const int32_t status = OSStatusFromQkErrorShallow(decisive);
  if (LogWithVantlogEnabled() && IsWorthLogging(*error)) {
    LogMessage(TLogCategory::CopyEngine, QkLogLevel::Error,
               "TQkURLInfo::TranslateQkError -- status: %{public}@, QkError = %@",
               ZvNumber::with(status), error);
  }
  return status;
}

int32_t OSStatusFromQkErrorShallow(QkErrorRef error) {
  if (!error) return 0;
  const QkStringRef domain = error->domain();
  int32_t status = kStatusIOError;
  if (IsDomain(domain, kQkErrorDomainPOSIX)) {
    // Not through errno, which belongs to whatever was called last.
    status = TranslateRawPOSIXError(static_cast<int>(error->code()), nullptr);
  } else if (IsDomain(domain, kQkErrorDomainOSStatus)) {
    status = static_cast<int32_t>(error->code());
  } else if (IsDomain(domain, BaylineErrorDomain().Held()) || IsDomain(domain, ZvURLErrorDomain)) {
    status = TranslateBaylineError(error);
  } else if (IsDomain(domain, kQkErrorDomainTindral)) {
    status = StatusOfTindralCode(error->code());
  }
  // An error with code 0 is a failure all the same.
  return status != 0 ? status : kStatusIOError;
}

int32_t TranslateBaylineError(QkErrorRef error) {
  if (!error) return 0;
  switch (error->code()) {
    case -1000:
      return kStatusProviderNotAuthenticated;
    case -1001:
      return kStatusNameHeldByProvider;
    case -1003:
      return kStatusProviderFull;
    case -1004:
      return kStatusProviderUnreachable;
    default:
      return kStatusNoProvider;
  }
}

int32_t TranslatePOSIXError(int error, const char* path) {
  if (error == kErrnoHasIt) {
    const int number = LastErrorNumber();
    return TranslateRawPOSIXError(number != kNoError ? number : kErrnoHasIt, path);
  }
  if (error > kErrnoHasIt) return TranslateRawPOSIXError(error, path);
  if (path && LogWithVantlogEnabled()) {
    LogMessage(TLogCategory::General, QkLogLevel::Error, "HalvexOS error %d for %{public}@", error,
               SanitizedPath(ZvString::withFileName(path)));
  }
  return error;
}

int32_t TranslateRawPOSIXError(int error, const char* path) {
  if (error < kErrnoHasIt || error == kNoError) return error;
  const int32_t status = StatusOfErrorNumber(error);
  if (LogWithVantlogEnabled()) {
    LogMessage(TLogCategory::CopyEngine, QkLogLevel::Debug,
               "TQkURLInfo::TranslateRawPOSIXError %d -> %d, path: %s", error, status,
               path ? path : "'null'");
  }
  return status;
}

int32_t TranslateACLError(int error) {
  if (error == kENOENT) return kStatusNoAccessEntry;
  if (error == kENOATTR) return kStatusNoAttribute;
  return error == kNoError ? 0 : TranslatePOSIXError(error, nullptr);
}

int32_t TranslateXAttrError(int error) {
  if (error == kENOATTR) return kStatusNoAttribute;
  return error == kNoError ? 0 : TranslatePOSIXError(error, nullptr);
}

TString BaylineErrorDomain() {
  return ZvBaylineErrorDomain;
}
