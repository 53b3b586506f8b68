/*
 * Lets restored files share data again as they did before the backup. ResolutionFor sorts the
 * files: RestoredClone for a later name of a perfect family, which Restore makes, and FamilyMember
 * for a file that shares only parts. PutOff and NoteFolder gather what CopyPutOff works on, so it
 * has to run after them. Files are matched to families by their paths relative to the backed-up
 * volume's folder, never by full paths.
 */
#include "copyengine/RestoredFamilies.h"

#include <sys/stat.h>

#include <algorithm>

#include "copyengine/CopiedMetadata.h"
#include "foundation/PathName.h"
#include "foundation/StatusTranslation.h"
#include "tamsket/Status.h"

namespace {

bool HasLocks(const SourceItem& source) {
  const ItemMarks& marks = source.carried.marks;
  return marks.has(ItemMarks::kUserLocked) || marks.has(ItemMarks::kUserAppendOnly) ||
         source.status.isImmutable || source.status.isAppendOnly;
}

}  // namespace

// In /x/Backups.tessarydb/machine/2026-12-27/disk/home/a the four slashes found are those behind
// the store, machine, the date and disk, so the result ends in disk, without a slash. A path with
// fewer slashes comes back whole.
TString PathToBackupOfVolume(const TString& path) {
  const TString store = "Backups.tessarydb/"_qk;
  constexpr int kSlashes = 4;  // behind the store and its three levels of folders
  int64_t at = path.IndexOf(store);
  if (at < 0) return path;
  for (int slash = 0; slash < kSlashes; ++slash) {
    at = path.IndexOf("/"_qk, at + 1);
    if (at < 0) return path;
  }
  return path.SubString(0, at);
}

// fVolume is worked out from fRoot, so fRoot has to stay declared before it.
RestoredFamilies::RestoredFamilies(const CopyRecord& record)
    : fRoot(record.source->Path()), fVolume(PathToBackupOfVolume(fRoot)) {}

TString RestoredFamilies::PartialPath(const TString& source) const {
  return RemovePrefixPath(fVolume, source, kStripLeadingSeparators | kStripTrailingSeparators);
}

// Without the files that are not restored, and those that do not know of the others.
std::optional<TCloneFamily> RestoredFamilies::FamilyOf(const TQkURLInfo& source) const {
  auto [family, status] = source.GetPreservedCloneFamily();
  if (status != 0) return std::nullopt;
  family.PruneUnidirectionalPartialPaths(fVolume);
  family.PrunePartialPathsOutsideOfPath(fVolume, fRoot);
  return family;
}

std::optional<Resolution> RestoredFamilies::ResolutionFor(const TQkURLInfo& source,
                                                          bool mayClone) const {
  const EProtectionClass protection = source.GetPreservedProtectionClass();
  if (protection == EProtectionClass::Complete ||
      protection == EProtectionClass::CompleteUnlessOpen)
    return std::nullopt;
  const auto [family, status] = source.GetPreservedCloneFamily();
  if (status == kStatusNoAttribute || status == kStatusNotSupported) return std::nullopt;
  // Unlike a file without the attribute, one whose family can't be read or may not be cloned still
  // gets an answer.
  if (status != 0 || !mayClone) return Resolution::Regular;

  const ECloneFamilyType type = family.FamilyType();
  // The first name of a perfect family gets nothing here and is copied in full, as the later ones
  // need a source.
  if (type == ECloneFamilyType::PerfectMarker || type == ECloneFamilyType::Perfect)
    return source.IsRepeatedHardlink() ? std::optional(Resolution::RestoredClone) : std::nullopt;
  const std::optional<TCloneFamily> restored = FamilyOf(source);
  // One record is one file, however many names it has, so there is nobody to share with below two.
  const bool hasOthers = restored && restored->Records().size() > 1;
  // A hard link carries its file's attribute even if the list does not name it. Such a name is
  // Regular.
  return hasOthers && restored->ReferencesPartialPath(PartialPath(source.Path()))
             ? Resolution::FamilyMember
             : Resolution::Regular;
}

int32_t RestoredFamilies::Restore(const TQkURLInfo& source, const TQkURLInfo::Ptr& first,
                                  const std::string& pathOfFirst, const Act& act) {
  const uint64_t key = source.GetObjectIdentifier();
  // Names of one file in the backup have the same identifier, so a family that is in the table
  // already is not imported again.
  if (fTable.CachedFamilyType(key) == ECloneFamilyType::None) {
    fTable.ImportCloneFamily(key, first, [&]() -> std::optional<TCloneFamily> {
      const auto [family, status] = source.GetPreservedCloneFamily();
      if (status != 0) return std::nullopt;
      // The table knows the first file by where it is now.
      const TString before = PartialPath(ZvString::withFileName(fRoot.Str() + pathOfFirst));
      std::vector<TCloneRecord> members = family.Records();
      // With a root that ends in /home and /a as pathOfFirst, the recorded home/a is replaced by
      // the first file's present path. pathOfFirst is appended as it is and has to bring its own
      // slash.
      for (TCloneRecord& member : members)
        std::ranges::replace(member.partialPaths, before,
                             PreservedClonePartialPathForURLInfo(first));
      return TCloneFamily(std::move(members), family.FamilyType());
    });
  }
  const auto [made, status] = fTable.RestorePreservedClone(PartialPath(source.Path()), key, act);
  // No error but nothing made counts as not found, so 0 means that the file was made.
  return status != 0 || made ? status : kStatusNotFound;
}

bool RestoredFamilies::PutOff(const SourceItem& file) {
  const std::optional<TCloneFamily> family = FamilyOf(*file.info);
  const TString path = PartialPath(file.info->Path());
  if (!family || !family->ReferencesPartialPath(path)) return false;
  // A family turns up again with each of its members, but is to be copied once.
  if (std::ranges::find(fFamilies, *family) == fFamilies.end()) fFamilies.push_back(*family);
  fPutOff.insert(path);
  // Locks wait until CopyPutOff has filled the file, since an immutable file can't be written.
  if (HasLocks(file)) {
    const auto locked = std::make_shared<SourceItem>();  // without the open file
    locked->path = file.path;
    locked->status = file.status;
    locked->carried.marks = file.carried.marks;
    fLockedFiles.push_back(locked);
  }
  return true;
}

void RestoredFamilies::NoteFolder(const SourceItem::Ptr& folder) {
  if (!(folder->status.permissions & S_IWUSR)) fReadOnlyFolders.push_back(folder);
}

int32_t RestoredFamilies::CopyPutOff(int root, TCopyQueue& queue,
                                     const GoesOnWithout& goesOnWithout) {
  // The client may have left others out.
  for (TCloneFamily& family : fFamilies) {
    family.KeepPartialPaths(
        [&](uint64_t, const TString& partial) { return fPutOff.contains(partial); });
  }
  const CopyRecord& record = queue.Record();
  FamilyCopyParams params = {
      .backupRoot = fVolume,
      .relativeRoot = RemovePrefixPath(fVolume, fRoot, kStripLeadingSeparators),
      .destinationRoot = ZvString::withFileName(Files::DescriptorPath(root) + "/."),
      .copyMetadata = [&](const Files::Place& source,
                          int copy) { return GiveMetadataTo(copy, source, queue); },
      .isCancelled = [&] { return queue.IsOver(); },
      .goesOnWithout =
          [&](const TString& path, int32_t status) {
            const auto file = std::make_shared<SourceItem>();
            file->info = std::make_shared<TQkURLInfo>();
            file->info->Initialize(path.Utf8().data());
            file->name = file->info->Name().Str();
            // With the root /x/home, /x/home/b becomes /b. Paths of items keep that leading slash,
            // which substr(1) takes off elsewhere.
            file->path = path.Str().substr(fRoot.Str().size());
            return goesOnWithout(file, status);
          }};
  // A folder of 0555 has 0755 while files go into it, and gets 0555 back from the second call,
  // which runs even when copying has failed.
  SetModesOfFolders(root, S_IRWXU);
  const int32_t status = FamilyCopier(std::move(params)).CopyCloneFamilies(fFamilies);
  for (const SourceItem::Ptr& file : fLockedFiles) {
    ReachedItem copy;
    // Somebody else may have the name.
    if (ReachBelow(root, file->path.substr(1), copy) == kNoError &&
        Files::Status(copy.place(), copy.status) == kNoError &&
        copy.status.modified == file->status.modified)
      GiveLocks(*file, copy.place(), queue.Rules(), record.keepsAttributes);
  }
  SetModesOfFolders(root, /*more=*/0);
  return status;
}

void RestoredFamilies::SetModesOfFolders(int root, mode_t more) const {
  for (const SourceItem::Ptr& folder : fReadOnlyFolders) {
    OpenFile copy;
    const TRef<QkFileSecurity*> security = QkFileSecurity::make();
    // Starts from the source's mode, not the copy's, so that a call with 0 takes back what an
    // earlier one added.
    security->mode = folder->status.permissions | more;
    if (Files::HoldFolderBelow(root, folder->path.substr(1), copy) == kNoError)
      Files::ApplySecurity(copy.descriptor(), *security);
  }
}

int32_t RestoredFamilies::GiveMetadataTo(int copy, const Files::Place& place,
                                         TCopyQueue& queue) const {
  const CopyRules& rules = queue.Rules();
  SourceItem source;
  ErrorNumber error =
      ReadSourceItem(place, ItemKind::File, ItemData::Open, rules.kind, rules.intoBackup, source);
  if (error) return TranslatePOSIXError(error, nullptr);
  FolderGifts gifts = FolderGifts::Of(/*folder=*/-1, copy);
  gifts.hasAccessList = true;  // it may
  CopyRecord& record = queue.Record();
  if (const int32_t status = GiveMetadata(source, copy, rules, gifts, record.keepsAttributes))
    return status;
  // Read after the metadata is set, so that record.made gets the copy's final status. A failure
  // before this adds nothing.
  FileStatus made;
  error = Files::Status(copy, made);
  if (!error) record.made.Add(made);
  return TranslatePOSIXError(error, nullptr);
}
