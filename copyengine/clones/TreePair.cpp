/*
 * Reaches files below two held folders, one of a backup and one being restored, by the same
 * relative path. A path is checked first and then followed from the held folder. Make and Link
 * record each new path twice: with the file's identity in fMade, which later calls compare with
 * what they find, and in fNew, which lists what Remove may still delete. Open has to succeed
 * before the other calls, and Keep or Remove ends each round.
 */
#include "copyengine/clones/TreePair.h"

#include "copyengine/clones/PartialPath.h"
#include "fsaccess/items/SpecialDates.h"
#include "platform/files/FolderChanges.h"
#include "platform/files/ItemAttributes.h"

namespace {

// A path that fails the check gives EINVAL before anything on disk is looked up.
ErrorNumber ReachPlace(const OpenFile& root, const std::string& path, ReachedItem& reached) {
  return IsPartialPath(path) ? ReachBelow(root.descriptor(), path, reached) : kEINVAL;
}

// Makes a change in a folder that shall not show in the folder's dates.
template <class Change>
ErrorNumber KeepingDates(const OpenFile& folder, Change change) {
  FileStatus before;
  // The dates have to be read before the change, which alters them. If they can't be read, the
  // change is still made and its result returned, but the dates are not put back.
  const bool isKnown = Files::Status(folder.descriptor(), before) == kNoError;
  const ErrorNumber error = change();
  // A folder that is only held takes no dates through its descriptor, but it does as a place.
  if (error == kNoError && isKnown) {
    Files::SetTimes(Files::DescriptorPath(folder.descriptor()) + "/.", before.accessed,
                    before.modified);
  }
  return error;
}

}  // namespace

ErrorNumber TreePair::Open(const TString& backup, const TString& restored) {
  const ErrorNumber error = Files::HoldFolder(*backup.Held(), Files::Links::RefuseLast, fBackup);
  return error ? error : Files::HoldFolder(*restored.Held(), Files::Links::RefuseLast, fRestored);
}

ErrorNumber TreePair::ReachSource(const std::string& path, ReachedItem& source) const {
  if (const ErrorNumber error = ReachPlace(fBackup, path, source)) return error;
  if (const ErrorNumber error = Files::Status(source.place(), source.status)) return error;
  return source.status.kind == ItemKind::File ? kNoError : kEINVAL;
}

ErrorNumber TreePair::Make(const std::string& path, OpenFile& file) {
  ReachedItem place;
  if (const ErrorNumber error = ReachPlace(fRestored, path, place)) return error;
  // Creation::New makes a taken place an error, so a file that was there before never gets into
  // fMade or fNew.
  const ErrorNumber error = KeepingDates(place.folder, [&] {
    return Files::Open(place.place(),
                       {.access = Files::Access::ReadWrite, .creation = Files::Creation::New},
                       file);
  });
  if (error) return error;
  fNew.push_back(path);
  Files::WriteItemMarks(file.descriptor(), {.created = kBusyFolderDate});
  // The identity comes from the open descriptor and not from the path, so it is that of the file
  // just made even if another has taken its place by now.
  return Files::Status(file.descriptor(), fMade[path]);
}

ErrorNumber TreePair::Link(const std::string& made, const std::string& path) {
  ReachedItem item;
  ReachedItem place;
  ErrorNumber error = ReachPlace(fRestored, made, item);
  if (error == kNoError) error = Files::Status(item.place(), item.status);
  // Without this check, a file that somebody put in place of the made one would be linked and then
  // count as made.
  if (error == kNoError) error = CheckMade(made, item.status);
  if (error == kNoError) error = ReachPlace(fRestored, path, place);
  if (error == kNoError) {
    error = KeepingDates(place.folder,
                         [&] { return Files::MakeHardLink(item.place(), place.place()); });
  }
  if (error) return error;
  fNew.push_back(path);
  // A hard link is the same item under a second name, so the status of the first name identifies
  // it too.
  fMade[path] = item.status;
  return kNoError;
}

ErrorNumber TreePair::OpenMade(const std::string& path, Files::Access access,
                               OpenFile& file) const {
  ReachedItem item;
  ErrorNumber error = ReachPlace(fRestored, path, item);
  if (error == kNoError)
    error = Files::OpenRegularFile(item.place(), access, Files::Links::RefuseLast, file);
  // Asks the descriptor, so the file that is checked is the very one that was opened.
  if (error == kNoError) error = Files::Status(file.descriptor(), item.status);
  return error ? error : CheckMade(path, item.status);
}

// Goes through the paths since the last Keep or Remove only. A file that has gone or been replaced
// is passed over, and a failed removal is not reported.
void TreePair::Remove() {
  for (const std::string& path : fNew) {
    ReachedItem item;
    if (ReachPlace(fRestored, path, item) == kNoError &&
        Files::Status(item.place(), item.status) == kNoError &&
        CheckMade(path, item.status) == kNoError) {
      // It may bear the lock of its source already.
      KeepingDates(item.folder,
                   [&] { return Files::Remove(item.place(), Files::UserLock::Ignore); });
    }
    // Forgotten in any case, so HasMade is false afterwards even for a file that was passed over.
    fMade.erase(path);
  }
  fNew.clear();
}

// A path alone proves nothing: if "a/b" was made and then replaced by another file, the identities
// differ and the answer is ENOENT.
ErrorNumber TreePair::CheckMade(const std::string& path, const FileStatus& found) const {
  const auto made = fMade.find(path);
  return made != fMade.end() && made->second.IsSameItem(found) ? kNoError : kENOENT;
}
