#include "copyengine/NewItem.h"

#include <sys/stat.h>

#include "copyengine/CopiedMetadata.h"
#include "copyengine/CopyRecord.h"
#include "copyengine/MadeItems.h"
#include "foundation/StatusTranslation.h"
#include "fsaccess/items/ItemRemover.h"
#include "fsaccess/items/SpecialDates.h"
#include "platform/files/FolderChanges.h"
#include "platform/files/FolderReader.h"
#include "platform/files/ItemAttributes.h"
#include "platform/files/UserLocks.h"

namespace {

const ItemMarks kBusy = {.created = kBusyFolderDate};

// No call makes a folder and opens it at once, so another may have taken the name in between. One
// that holds anything is not ours.
ErrorNumber OpenNewFolder(const Files::Place& place, OpenFile& folder) {
  std::vector<FolderEntry> entries;
  ErrorNumber error = Files::OpenFolder(place, Files::Links::RefuseLast, folder);
  if (!error) error = Files::ReadFolder(folder.descriptor(), entries);
  if (!error && entries.empty()) return kNoError;
  folder.close();
  Files::RemoveFolder(place);
  return error ? error : kEEXIST;
}

// What an interrupted copy has left is worth nothing. Kept until the new item is whole, it would
// leave two halves when this copy is interrupted as well, one of them under a hidden name. But a
// folder that makes way for a file may hold files that are whole.
bool DropUnfinished(const Files::Place& place, ItemKind kindOfNew) {
  constexpr ItemRemover::Options kHow = {.clearLocks = true, .forceUnlink = true};
  ItemMarks marks;
  if (Files::ReadItemMarks(place, marks) != kNoError || marks.created != kBusyFolderDate)
    return false;
  ItemRemover remover;
  return (kindOfNew == ItemKind::Folder ? remover.RemoveTree(place, kHow)
                                        : remover.RemoveItem(place, kHow)) == 0;
}

}  // namespace

NewItem& NewItem::operator=(NewItem&& other) noexcept {
  if (this == &other) return *this;
  Drop();
  fSpot = std::move(other.fSpot);
  fName = std::move(other.fName);
  fState = std::exchange(other.fState, State::None);
  fItem = std::move(other.fItem);
  fMade = other.fMade;
  fReplacement = std::move(other.fReplacement);
  return *this;
}

// -- Making it

ErrorNumber NewItem::Make(Spot spot, ItemKind kind,
                          const std::function<ErrorNumber(const Files::Place&)>& make) {
  fSpot = std::move(spot);
  fName = fSpot.name;
  ErrorNumber error = make(Place());
  if (error == kEEXIST && fSpot.existing == Existing::Merge && kind == ItemKind::Folder) {
    error = Borrow();
    if (!error) return kNoError;
    if (error != kENOTDIR && error != kELOOP) return error;
    error = kEEXIST;
  }
  if (error == kEEXIST && fSpot.existing != Existing::Refuse && DropUnfinished(Place(), kind))
    error = make(Place());
  if (error == kEEXIST && fSpot.existing != Existing::Refuse) {
    error = Replacement::Begin(fSpot.folder, fSpot.name, kind, fReplacement);
    if (!error) {
      fName = fReplacement->NameOfNew();
      error = make(Place());
    }
  }
  if (error) {
    fReplacement.reset();
    return error;
  }
  fState = State::Made;
  return kNoError;
}

ErrorNumber NewItem::MakeFile(Spot spot) {
  const auto create = [this](const Files::Place& place) {
    constexpr Files::OpenHow kHow = {.access = Files::Access::Write,
                                     .creation = Files::Creation::NewInUnlockedFolder,
                                     .permissions = S_IRUSR | S_IWUSR};
    return Files::Open(place, kHow, fItem);
  };
  ErrorNumber error = Make(std::move(spot), ItemKind::File, create);
  if (!error) error = Files::WriteItemMarks(Descriptor(), kBusy);
  if (error) Drop();  // without a mark, half of it could pass for the whole
  return error;
}

ErrorNumber NewItem::MakeFolder(Spot spot, Mark mark) {
  const auto create = [this](const Files::Place& place) {
    const ErrorNumber error = Files::MakeFolder(place, S_IRWXU);
    return error ? error : OpenNewFolder(place, fItem);
  };
  ErrorNumber error = Make(std::move(spot), ItemKind::Folder, create);
  if (!error && !IsLent() && mark == Mark::Busy) error = Files::WriteItemMarks(Descriptor(), kBusy);
  if (error) Drop();
  return error;
}

ErrorNumber NewItem::Borrow() {
  if (const ErrorNumber error = Files::OpenFolder(Place(), Files::Links::RefuseLast, fItem)) {
    // One that may be filled but not read serves too.
    if (error != kEACCES) return error;
    if (const ErrorNumber failure = Files::HoldFolder(Place(), Files::Links::RefuseLast, fItem))
      return failure;
  }
  fState = State::Lent;
  return Files::CheckMayAdd({Descriptor(), "any new item"});
}

ErrorNumber NewItem::Adopt(Spot spot, const FileStatus& placeholder,
                           std::unique_ptr<Replacement> replacement) {
  fSpot = std::move(spot);
  fName = replacement ? replacement->NameOfNew() : fSpot.name;
  fReplacement = std::move(replacement);
  using namespace Files;
  ErrorNumber error = placeholder.kind == ItemKind::Folder
                          ? OpenFolder(Place(), Links::RefuseLast, fItem)
                          : OpenRegularFile(Place(), Access::Write, Links::RefuseLast, fItem);
  FileStatus opened;
  if (!error) error = Status(Descriptor(), opened);
  if (!error && !opened.IsSameItem(placeholder)) error = kEEXIST;
  if (error) {
    fItem.close();
    if (Status(Place(), opened) == kNoError && opened.IsSameItem(placeholder))
      ItemRemover().RemoveItem(Place(), {.forceUnlink = true});
    fReplacement.reset();  // the old item needs the name
    return error;
  }
  fState = State::Made;
  return kNoError;
}

// -- The end

int32_t NewItem::Finish(const SourceItem& source, const CopyRules& rules, const CopyRecord& record,
                        std::optional<FolderGifts>& gifts) {
  const int item = Descriptor();
  if (item >= 0) {
    // The mark of a placeholder. The source may have nothing to write over it.
    if (source.isRoot() && !source.isFolder()) {
      const ErrorNumber error = Files::RemoveWayfenInfo(item);
      if (error && error != kENOATTR && error != kENOTSUP)
        return TranslatePOSIXError(error, fName.c_str());
    }
    // A folder that was there already has its owner and access list from elsewhere.
    std::optional<FolderGifts> ofLent;
    std::optional<FolderGifts>& given = IsLent() ? ofLent : gifts;
    if (!given) given = FolderGifts::Of(fSpot.folder, item);
    given->hasAccessList |= IsLent();
    if (const int32_t status = GiveMetadata(source, item, rules, *given, record.keepsAttributes))
      return status;
  }
  ErrorNumber error = fReplacement ? fReplacement->SyncNew(item) : kNoError;
  if (!error && !fReplacement && rules.moved && !record.isSyncedAsWhole && item >= 0) {
    error = Files::Sync(item);
    if (error == kEINVAL || error == kENOTSUP) error = kNoError;
  }
  if (!error) error = item >= 0 ? Files::Status(item, fMade) : Files::Status(Place(), fMade);
  // Somebody has deleted or replaced it. Some volumes count no links at all.
  if (!error && item >= 0 && fMade.links == 0 && !IsStillThere()) error = kENOENT;
  // Drop knows the item by its descriptor.
  if (error) return TranslatePOSIXError(error, fName.c_str());
  // Some volumes say only now that the data did not arrive.
  if (const ErrorNumber late = fItem.close()) return TranslatePOSIXError(late, fName.c_str());

  int32_t status = 0;
  if (fReplacement) {
    status = fReplacement->Commit();
    const bool tookPlace = status == 0 || fName == fSpot.name;
    if (!tookPlace) return status;
    fName = fSpot.name;
    fReplacement.reset();
  }
  if (fState == State::Made && fSpot.made) fSpot.made->Add(fMade);
  fState = State::None;
  if (item >= 0)
    GiveLocks(source, Place(), rules, record.keepsAttributes);  // not to what others have made
  return status;
}

void NewItem::Leave(const SourceItem& source, const CopyRules& rules) {
  if (fReplacement) return Drop();
  if (fState == State::Made) {
    GiveMetadataOfUnfinished(source, Descriptor(), rules,
                             FolderGifts::Of(fSpot.folder, Descriptor()));
    if (fSpot.made && Files::Status(Descriptor(), fMade) == kNoError) fSpot.made->Add(fMade);
  }
  fState = State::None;
  fItem.close();
}

// Another item may have the name by now.
bool NewItem::IsStillThere() const {
  if (fItem) return Files::IsStillAt(Place(), Descriptor());
  FileStatus now;
  if (fMade.inode != 0) return Files::Status(Place(), now) == kNoError && now.IsSameItem(fMade);
  return true;  // it was made a moment ago
}

void NewItem::Drop() {
  if (fState == State::Made && IsStillThere())
    ItemRemover(fSpot.made).RemoveTree(Place(), {.clearLocks = true, .forceUnlink = true});
  fState = State::None;
  fItem.close();
  fReplacement.reset();
}

void NewItem::MoveBackTo(const Files::Place& place) {
  if (fState == State::Made) Files::RenameWithoutReplacing(Place(), place);
  fState = State::None;
  fReplacement.reset();
}
