// Answers the records' questions for the highlights of collaborations, and remembers them: when a
// highlight that was missing arrives, or one that was answered goes, the items of that
// collaboration have to be told. Any thread may call.
#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <mutex>
#include <set>

#include "foundation/String.h"
#include "platform/sources/Collaboration.h"
#include "platform/threads/Dispatch.h"

class VKHighlightCenterTracker {
 public:
  using Identifiers = std::set<TString>;

  // Null when there is no source of collaborations.
  static VKHighlightCenterTracker* shared();

  // Finds the items of these collaborations and sends their nodes an event. It runs on the queue
  // "HighlightNotifier". The identifiers come from other people: escape them in a query.
  // LATER(searches): install one that runs the query and sends prKwHighlightID.
  using Notifier = std::function<void(const Identifiers&)>;
  void setNotifier(Notifier notifier);

  // Each is null when there is no such highlight.
  TRef<YqCollaborationHighlight*> highlightForIdentifier(const TString& identifier);
  TRef<YqCollaborationHighlight*> fetchAttributionsForHighlight(
      const YqCollaborationHighlight* highlight) const;

  void highlightCenterHighlightsDidChange();

 private:
  explicit VKHighlightCenterTracker(std::unique_ptr<YqHighlightCenter> center);
  void notify(Identifiers identifiers);

  const std::unique_ptr<YqHighlightCenter> fCenter;

  std::mutex fLock;                  // guards all of these
  Identifiers fTrackedIdentifiers;   // a highlight was answered
  Identifiers fMissedIdentifiers;    // asked for in vain since the last change
  uint64_t fChanges = 0;             // how many were taken in
  Notifier fNotifier;                // may be empty
  TRef<DispatchQueue*> fQueryQueue;  // made on first need
};

// The same as highlightForIdentifier, and null without a tracker.
TRef<YqCollaborationHighlight*> CopyHighlightWithID(const TString& identifier);
