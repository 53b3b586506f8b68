#include "copyengine/clones/CloneRestorationTable.h"

#include "foundation/ContainerExtras.h"
#include "foundation/Log.h"
#include "foundation/PathName.h"
#include "foundation/Redaction.h"
#include "fsaccess/items/URLInfo.h"
#include "tamsket/Status.h"

ECloneFamilyType TCloneRestorationTable::CachedFamilyType(uint64_t key) const {
  const auto found = fFamilies.find(key);
  return found == fFamilies.end() ? ECloneFamilyType::None : found->second.type;
}

void TCloneRestorationTable::ImportCloneFamily(
    uint64_t key, const Ptr& restored,
    const std::function<std::optional<TCloneFamily>()>& loadFamily) {
  const ECloneFamilyType known = CachedFamilyType(key);
  if (!restored || known == ECloneFamilyType::PerfectMarker || known == ECloneFamilyType::Perfect)
    return;
  const std::optional<TCloneFamily> loaded = loadFamily();
  if (!loaded) return;

  Family family = {loaded->FamilyType(), restored, {}, {}};
  if (family.type == ECloneFamilyType::Perfect) {
    for (const TCloneRecord& record : loaded->Records()) {
      for (const TString& partial : record.partialPaths)
        family.awaited[partial] = record.identifier;
    }
    const TString partial = PreservedClonePartialPathForURLInfo(restored);
    if (const auto member = loaded->SourceInodeForPartialPath(partial))
      family.restored[*member] = restored;
    family.awaited.erase(partial);
  }
  fFamilies[key] = std::move(family);
}

std::optional<uint64_t> TCloneRestorationTable::SourceInodeForPartialPath(
    uint64_t key, const TString& partial) const {
  const auto found = fFamilies.find(key);
  if (found == fFamilies.end()) return std::nullopt;
  return wayfen_algorithm_extras::value_for(found->second.awaited, partial);
}

TCloneRestorationTable::Result TCloneRestorationTable::RestorePreservedClone(const TString& partial,
                                                                             uint64_t key,
                                                                             const Act& act) {
  const auto found = fFamilies.find(key);
  if (found == fFamilies.end()) return Ptr();
  Family& family = found->second;
  if (family.type == ECloneFamilyType::PerfectMarker)
    return act(ECloneRestoreAction::Clone, family.first);
  if (family.type == ECloneFamilyType::Perfect)
    return RestoreMultipleLinkPreservedClone(partial, family, act);
  return {nullptr, kStatusBadParameter};
}

TCloneRestorationTable::Result TCloneRestorationTable::RestoreMultipleLinkPreservedClone(
    const TString& partial, Family& family, const Act& act) {
  const auto awaited = family.awaited.find(partial);
  if (awaited == family.awaited.end()) {
    if (LogWithVantlogEnabled()) {
      LogMessage(TLogCategory::CopyEngine, QkLogLevel::Error,
                 "Failed to find source file ID for %{public}@. Attempting failover to clone "
                 "operation. Hard link relationships may not restore correctly.",
                 SanitizedPath(partial));
    }
    return act(ECloneRestoreAction::Clone, family.first);
  }
  Ptr& toLink = family.restored[awaited->second];
  const Result made = toLink ? act(ECloneRestoreAction::HardLink, toLink)
                             : act(ECloneRestoreAction::Clone, family.first);
  if (made.error != 0) return made;
  if (!toLink) toLink = made.value;
  family.awaited.erase(awaited);
  return made;
}

TString PreservedClonePartialPathForURLInfo(const std::shared_ptr<TQkURLInfo>& item) {
  const TRef<QkURLRef> volume = item->CopyVolumeURL();
  return RemovePrefixPath(TQkURLInfo::FileSystemRepresentation(volume.get(), true), item->Path(),
                          kKeepSeparators);
}
