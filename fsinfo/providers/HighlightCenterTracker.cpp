#include "fsinfo/providers/HighlightCenterTracker.h"

#include <utility>
#include <vector>

#include "foundation/Log.h"

VKHighlightCenterTracker* VKHighlightCenterTracker::shared() {
  static VKHighlightCenterTracker* const tracker = [] {
    std::unique_ptr<YqHighlightCenter> center = YqHighlightCenter::make();
    return center ? new VKHighlightCenterTracker(std::move(center)) : nullptr;
  }();
  return tracker;
}

VKHighlightCenterTracker::VKHighlightCenterTracker(std::unique_ptr<YqHighlightCenter> center)
    : fCenter(std::move(center)) {
  fCenter->setDelegate([this] { highlightCenterHighlightsDidChange(); });
}

void VKHighlightCenterTracker::setNotifier(Notifier notifier) {
  const std::lock_guard guard(fLock);
  fNotifier.swap(notifier);
}

TRef<YqCollaborationHighlight*> VKHighlightCenterTracker::highlightForIdentifier(
    const TString& identifier) {
  TRef<YqCollaborationHighlight*> highlight;
  std::unique_lock guard(fLock);
  // A change that is taken in between the look-up and its note knows nothing of this identifier,
  // and would go untold. The look-up is then made again.
  uint64_t changesBefore = 0;
  do {
    changesBefore = fChanges;
    guard.unlock();
    highlight = fCenter->collaborationHighlightForIdentifier(identifier.Held());
    guard.lock();
  } while (changesBefore != fChanges);
  const bool isNew =
      (highlight ? fTrackedIdentifiers : fMissedIdentifiers).insert(identifier).second;
  guard.unlock();

  if (!highlight && isNew && LogWithVantlogEnabled()) {
    LogMessage(TLogCategory::General, QkLogLevel::Debug,
               "No highlight found for identifier %{public}@ will notify when highlightsDidChange.",
               identifier.Held());
  }
  return highlight;  // a source's highlights come with their attributions
}

TRef<YqCollaborationHighlight*> VKHighlightCenterTracker::fetchAttributionsForHighlight(
    const YqCollaborationHighlight* highlight) const {
  return fCenter->fetchAttributionsForHighlight(highlight);
}

void VKHighlightCenterTracker::highlightCenterHighlightsDidChange() {
  Identifiers current;
  for (const TRef<YqCollaborationHighlight*>& highlight : fCenter->highlights())
    current.insert(highlight->collaborationIdentifier());
  current.erase(TString());

  Identifiers changed;
  std::unique_lock guard(fLock);
  ++fChanges;
  std::erase_if(fTrackedIdentifiers, [&](const TString& identifier) {
    return !current.contains(identifier) && changed.insert(identifier).second;
  });
  const Identifiers missed = std::exchange(fMissedIdentifiers, {});
  guard.unlock();

  for (const TString& identifier : missed) {
    if (current.contains(identifier)) {
      changed.insert(identifier);
    } else if (LogWithVantlogEnabled()) {
      LogMessage(TLogCategory::General, QkLogLevel::Info,
                 "Missed identifier '%{public}@' not found in highlights update.",
                 identifier.Held());
    }
  }
  if (!changed.empty()) notify(std::move(changed));
}

void VKHighlightCenterTracker::notify(Identifiers identifiers) {
  if (LogWithVantlogEnabled()) {
    std::vector<TRef<ZvObject*>> list;
    for (const TString& identifier : identifiers) list.emplace_back(identifier.Held());
    LogMessage(TLogCategory::General, QkLogLevel::Debug,
               "Found %lu collaboration identifiers to notify\n%{public}@", identifiers.size(),
               ZvArray::with(std::move(list)));
  }
  const std::lock_guard guard(fLock);
  if (!fNotifier) return;
  if (!fQueryQueue) fQueryQueue = DispatchQueue::make("HighlightNotifier");
  fQueryQueue->async([notifier = fNotifier, all = std::move(identifiers)] { notifier(all); });
}

TRef<YqCollaborationHighlight*> CopyHighlightWithID(const TString& identifier) {
  VKHighlightCenterTracker* const tracker = VKHighlightCenterTracker::shared();
  return tracker ? tracker->highlightForIdentifier(identifier) : nullptr;
}
