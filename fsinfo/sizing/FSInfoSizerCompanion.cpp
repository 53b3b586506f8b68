#include "fsinfo/sizing/FSInfoSizerCompanion.h"

#include <utility>

namespace {

// A deep walk must not make a node for every small folder. Those get one whose totals are likely to
// be asked for, or costly to find again.
constexpr size_t kDepthThatGetsNodes = 2;
constexpr int64_t kMostItemsWithoutNode = 1'000;

}  // namespace

TFolderSizeRecord TotalsSince(const TOperationSizer::Totals& now,
                              const TOperationSizer::Totals& before) {
  return {.fLogicalSize = now.fLogicalBytes - before.fLogicalBytes,
          .fPhysicalSize = now.fPhysicalBytes - before.fPhysicalBytes,
          .fItemCount = now.fFSItems - before.fFSItems,
          .fVisibleItemCount = now.fUserVisibleItems - before.fUserVisibleItems};
}

bool TFSInfoSizerCompanion::NewIteration(TQkURLInfo& folder) {
  const bool isRoot = fStack.empty();
  ISizedFolder::Ptr node = isRoot ? fRootNode : fStack.back().node;
  if (node && !isRoot) node = node->Child(folder.Name(), /*create=*/folder.IsPackage());
  fStack.push_back({.node = node, .url = folder.URL(), .atEntry = fRunningTotals});
  if (isRoot || !node) return false;

  std::optional<TFolderSizeRecord> known = node->KnownTotals();
  // A logical size that is unavailable is a negative number, which must not be added.
  if (known && known->fLogicalSize < 0) return false;
  fStack.back().isKnown = known.has_value();
  if (!known) known = node->CachedPackageTotals();
  if (!known) return false;
  fRunningTotals.Add({.fLogicalBytes = known->fLogicalSize,
                      .fPhysicalBytes = known->fPhysicalSize,
                      .fFSItems = known->fItemCount,
                      .fUserVisibleItems = known->fVisibleItemCount});
  return true;
}

void TFSInfoSizerCompanion::FinishIteration() {
  TFolderStatistics folder = std::move(fStack.back());
  fStack.pop_back();
  // The sizer records the totals of the sized folder itself.
  if (fStack.empty() || folder.isKnown) return;

  const TFolderSizeRecord totals = TotalsSince(fRunningTotals, folder.atEntry);
  if (folder.node && folder.node->Record()->Path() != TString(folder.url->path())) folder.node = {};
  if (!folder.node &&
      (totals.fItemCount > kMostItemsWithoutNode || fStack.size() <= kDepthThatGetsNodes))
    folder.node = fRootNode->Descendant(folder.url.get());
  if (!folder.node || folder.node->KnownTotals() || folder.node->Record()->IsQueryHit()) return;
  folder.node->RecordTotals(totals, folder.containsDatalessFolders, ISizedFolder::Overtaken::kDrop);
}

void TFSInfoSizerCompanion::SetContainsDatalessFolders() {
  for (auto folder = fStack.rbegin(); folder != fStack.rend(); ++folder) {
    if (std::exchange(folder->containsDatalessFolders, true)) return;
  }
}
