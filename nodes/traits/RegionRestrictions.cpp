/*
 * Keeps the user's country and weak references to the nodes whose visibility depends on it. When
 * the locale is said to change, the country is replaced and only the nodes that the move shows or
 * hides are synchronised. One lock guards both the country and the nodes, and it is released
 * before a node is synchronised. A node's visibility itself is read from its record, less the
 * names that its volume hides in the root.
 */
#include "nodes/traits/RegionRestrictions.h"

#include "fsaccess/volumes/VolumeInfo.h"
#include "nodes/Node.h"
#include "nodes/sync/SyncOptions.h"
#include "platform/objects/Locale.h"

namespace {

TString CountryCode() {
  return QkLocaleCopyCurrent()->countryCode();
}

}  // namespace

TRegionRestrictionManager& TRegionRestrictionManager::Instance() {
  // Never deleted, so it can still be used while the program exits.
  static auto& manager = *new TRegionRestrictionManager;
  return manager;
}

TString TRegionRestrictionManager::CurrentCountryCode(bool readAgain) {
  const TString current = CountryCode();
  const std::lock_guard guard(fLock);
  // An empty code counts as not yet read, so a locale that names no country is asked again at each
  // call.
  if (readAgain || fCountryCode.IsEmpty()) fCountryCode = current;
  return fCountryCode;
}

void TRegionRestrictionManager::RegisterForRegionRestrictions(TNode* node) {
  // The node's record was fetched for this country, which the next one is compared with.
  UserCountryCode();
  TWeakNodePtr reference(node);
  TRegionRestrictionManager& manager = Instance();
  const std::lock_guard guard(manager.fLock);
  // A reference that was there before ends up in the local variable, which is destroyed after the
  // guard, and so outside the lock.
  std::swap(manager.fRestrictedNodes[node], reference);
}

void TRegionRestrictionManager::UnRegisterForRegionRestrictions(TNode* node) {
  TRegionRestrictionManager& manager = Instance();
  const std::lock_guard guard(manager.fLock);
  manager.fRestrictedNodes.erase(node);
}

void TRegionRestrictionManager::CurrentLocaleChanged() {
  Instance().UpdateVisibilityAfterLocaleChange(CountryCode());
}

void TRegionRestrictionManager::UpdateVisibilityAfterLocaleChange(const TString& countryCode) {
  TString previous;
  TNodePtrs nodes;
  {
    const std::lock_guard guard(fLock);
    if (fCountryCode == countryCode) return;
    previous = std::exchange(fCountryCode, countryCode);
    // Strong references are taken under the lock and used after it. If a synchronised node came
    // back to register or unregister, it would otherwise wait for a lock that its own thread
    // holds.
    for (const auto& [address, reference] : fRestrictedNodes) nodes.push_back(reference.Lock());
  }
  for (const TNodePtr& node : nodes) {
    if (!node) continue;
    const TFSInfo::Ptr record = node->GetFSInfo();
    // An application restricted in DE but not in FR gives true and false on a move from DE to FR,
    // and is synchronised. One restricted in both is left alone.
    if (record->IsRestricted(previous) != record->IsRestricted(countryCode))
      node->HandleSync(kSyncRecordOnly);
  }
}

bool TNode::IsVisible() const {
  const TFSInfo::Ptr record = GetFSInfo();
  if (!record->Has(RecordFlag::kVisible)) return false;
  // The name first: few are listed, and whether the item lies in the root may take a disk call.
  const Volume volume = GetVolumeInfo();
  return !(volume && volume->IsHiddenFile(record->Name()) && record->IsRootItem());
}
