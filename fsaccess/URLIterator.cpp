/*
 * Walks a folder, binding the caller's record to one item per step. The enumerator is made on the
 * first step, and Next repeats NextRaw until an ordinary item, a real failure or the end turns up.
 */
#include "fsaccess/URLIterator.h"

#include "foundation/Status.h"
#include "foundation/StatusTranslation.h"

int32_t TQkURLIterator::Next(const TQkURLInfo::Ptr& item) {
  while (true) {
    const int32_t status = NextRaw(item);
    if (status == 0 ? IsOrdinaryItem(*item) : status != kStatusNoOperation) return status;
  }
}

int32_t TQkURLIterator::NextRaw(const TQkURLInfo::Ptr& item) {
  TRef<QkErrorRef> error;
  if (!fEnumerator) {
    // What the binding is going to ask for is read with the rest, on the listing's threads.
    ResourceKeySet keys(fKeys.get());
    keys.add(TQkURLInfo::KeysOfFetch(fFullPrefetch));
    fEnumerator =
        QkURLEnumerator::make(fFolder->URL(), kQkURLEnumeratorDefaultBehavior, keys, error);
    if (!fEnumerator) return TranslateQkError(error.get());
  }
  TRef<ZvURL*> url;
  if (fEnumerator->next(url, error) == QkURLEnumeratorResult::End) return kStatusEndOfWalk;
  const int32_t status =
      error ? TranslateQkError(error.get()) : item->Initialize(url.get(), true, fFullPrefetch);
  // An item that vanished between listing and binding becomes the status that Next skips, so it
  // does not end the walk.
  return status == kStatusNotFound ? kStatusNoOperation : status;
}
