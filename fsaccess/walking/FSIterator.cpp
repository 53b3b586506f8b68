#include "fsaccess/walking/FSIterator.h"

#include "foundation/Log.h"
#include "foundation/Redaction.h"
#include "foundation/StatusTranslation.h"
#include "fsaccess/items/URLInfo.h"
#include "platform/volumes/VolumeValues.h"
#include "tamsket/Status.h"

namespace {

void LogFailure(const char* format, QkURLRef url, int32_t status) {
  if (LogWithVantlogEnabled())
    LogMessage(TLogCategory::YBProvider, QkLogLevel::Info, format, SanitizedURL(url), status);
}

}  // namespace

int32_t TFSIterator::Reset() {
  fUnreadNames.clear();
  if (!fFolder) return kStatusEndOfWalk;
  TRef<QkErrorRef> error;
  fEnumerator = QkURLEnumerator::make(fFolder.get(), kQkURLEnumeratorDefaultBehavior, fKeys, error);
  return TranslateQkError(error.get());
}

int32_t TFSIterator::First(IChildRecord& record) {
  fEnumerator = nullptr;
  return Next(record);
}

int32_t TFSIterator::Next(IChildRecord& record) {
  while (true) {
    const int32_t status = NextRaw(record);
    if (status == 0 ? record.IsOrdinaryItem() : status != kStatusNoOperation) return status;
  }
}

int32_t TFSIterator::NextRaw(IChildRecord& record) {
  if (const int32_t status = fEnumerator ? 0 : Reset()) return status;
  TRef<ZvURL*> url;
  TRef<QkErrorRef> error;
  if (fEnumerator->next(url, error) == QkURLEnumeratorResult::End) return kStatusEndOfWalk;
  const int32_t status =
      error ? TranslateQkError(error.get()) : record.InitializeAsChild(url.get(), fProperties);
  if (status == 0) return 0;

  if (status != kStatusNotFound) fUnreadNames.emplace_back(url->lastPathComponent());
  if (fLogFailures && error) {
    LogFailure("kQkURLEnumeratorError for %{public}@, status = %d", url.get(), status);
  } else if (fLogFailures && !TQkURLInfo::VolumeIsAll(url.get(), kVolumeIsLeftOut)) {
    LogFailure("TFSIterator initialize failed, skipping %{public}@, status = %d", url.get(),
               status);
  }
  return kStatusNoOperation;
}
