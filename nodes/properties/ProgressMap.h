// The copies and transfers that other programs have published for items, by the items' paths. A
// node shows such progress beside its name. Any thread may call.
#pragma once

#include <memory>
#include <optional>

#include "nodes/Node.h"
#include "nodes/properties/ProgressInfo.h"

class TProgressMap {
 public:
  // Nothing when nothing is under way for the item.
  static std::optional<TProgressInfo> GetProgress(const TNode& node);

  // False when the path has one already, which stays.
  static bool AddProgressForPath(const TProgressInfo& info, const TString& path);
  // Takes over what has changed, and tells the observers of the node; without one, those of the
  // URL's. What has ended goes.
  static void UpdateExternalProgress(const TString& path, QkURLRef url, TNodePtr node,
                                     const TProgressInfo& info);
  static void PostProgressChange(const TNodePtr& node);  // which may be null
  // Null also on a server that does not answer: all progress waits for whoever asks it.
  static TNodePtr NodeAt(QkURLRef url);

  // Asks the program that is at work.
  static void CancelProgress(const TNode& node, bool byUser);

  static DispatchQueue* GetProgressDispatchQueue();  // where published progress is handled
};
