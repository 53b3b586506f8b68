/*
 * Keeps one table of progress by path, shared by the whole process and guarded by one lock. A
 * report enters through AddProgressForPath, is replaced by UpdateExternalProgress and leaves the
 * table when it has ended; readers get copies. Events, refreshes and cancellers run after the lock
 * is released, because they may take long or come back into the table.
 */
#include "nodes/properties/ProgressMap.h"

#include <map>
#include <mutex>

#include "fsinfo/metadata/QueryHits.h"
#include "nodes/sync/SyncOptions.h"
#include "platform/items/Placeholder.h"
#include "platform/threads/Dispatch.h"
#include "platform/volumes/SilentServers.h"

namespace {

struct Entries {
  UnfairLock lock;                          // held only to look up, copy or change
  std::map<TString, TProgressInfo> byPath;  // guarded by the lock
};

Entries& AllProgress() {
  // Never destroyed, so threads that still run at exit can use it.
  static auto& entries = *new Entries;
  return entries;
}

// Of a placeholder, the path of the item that it stands for.
TString KeyOf(const TNode& node) {
  const TFSInfo::Ptr record = node.GetFSInfo();
  if (record->IsSablewickFault()) {
    if (const TRef<ZvURL*> item = _QkURLCopyLogicalURLOfPromiseAtURL(record->QkURL().get()))
      return TString(item->path());
  }
  return node.Path();
}

}  // namespace

DispatchQueue* TProgressMap::GetProgressDispatchQueue() {
  static DispatchQueue* const queue = DispatchQueue::make("TProgressMap").detach();
  return queue;
}

std::optional<TProgressInfo> TProgressMap::GetProgress(const TNode& node) {
  Entries& entries = AllProgress();
  std::unique_lock guard(entries.lock);
  // Usually spares the work of building a path. The lock is given up while the key is made, so the
  // table may change meanwhile; the lookup happens only after it is taken again.
  if (entries.byPath.empty()) return std::nullopt;
  guard.unlock();
  const TString path = KeyOf(node);
  guard.lock();
  const auto found = entries.byPath.find(path);
  return found == entries.byPath.end() ? std::nullopt : std::optional(found->second);
}

bool TProgressMap::AddProgressForPath(const TProgressInfo& info, const TString& path) {
  Entries& entries = AllProgress();
  const std::lock_guard guard(entries.lock);
  // emplace leaves an existing entry alone and then reports false.
  return entries.byPath.emplace(path, info).second;
}

void TProgressMap::UpdateExternalProgress(const TString& path, QkURLRef url, TNodePtr node,
                                          const TProgressInfo& info) {
  const bool hasEnded = info.state == kNodeInlineProgressEnded;
  std::map<TString, TProgressInfo>::node_type ended;  // outlives the lock
  {
    Entries& entries = AllProgress();
    const std::lock_guard guard(entries.lock);
    const auto found = entries.byPath.find(path);
    if (found != entries.byPath.end()) {
      TProgressInfo updated = info;
      updated.KeepFixedPartOf(found->second);
      // A repeated report, such as 40 percent twice, ends here without an event. The fixed part is
      // copied first, or a report that lacks it would always look different.
      if (!hasEnded && updated == found->second) return;
      std::swap(found->second, updated);
      // The entry is taken out whole, so its image and canceller are released after the lock.
      if (hasEnded) ended = entries.byPath.extract(found);
    }
  }
  // A node that has been removed would tell nobody, so the URL is looked up for its successor.
  if (!node || node->IsRemoved()) node = NodeAt(url);
  PostProgressChange(node);
  // Only the report that removed an entry refreshes the record; a second ending finds none.
  if (node && ended) node->HandleSync(kRefreshRecord);
}

TNodePtr TProgressMap::NodeAt(QkURLRef url) {
  TNodePtr node;
  if (!IsOnSilentServer(TString(url->path()).Utf8())) TNode::GetNodeFromURL(url, node, kNoOptions);
  return node;
}

void TProgressMap::PostProgressChange(const TNodePtr& node) {
  if (!node) return;
  if (!node->IsContainer())
    node->UpdatePropertySynchronous(prLogicalSize, kNoOptions, /*notifyAlways=*/false);
  node->SendNotification(kEventPropertyChanged, node, prInlineProgress);
  // Only an item that is already there is used; none is fetched just to tell the hits.
  if (const TRef<PwItemRef> item = node->CachedPwItem())
    NotifyHitsOfChange(TPropertyReference(), prInlineProgress, item.get());
}

void TProgressMap::CancelProgress(const TNode& node, bool byUser) {
  // A copy, so the canceller is called without the lock and stays alive during the call.
  const std::optional<TProgressInfo> progress = GetProgress(node);
  if (progress && progress->canceller) progress->canceller->CancelTaskForProgress(byUser);
}
