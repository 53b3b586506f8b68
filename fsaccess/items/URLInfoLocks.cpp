// Writing an item's values, its locks among them.
#include "foundation/Log.h"
#include "foundation/Redaction.h"
#include "foundation/StatusTranslation.h"
#include "fsaccess/items/URLInfo.h"
#include "platform/items/ItemChanges.h"
#include "platform/items/URLFacts.h"
#include "tamsket/Status.h"

namespace {

// A missing URL is reported first, whatever the write returned. Any other failure becomes
// kStatusIOError, and the log names the failed method and the item but not the original status.
int32_t StatusOfLocking(QkURLRef url, int32_t status, const char* failure) {
  if (!url) return kStatusNoItem;
  if (status == 0) return 0;
  if (LogWithVantlogEnabled())
    LogMessage(TLogCategory::CopyEngine, QkLogLevel::Debug, failure, SanitizedURL(url));
  return kStatusIOError;
}

// The values may say anything about the item and its owner.
TRef<ZvArray*> KeysOf(QkDictionaryRef values) {
  std::vector<TRef<ZvObject*>> keys;
  for (const auto& entry : *values) keys.push_back(entry.first);
  return ZvArray::with(std::move(keys));
}

}  // namespace

// The flags come back in either case; without a usable path they still have their initial values,
// so check the status first.
wstd::optional_err<ImmutableAndAppendFlags, int> TQkURLInfo::GetImmutableAndAppendFlags() const {
  ImmutableAndAppendFlags flags;
  if (const int32_t status = CheckPath()) return {flags, status};
  const ErrorNumber error = ReadLocks(PathAsCStr(), flags);
  return {flags, TranslatePOSIXError(error, PathAsCStr())};
}

int32_t TQkURLInfo::SetImmutableAndAppendFlags(const ImmutableAndAppendFlags& flags) {
  if (!fURL) return kStatusNoItem;
  ReachedItem item;
  // Failing to reach the item also gives kStatusIOError, not the more exact status of Reach.
  const int32_t status = Reach(item) == 0 ? WriteLocks(item.place(), flags) : kStatusIOError;
  // Done after a failed write as well, so that the next query does not get an outdated value.
  QkURLClearResourcePropertyCacheForKey(URL(), kQkURLIsUserImmutableKey);
  return status;
}

int32_t TQkURLInfo::SetIsUserLocked(bool locked) {
  return StatusOfLocking(URL(), WriteValue(kQkURLIsUserImmutableKey, QkBooleanWith(locked)),
                         "TQkURLInfo::SetIsUserLocked failed %{public}@");
}

int32_t TQkURLInfo::SetIsSystemLocked(bool locked) {
  return StatusOfLocking(URL(), WriteValue(kQkURLIsSystemImmutableKey, QkBooleanWith(locked)),
                         "TQkURLInfo::SetIsSystemLocked failed %{public}@");
}

int32_t TQkURLInfo::WriteValue(QkStringRef key, QkTypeRef value) const {
  ReachedItem item;
  if (const int32_t status = Reach(item)) return status;
  ItemChanges changes;
  const ErrorNumber error = changes.add(ResourceKeyNamed(key), value);
  // A value that add() refuses is never applied, and its error is the one reported.
  return TranslatePOSIXError(error ? error : changes.apply(item), PathAsCStr());
}

int32_t TQkURLInfo::SetResourceProperties(QkDictionaryRef values) {
  if (!fURL) return kStatusNoItem;
  if (!values) return kStatusNoValue;
  ItemChanges changes;
  ReachedItem item;
  // The values are collected before the item is looked up, so unusable ones fail without reaching
  // the item. Each later step runs only if the one before succeeded.
  ErrorNumber failure = changes.add(values);
  if (!failure) failure = fRoute.reach(fURL->path()->utf8(), item);
  if (!failure) failure = changes.apply(item);
  // Facts from before the write are dropped whether or not it succeeded.
  fURL->knownValues().forgetFacts();
  const TRef<QkErrorRef> error = ErrorAbout(URL(), failure);
  if (error && LogWithVantlogEnabled()) {
    LogMessage(TLogCategory::CopyEngine, QkLogLevel::Error,
               "QkURLSetResourcePropertiesForKeys failed %{public}@, %{public}@, error: %{public}@",
               SanitizedURL(URL()), KeysOf(values), error);
  }
  const int32_t status = TranslateQkError(error.get());
  // Denied access counts as success here, so 0 does not prove that the values were written. Only
  // the log entry above tells the difference.
  return status == kStatusAccessDenied ? 0 : status;
}
