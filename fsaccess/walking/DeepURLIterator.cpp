#include "fsaccess/walking/DeepURLIterator.h"

#include <algorithm>

#include "foundation/SwitchThreadToUser.h"
#include "tamsket/Status.h"

namespace {

bool IsTrashFolder(TQkURLInfo& item) {
  return item.IsDirectory() && item.IsTrash();
}

bool IsBookkeepingOfBackups(const TString& name) {
  return name == ".com.corvell.tessaryd.mvlist.plist"_qk ||
         name.BeginsWith(".com.corvell.tessaryd.mdmv"_qk);
}

}  // namespace

TDeepQkURLIterator::TDeepQkURLIterator(const TQkURLInfo& root, Options options)
    : fRoot(root), fOptions(std::move(options)) {
  Reset();
}

TDeepQkURLIterator::~TDeepQkURLIterator() {
  if (fOptions.reservations) fOptions.reservations->RemoveAll();
}

void TDeepQkURLIterator::Reset() {
  fLevels.clear();
  fContainer.reset();
  fPosition = {};
  if (fOptions.hardLinks) fOptions.hardLinks->clear();
  if (fOptions.clones) fOptions.clones->RemoveAll();
  if (fOptions.reservations) fOptions.reservations->RemoveAll();
  if (fRoot.IsDirectory()) OpenLevel(fRoot, {.inPackage = fRoot.IsPackage()}, false);
}

// -- Steps

int32_t TDeepQkURLIterator::Next(const Ptr& item, Step& step) {
  step = {};
  while (true) {
    const int32_t status = NextInternal(item, step);
    if (status != 0 || !IsLeftOut(*item)) return status;
  }
}

bool TDeepQkURLIterator::IsLeftOut(TQkURLInfo& item) const {
  return fOptions.skipTrash &&
         (fPosition.inTrash || IsTrashFolder(item) ||
          (fOptions.kind == CopyOperationKind::Restore && IsBookkeepingOfBackups(item.Name())));
}

int32_t TDeepQkURLIterator::NextInternal(const Ptr& item, Step& step) {
  step.destinationMatch.reset();
  if (const int32_t status = NextChild(item, step)) return status;
  item->SetIsInPackage(fPosition.inPackage);
  step.isRepeatedHardlink = item->IsRepeatedHardlink();
  step.isKnownClone = !step.isRepeatedHardlink && item->IsKnownClone();
  if (IsLeftOut(*item)) return 0;

  if (!fPosition.inPackage)
    step.destinationMatch = fLevels.back().destinations.FindAndRemove(*item);
  if (!item->IsDirectory() || step.isRepeatedHardlink || item->IsVolume()) return 0;
  const int32_t status = PushIterator(item);
  if (status == 0) ++step.pushed;
  return status;
}

// Leaves folders until one has another item.
int32_t TDeepQkURLIterator::NextChild(const Ptr& item, Step& step) {
  step.isRepeatedHardlink = step.isKnownClone = false;
  while (!fLevels.empty()) {
    Level& level = fLevels.back();
    fPosition = level.inside;
    fContainer = level.items.Folder();
    const int32_t status = level.items.Next(item);
    if (status == 0) {
      fPlace = level.items.PlaceOfItem();
      // The record is the caller's, and still bears the marks of the item before.
      item->SetIsRepeatedHardlink(false);
      item->SetIsKnownClone(false);
      RecordHardlink(fOptions.hardLinks, item, fOptions.kind);
      RecordClone(fOptions.clones, item, fOptions.kind == CopyOperationKind::Backup,
                  item->IsCompressed());
      return 0;
    }
    if (status != kStatusEndOfWalk && level.items.HasBegun()) return status;
    if (status == kStatusEndOfWalk) {
      if (!step.unmatchedDestination) step.unmatchedDestination = level.destinations.First();
      step.unmatchedCount += static_cast<uint32_t>(level.destinations.Count());
    }
    PopIterator();
    ++step.popped;
    step.levelEnded = true;
    step.isUnread = status != kStatusEndOfWalk;
    if (step.isUnread) return status;
  }
  return kStatusEndOfWalk;
}

// -- Levels

int32_t TDeepQkURLIterator::PushIterator(const Ptr& folder) {
  const Position around = fLevels.empty() ? Position() : fLevels.back().inside;
  const Position inside = {.inPackage = around.inPackage || folder->IsPackage(),
                           .inTrash = around.inTrash || folder->IsTrash(),
                           .inInvisible = around.inInvisible || !folder->IsVisible()};
  const bool reserves = inside.inPackage && fOptions.reservations;
  if (!reserves) {
    OpenLevel(*folder, inside, reserves);
    return 0;
  }
  auto reserved = std::make_shared<TQkURLInfo>(*folder);
  if (const int32_t status = Reserve(reserved)) return status;
  OpenLevel(*reserved, inside, reserves);
  return 0;
}

int32_t TDeepQkURLIterator::Reserve(Ptr& folder) {
  const bool claims = fOptions.coordinatePackages &&
                      (!fOptions.claimOnlyDataless || folder->IsFault() || folder->IsDataless());
  using Claim = IReservationStack::Claim;
  return fOptions.reservations->Push(folder, claims ? Claim::CoordinatedRead : Claim::None);
}

void TDeepQkURLIterator::OpenLevel(TQkURLInfo& folder, Position inside, bool isReserved) {
  if (IsMapping() && fOptions.readAsRoot && !fHasSwitchedToRoot &&
      !(folder.IsReadable() && folder.IsExecutable())) {
    fHasSwitchedToRoot = !inside.inTrash;
    StSwitchThreadToUser::RevertToRoot();
  }
  // A package is merged as a whole.
  const bool pairs = IsMerging() && !inside.inPackage;
  fLevels.push_back({TQkURLIterator(folder, fOptions.keys.get(), fOptions.childrenFullPrefetch),
                     inside, isReserved,
                     pairs ? CreateDestinationListForSource(folder) : TQkURLInfoList()});
}

void TDeepQkURLIterator::PopIterator() {
  if (fLevels.empty()) return;
  if (fLevels.back().isReserved) fOptions.reservations->Pop();
  fLevels.pop_back();
}

void TDeepQkURLIterator::ResetCurrentItem(const Ptr& item, int& pushed) {
  item->AcceptReplacement();
  item->SetIsInPackage(fPosition.inPackage);
  if (PushIterator(item) == 0) ++pushed;
}

TDeepQkURLIterator::Ptr TDeepQkURLIterator::PackageRoot() const {
  const auto level =
      std::ranges::find_if(fLevels, [](const Level& open) { return open.inside.inPackage; });
  return level == fLevels.end() ? nullptr : level->items.Folder();
}

// -- The destination

TDeepQkURLIterator::Ptr TDeepQkURLIterator::MapSourceToDestination(const TQkURLInfo& source) const {
  TString relative;
  Ptr found;
  if (IsMapping() && source.FileSystemRepresentationRelativeToSource(fRoot.Path(), relative)) {
    fOptions.destination->CreateQkURLInfoWithFileSystemRepresentationRelativeToBase(
        relative, fRoot.Name(), found);
  }
  return found;
}

TQkURLInfoList TDeepQkURLIterator::CreateDestinationListForSource(const TQkURLInfo& folder) const {
  TQkURLInfoList list;
  const Ptr destination = MapSourceToDestination(folder);
  if (!destination || !destination->IsDirectory()) return list;
  TQkURLIterator items(*destination, fOptions.keys.get(), true);
  const Ptr item = std::make_shared<TQkURLInfo>();
  int32_t status;
  do {
    status = items.Next(item);
    if (status == 0 && item->IsVisible()) list.Add(std::make_shared<TQkURLInfo>(*item));
  } while (status != kStatusEndOfWalk && items.HasBegun());
  return list;
}

// -- Hard links and clones

void TDeepQkURLIterator::RecordHardlink(HardLinkSet* set, const Ptr& item, CopyOperationKind kind) {
  if (!set || !item || !item->IsHardlink()) return;
  const bool countsFolders =
      kind == CopyOperationKind::BackupSet || kind == CopyOperationKind::Sizing;
  if (item->IsDirectory() && !countsFolders) return;
  item->SetIsRepeatedHardlink(!set->insert(item->GetObjectIdentifier()).second);
}

void TDeepQkURLIterator::RecordClone(ICloneCache* cache, const Ptr& item, bool onlyNonEmpty,
                                     bool skipRecording) {
  int64_t identifier = 0;
  if (!cache || !item || skipRecording || !item->IsClone(identifier, nullptr)) return;
  if (onlyNonEmpty && item->GetNumericalProperty(kQkURLFileSizeKey) == 0) return;
  const auto key = static_cast<uint64_t>(identifier);
  const bool isKnown = cache->HasCloneID(key);
  if (!isKnown) cache->RecordClone(key, std::make_shared<TQkURLInfo>(*item));
  item->SetIsKnownClone(isKnown);
}
