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
  fHasMissedItems = false;
  if (!fFolder) return kStatusEndOfWalk;
  TRef<QkErrorRef> error;
  fEnumerator = QkURLEnumerator::make(fFolder.get(), kQkURLEnumeratorDefaultBehavior, fKeys, error);
  return TranslateQkError(error.get());
}

int32_t TFSIterator::ResetWithout(const FolderListing::Test& isKnown) {
  const int32_t status = Reset();
  if (status == 0) fEnumerator->leaveOut(isKnown);
  return status;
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
  TRef<ZvURL*> url;
  if (const int32_t status = NextURL(url)) return status;
  const int32_t status = record.InitializeAsChild(url.get(), fProperties);
  if (status == 0) return 0;
  PassOver(url.get(), status);
  return kStatusNoOperation;
}

int32_t TFSIterator::ReadURLs(std::vector<TRef<ZvURL*>>& urls) {
  while (true) {
    TRef<ZvURL*> url;
    const int32_t status = NextURL(url);
    if (status == 0) {
      urls.push_back(std::move(url));
    } else if (status != kStatusNoOperation) {
      return status == kStatusEndOfWalk ? 0 : status;
    }
  }
}

void TFSIterator::PassOver(QkURLRef url, int32_t status) {
  NoteUnread(url, status);
  if (fLogFailures && !TQkURLInfo::VolumeIsAll(url, kVolumeIsLeftOut))
    LogFailure("TFSIterator initialize failed, skipping %{public}@, status = %d", url, status);
}

int32_t TFSIterator::NextURL(TRef<ZvURL*>& url) {
  if (const int32_t status = fEnumerator ? 0 : Reset()) return status;
  TRef<QkErrorRef> error;
  if (fEnumerator->next(url, error) == QkURLEnumeratorResult::End) return kStatusEndOfWalk;
  if (!error) return 0;

  const int32_t status = TranslateQkError(error.get());
  NoteUnread(url.get(), status);
  if (status == kStatusNotFound) fHasMissedItems = true;
  if (fLogFailures)
    LogFailure("kQkURLEnumeratorError for %{public}@, status = %d", url.get(), status);
  return kStatusNoOperation;
}

void TFSIterator::NoteUnread(QkURLRef url, int32_t status) {
  if (status != kStatusNotFound) fUnreadNames.emplace_back(url->lastPathComponent());
}
