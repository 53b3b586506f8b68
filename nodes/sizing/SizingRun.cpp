#include "nodes/sizing/SizingRun.h"

#include <utility>

#include "events/NotifierList.h"
#include "events/watching/Watching.h"
#include "foundation/Activity.h"
#include "fsaccess/volumes/VolumeInfo.h"
#include "nodes/children/ChildrenList.h"

namespace {

// Totals save a later walk from entering their folder only if nothing has changed there since the
// walk that found them entered it. Else one stale number would stay in all the sizes above.
class TSizedFolder final : public ISizedFolder {
 public:
  // `witness` is the folder itself, or one above it, when the walk had entered it before it had a
  // node. A change below a folder is counted in all folders above.
  struct Witness {
    TNodePtr folder;
    uint32_t changes;
  };

  explicit TSizedFolder(const TNodePtr& node)
      : TSizedFolder(node, {node, node->GetChildrenList()->fSizeChanges}) {}
  TSizedFolder(TNodePtr node, Witness witness)
      : fNode(std::move(node)),
        fWitness(std::move(witness)),
        fGeneration(fNode->SizingGeneration()) {}

  TFSInfo::Ptr Record() const override { return fNode->GetFSInfo(); }

  Ptr Child(const TString& name, bool create) const override {
    const TNodePtr child = create ? fNode->FindChild(name, /*resync=*/false, /*doNotProbe=*/false)
                                  : fNode->FindChildButDontSynchronize(name);
    return child && child->IsContainer() ? std::make_shared<TSizedFolder>(child) : nullptr;
  }

  Ptr Descendant(QkURLRef url) const override {
    TNodePtr node;
    if (TNode::GetNodeFromURL(url, node, kNoOptions) != kStatusOK || !node) return nullptr;
    return node->IsContainer() ? std::make_shared<TSizedFolder>(node, fWitness) : nullptr;
  }

  std::optional<TFolderSizeRecord> KnownTotals() const override {
    const TFolderState& state = *fNode->GetChildrenList();
    if (state.fSizedAfterChanges != state.fSizeChanges) return std::nullopt;
    const std::optional<TFolderSizeRecord> totals = Record()->FolderStats();
    return totals && IsInWatchedTree(fNode) ? totals : std::nullopt;
  }

  std::optional<TFolderSizeRecord> CachedPackageTotals() const override {
    // A change deep in a package leaves its modification date alone.
    if (!Record()->IsPackage() || fNode->GetChildrenList()->fHasChangedBelow) return std::nullopt;
    const auto [logical, physical] = fNode->GetCachedPackageSize();
    if (logical < 0 || physical < 0) return std::nullopt;
    return TFolderSizeRecord{.fLogicalSize = logical,
                             .fPhysicalSize = physical,
                             .fItemCount = 1,
                             .fVisibleItemCount = 1};
  }

  void RecordTotals(const TFolderSizeRecord& totals, bool containsDatalessFolders,
                    Overtaken overtaken) override {
    TFolderState& state = *fNode->GetChildrenList();
    const uint32_t changes = state.fSizeChanges;
    const bool isCurrent = fWitness.folder->GetChildrenList()->fSizeChanges == fWitness.changes;
    const int64_t generation =
        overtaken == Overtaken::kDrop ? fGeneration : TNode::kAnySizingGeneration;
    if (fNode->SetSizeProperties(totals, generation, containsDatalessFolders))
      state.fSizedAfterChanges = isCurrent ? changes : changes - 1;
  }

 private:
  const TNodePtr fNode;
  const Witness fWitness;
  const int64_t fGeneration;
};

bool HasRegistrations(const TNode& node) {
  const TNotifiers registrations = NotifiersOf(node);
  return registrations && !registrations->empty();
}

}  // namespace

bool IsSizeObserved(const TNode& folder, const TNodePtr& parent) {
  return folder.DeepChildRegistrationCount() > 0 ||
         (parent && parent->DeepChildRegistrationCount() > 0);
}

TSizingRun::TSizingRun(TNodePtr folder, TNodeTask::Ptr task)
    : fNode(std::move(folder)),
      fParentNode(fNode->GetParent()),
      fTask(std::move(task)),
      fSizedFolder(std::make_shared<TSizedFolder>(fNode)) {}

bool TSizingRun::IsSynchingAppropriate() const {
  return fNode->IsSynchingAppropriate();
}

bool TSizingRun::IsCanceled() const {
  if (fTask && IsUnwanted()) return true;
  const TNode::Volume volume = fNode->GetVolumeInfo();
  return volume && volume->fUnmountAnnounced;
}

// A package is shown as a file, with its size, wherever it is shown.
bool TSizingRun::IsUnwanted() const {
  if (fNode->GetFSInfo()->IsPackage())
    return fParentNode && fParentNode->ChildRegistrationCount() == 0 && !HasRegistrations(*fNode);
  return fTask->Status() == kTaskCancelled || !IsSizeObserved(*fNode, fParentNode);
}

void TSizingRun::ContinueLater(Block rest) {
  ++fNode->GetChildrenList()->fActiveSizerCount;
  fNode->GetVolumeInfo()->GetFolderSizingThread()->SlowQueue()->async(
      [folder = fNode, rest = std::move(rest)] {
        --folder->GetChildrenList()->fActiveSizerCount;
        ExceptionSafeBlock(rest);
      });
}

void TSizingRun::Finished(int32_t status, std::optional<uint64_t> duration) {
  if (duration) fNode->GetChildrenList()->SetLastResizeDuration(*duration);
  fStatus = status;
  if (fTask) fTask->SetRequestStatus(status);
}
