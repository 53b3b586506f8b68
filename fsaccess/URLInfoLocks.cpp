// Writing an item's values, its locks among them.
#include "foundation/Log.h"
#include "foundation/Redaction.h"
#include "foundation/Status.h"
#include "foundation/StatusTranslation.h"
#include "fsaccess/URLInfo.h"

namespace {

int32_t SetLock(QkURLRef url, QkStringRef key, bool locked, const char* failure) {
  // Tells a record without a URL apart from a failed write, which ends as kStatusIOError whatever
  // its cause.
  if (!url) return kStatusNoItem;
  if (TQkURLInfo::SetResourcePropertyForKey(url, key, QkBooleanWith(locked)) == 0) return 0;
  if (LogWithVantlogEnabled())
    LogMessage(TLogCategory::CopyEngine, QkLogLevel::Debug, failure, SanitizedURL(url));
  return kStatusIOError;
}

// The values may say anything about the item and its owner.
TRef<ZvArray*> KeysOf(QkDictionaryRef values) {
  std::vector<TRef<ZvObject*>> keys;
  // Dropping the values here keeps them out of the log message that SetResourceProperties writes.
  for (const auto& entry : *values) keys.push_back(entry.first);
  return ZvArray::with(std::move(keys));
}

}  // namespace

wstd::optional_err<ImmutableAndAppendFlags, int> TQkURLInfo::GetImmutableAndAppendFlags() const {
  ImmutableAndAppendFlags flags;
  // Flags come back even with an error, here as they were initialised, so callers must look at the
  // error first.
  if (const int32_t status = CheckPath()) return {flags, status};
  const ErrorNumber error = ReadLocks(PathAsCStr(), flags);
  return {flags, TranslatePOSIXError(error, PathAsCStr())};
}

int32_t TQkURLInfo::SetImmutableAndAppendFlags(const ImmutableAndAppendFlags& flags) {
  if (!fURL) return kStatusNoItem;
  const int32_t status = WriteLocks(PathAsCStr(), flags);
  // The locks were written by path, so the URL may still hold the old value, and later reads would
  // get it. This is done after a failed write too, which is why the status waits.
  QkURLClearResourcePropertyCacheForKey(URL(), kQkURLIsUserImmutableKey);
  return status;
}

int32_t TQkURLInfo::SetIsUserLocked(bool locked) {
  // The text is a log format whose one placeholder takes the URL in SetLock.
  return SetLock(URL(), kQkURLIsUserImmutableKey, locked,
                 "TQkURLInfo::SetIsUserLocked failed %{public}@");
}

int32_t TQkURLInfo::SetIsSystemLocked(bool locked) {
  return SetLock(URL(), kQkURLIsSystemImmutableKey, locked,
                 "TQkURLInfo::SetIsSystemLocked failed %{public}@");
}

int32_t TQkURLInfo::SetResourceProperties(QkDictionaryRef values) {
  if (!fURL) return kStatusNoItem;
  if (!values) return kStatusNoValue;
  // The values are written in one call with one error for them all, so a failure does not say
  // which key it concerns.
  const TRef<QkErrorRef> error = QkURLSetResourcePropertiesForKeys(URL(), values);
  if (error && LogWithVantlogEnabled()) {
    LogMessage(TLogCategory::CopyEngine, QkLogLevel::Error,
               "QkURLSetResourcePropertiesForKeys failed %{public}@, %{public}@, error: %{public}@",
               SanitizedURL(URL()), KeysOf(values), error);
  }
  const int32_t status = TranslateQkError(error.get());
  // A refused write is logged above but reported as success, so 0 does not prove that the values
  // were set. Other failures pass through.
  return status == kStatusAccessDenied ? 0 : status;
}
