/*
 * Opens a folder's enumerator by way of the record's route, and walks the direct items of one
 * folder with it. OpenEnumerator also serves the recursive walk. NextRaw calls it on the first
 * step and binds one item per call, while Next repeats that until an ordinary item, an error or
 * the end comes.
 */
#include "fsaccess/walking/URLIterator.h"

#include "foundation/StatusTranslation.h"
#include "tamsket/Status.h"

int32_t OpenEnumerator(const TQkURLInfo& folder, uint32_t options, const ResourceKeySet& keys,
                       TRef<QkURLEnumeratorRef>& enumerator) {
  // Cleared first, so that after a failure the caller holds null and its next step tries to open
  // again.
  enumerator = nullptr;
  TRef<QkErrorRef> error;
  const TRef<ZvURL*> url = QkURLCreateFilePathURL(folder.URL(), &error);
  if (!url) return TranslateQkError(error.get());
  const TRef<ZvString*> path = url->path();
  const ItemRoute route = folder.Route();
  ReachedItem reached;
  if (const ErrorNumber failure = route.reachPlaceQuickly(path->utf8(), reached))
    return TranslatePOSIXError(failure, path->utf8().data());
  const TRef<QkURLEnumeratorRef> made =
      QkURLEnumerator::make(url.get(), reached.place(), options, keys, error);
  if (!made) return TranslateQkError(error.get());
  // The route is asked a second time, now about the descriptor that is really open, before the
  // caller gets the enumerator.
  if (const ErrorNumber failure = route.checkOpened(path->utf8(), made->descriptorOfRoot()))
    return TranslatePOSIXError(failure, path->utf8().data());
  enumerator = made;
  return 0;
}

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
    if (const int32_t status =
            OpenEnumerator(*fFolder, kQkURLEnumeratorDefaultBehavior, keys, fEnumerator))
      return status;
    fRouteOfItems = fFolder->Route().below();
  }
  TRef<ZvURL*> url;
  if (fEnumerator->next(url, error) == QkURLEnumeratorResult::End) return kStatusEndOfWalk;
  const int32_t status = error ? TranslateQkError(error.get())
                               : item->Initialize(fRouteOfItems, url.get(), true, fFullPrefetch);
  // An item that vanished between listing and binding becomes "nothing", which Next skips. Other
  // errors reach the caller, who may step on because the enumerator is kept.
  return status == kStatusNotFound ? kStatusNoOperation : status;
}
