#include "copyengine/TrashMove.h"

#include "copyengine/CopyStores.h"
#include "copyengine/TrashName.h"
#include "foundation/OperationTimer.h"
#include "fsaccess/items/UniqueNamer.h"
#include "fsinfo/FSInfo.h"
#include "platform/volumes/VolumeValues.h"
#include "tamsket/PropertyCodes.h"
#include "tamsket/SpecialNodes.h"
#include "tamsket/Status.h"

namespace {

using Item = TQkURLInfo::Ptr;

int32_t FindTrashFor(const TQkURLInfo& item, Item& trash) {
  const int16_t volume = item.GetVRefNum();
  const bool hasTrash = item.IsLocalVolume() || volume == TFSInfo::GetHomeVRefNum();
  if (!hasTrash || TQkURLInfo::VolumeIsAll(item.URL(), kVolumeIsReadOnly)) return kStatusNoTrash;
  return TQkURLInfo::FindFolder(volume, kTrashFolderType, /*create=*/true, trash);
}

int32_t MoveUnderFreeName(TQkURLInfo& item, const Item& trash, Item& moved) {
  int32_t status = item.MoveAndRenameTo(trash, /*newName=*/nullptr, moved);
  TUniqueNamer namer(MoveToTrashName, /*context=*/nullptr);
  while (status == kStatusExists && !moved) {
    TString name;
    namer.SetSeed(item.DisplayName(), item.Name());
    if (const int32_t failure = namer.NextUniqueName(name)) return failure;
    status = item.MoveAndRenameTo(trash, &name, moved);
  }
  // There is a record once the item has moved. That it cannot be read then undoes nothing.
  return moved ? kStatusOK : status;
}

// After the item's records, which may tell of an earlier stay in the trash.
void NoteOrigin(const TQkURLInfo& folder, CopyStores::SourceProperties& item) {
  const TString location = CopyStores::CopyRelativePath(folder);
  if (location.IsEmpty()) return;
  item.records.emplace_back(item.name, prTrashItemOriginalLocation, TPropertyValue(location));
  item.records.emplace_back(item.name, prTrashItemOriginalName, TPropertyValue(item.name));
}

}  // namespace

int32_t MoveToTrash(const Item& source, Item& target) {
  TOperationTimer timer("FS Move to trash ", source.get());
  timer.LogPreflightEnded();
  // The volume may have changed since the source was read. The route stays: another item that has
  // the path by now is not the one to move.
  const TRef<QkURLRef> url = source->CreateQkURLRef();
  if (!url) return kStatusNoItem;
  const auto item = std::make_shared<TQkURLInfo>();
  int32_t status = item->Initialize(source->Route(), url.get(), /*fetch=*/true, /*full=*/true);
  Item trash;
  if (status == kStatusOK) status = FindTrashFor(*item, trash);
  if (status != kStatusOK) return status;

  Item parent;
  item->GetParent(parent);
  if (parent && parent->GetObjectIdentifier() == trash->GetObjectIdentifier()) {
    target = item;  // the trash goes on knowing where it came from
    return kStatusOK;
  }

  CopyStores::SourceProperties properties = CopyStores::GetSourceProperties(item);
  if (parent) NoteOrigin(*parent, properties);
  Item moved;
  status = MoveUnderFreeName(*item, trash, moved);
  if (status != kStatusOK) return status;
  target = moved;
  CopyStores::MoveProperties(std::move(properties), moved, CopyStores::WriteTarget::Soon);
  return kStatusOK;
}
