/*
 * Finds out whether an item's contents are missing from the disk and who holds them, then asks
 * that holder. Of settles the holder once, from the disk: a placeholder means the cloud drive, a
 * dataless item means a provider. A deep look at a folder takes the first such item below it.
 * Fetch later sends the request to the matching registered source.
 */
#include "platform/coordination/AbsentContents.h"

#include <variant>

#include "platform/items/Placeholder.h"
#include "platform/items/URLEnumerator.h"
#include "platform/items/URLFacts.h"
#include "platform/sources/CloudURLs.h"
#include "platform/sources/ProviderDomain.h"
#include "platform/sources/Registration.h"
#include "platform/sources/Replies.h"

namespace {

// None when there is no such item.
std::optional<bool> IsDataless(QkURLRef url) {
  ItemFacts facts;
  if (KnowFacts(url, kStatusFacts | kAttributeFacts, facts) != kNoError) return std::nullopt;
  return facts.flags & kItemIsDataless;
}

}  // namespace

std::optional<AbsentContents> AbsentContents::Of(QkURLRef url, bool deep) {
  // What the caller's URL knows may be old.
  const TRef<ZvURL*> item = QkURLCreateFilePathURL(url);
  if (!item) return std::nullopt;
  // The URL names the placeholder itself. The item that it describes is kept instead, so the
  // source is never asked for the placeholder.
  if (_QkURLIsItemPromiseAtURL(item.get()))
    return AbsentContents(qx_logicalURL(item.get()), Holder::CloudDrive, deep);

  std::optional<Holder> holder;
  // This tests whether there is an answer, not what it is: an item that is on the disk gives false
  // and still comes in here.
  if (const std::optional<bool> isDataless = IsDataless(item.get())) {
    if (*isDataless)
      holder = Holder::Provider;
    else if (deep)
      holder = HolderOfAnythingBelow(item.get());
  } else if (_QkURLIsItemPromiseAtURL(_QkURLPromiseCopyPhysicalURL(item.get()).get())) {
    // Nothing can be read at the item's own path, but its placeholder is there.
    holder = Holder::CloudDrive;
  }
  return holder ? std::optional(AbsentContents(item, *holder, deep)) : std::nullopt;
}

// The walk stops at the first item that is absent. Its holder then answers for the whole folder.
std::optional<AbsentContents::Holder> AbsentContents::HolderOfAnythingBelow(QkURLRef folder) {
  // No other folder is worth a walk: nobody could bring what it lacks.
  if (!YBURLMightBeInBayline(folder) && !qx_isInSyncedLocation(folder)) return std::nullopt;

  ResourceKeySet keys;
  keys.add(ResourceKey::IsSystemDatalessFault);
  TRef<QkErrorRef> error;
  const TRef<QkURLEnumerator*> walk =
      QkURLEnumerator::make(folder, kQkURLEnumeratorDescendRecursively, keys, error);
  if (!walk) return std::nullopt;
  for (TRef<ZvURL*> item;;) {
    const QkURLEnumeratorResult result = walk->next(item, error);
    if (result == QkURLEnumeratorResult::End) return std::nullopt;
    // Whatever is neither an item nor the end is passed over, so it does not cut the walk short.
    if (result != QkURLEnumeratorResult::Item) continue;
    // An item that has vanished since the walk found it counts as present.
    if (IsDataless(item.get()).value_or(false)) return Holder::Provider;
    if (_QkURLIsItemPromiseAtURL(item.get())) return Holder::CloudDrive;
  }
}

std::shared_ptr<void> AbsentContents::Fetch(std::function<void(TRef<QkErrorRef>)> done) const {
  const auto askIfPresent = [&](const auto& source) -> tamsket::Token {
    if (!source) {
      done(ErrorAbout(fItem.get(), kEDEADLK));
      return nullptr;
    }
    const auto ask = [&](tamsket::Reply<tamsket::Done> reply) {
      return source->Materialize(*PathForSource(fItem.get()), fIsDeep, std::move(reply));
    };
    // `done` is copied into the handler because the answer may come after Fetch has returned.
    return AskOnce<tamsket::Done>(ask, [done](const auto& answer) {
      const auto* const failure = std::get_if<tamsket::Failure>(&answer);
      done(failure ? ErrorFrom(*failure) : nullptr);
    });
  };
  const tamsket::Sources& sources = RegisteredSources();
  return fHolder == Holder::Provider ? askIfPresent(sources.fileProviders)
                                     : askIfPresent(sources.cloudDrive);
}
