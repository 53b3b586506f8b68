// A folder's first listing: who starts it, and how observers learn of its start and its end.
#include <memory>
#include <mutex>
#include <unordered_map>

#include "events/Registration.h"
#include "foundation/Activity.h"
#include "foundation/Log.h"
#include "fsaccess/items/CloudDrive.h"
#include "fsinfo/VirtualKinds.h"
#include "nodes/children/ChildrenList.h"
#include "nodes/globals/GlobalNodes.h"
#include "nodes/providers/CloudObservers.h"
#include "nodes/sync/SyncOptions.h"
#include "nodes/sync/VirtualChildren.h"

namespace {

// Lets one thread at a time populate a folder. The folder has a mutex only while somebody is here.
class StFirstPopulationLock {
 public:
  explicit StFirstPopulationLock(const TNode& folder) : fFolder(&folder), fGate(Enter(folder)) {
    fGate.mutex.lock();
  }
  ~StFirstPopulationLock() {
    fGate.mutex.unlock();
    const std::lock_guard guard(sMapLock);
    if (--fGate.users == 0) Gates().erase(fFolder);
  }

 private:
  struct Gate {
    std::mutex mutex;
    int32_t users = 0;  // guarded by sMapLock
  };

  static std::unordered_map<const TNode*, Gate>& Gates() {  // guarded by sMapLock
    static auto& gates = *new std::unordered_map<const TNode*, Gate>;
    return gates;
  }
  static Gate& Enter(const TNode& folder) {
    const std::lock_guard guard(sMapLock);
    Gate& gate = Gates()[&folder];
    ++gate.users;
    return gate;
  }

  static inline UnfairLock sMapLock;

  const TNode* const fFolder;
  Gate& fGate;
};

// A folder whose listing failed counts as populated, since clients wait for that.
bool NeedsPopulation(const TNode& folder) {
  return folder.IsContainer() && (!folder.IsPopulated() || folder.Has(NodeFlag::kListingFailed));
}

// The cloud libraries come from a collection, and are not all there before that has reported.
bool WaitsForLibraries(const TNode& container) {
  const FSInfoVirtualType kind = container.VirtualType();
  if (!HoldsCloudLibraries(kind) || !OstrelDriveYBFSEnabled() || !gCloudObservers) return false;
  const auto observer = container.GetChildrenList()->GetCollectionStatusObserver();
  const bool waits = !observer || !observer->isPopulated();
  if (LogWithVantlogEnabled()) {
    LogMessage(TLogCategory::YBProvider, QkLogLevel::Info,
               waits ? "Deferring App Library Collection open sync: %{public}@"
                     : "Deferred App Library Collection open sync is now complete: %{public}@",
               Description(kind).Held());
  }
  return waits;
}

}  // namespace

void TNode::HandlePopulate(bool scavenge, bool prefetch) {
  if (IsInitialPopulationDeferred() || TGlobalNodes::Is(GlobalNode::kRoot, this)) return;
  HandleSync(kSyncPopulate | (scavenge ? kSyncScavenge : kNoOptions) |
             (prefetch ? kSyncPrefetch : kNoOptions));
}

void TNode::PopulateIfNeeded(bool prefetch) {
  if (!NeedsPopulation(*this)) return;
  const StFirstPopulationLock lock(*this);
  if (NeedsPopulation(*this)) HandlePopulate(/*scavenge=*/false, prefetch);
}

void TNode::NodeStartPopulationIfNeeded(NodeRequestOptions options) {
  if (!NeedsPopulation(*this)) return;
  DispatchQueue::global(DispatchQueue::Priority::High)->async([node = TNodePtr(this), options] {
    ExceptionSafeBlock([&] { node->PopulateIfNeeded(HasAny(options, kPopulateWithProperties)); });
  });
}

// The flags change under the registration lock, so that whoever registers just now finds the state
// either before or after.

NodeRequestOptions TNode::HandleSyncStarted(NodeRequestOptions options, bool& started) {
  started = false;
  if (HasAny(options, kSyncReportCompletion | kSyncPopulate) && IsContainer()) {
    const StRegistrationLock lock;
    started = !Set(NodeFlag::kInitialPopulating);
  }
  if (!started) return options & ~kSyncReportCompletion;
  SendNotification(kEventSyncStarted, this);
  return options | kSyncScavenge | kSyncReportCompletion;
}

void TNode::HandleSyncCompleted(NodeRequestOptions options) {
  const bool reports = HasAny(options, kSyncReportCompletion | kSyncForce);
  // A run that a client waits for may end before the one that began first. The client then has the
  // children, and hears of what that one still adds.
  const bool isQuicker = HasAny(options, kSyncPopulate) && !HasAny(options, kSyncRecordOnly) &&
                         IsInitialPopulating() && !Has(NodeFlag::kListingFailed);
  if (!reports && !isQuicker) return;
  if (GetFSInfo()->IsDatalessNow() || WaitsForLibraries(*this)) return;
  {
    const StRegistrationLock lock;
    if (!Set(NodeFlag::kPopulated)) ClearInitialPopulationDeferred();
  }
  if (reports) SendNotification(kEventSyncCompleted, this);
}

int64_t TNode::GetChildrenCount() const {
  if (!IsContainer()) return 0;
  const TNodePtr counted = VirtualType() == FSInfoVirtualType::QueryAlias ? GetAliasTarget() : this;
  const TChildrenList* const list = counted ? counted->GetChildrenList() : nullptr;
  return list ? static_cast<int64_t>(list->ChildrenCount()) : 0;
}
