/*
 * Drives one recursive enumerator and turns each of its steps into a status. Next repeats NextRaw
 * until there is something to tell; NextRaw opens the enumerator through Reset if need be, binds
 * the caller's record and keeps the package depth through EnterFolder and LeaveFolder. The depth
 * stays right only because Reset asks for every folder both before and after its contents.
 */
#include "fsaccess/walking/RecursiveIterator.h"

#include "foundation/StatusTranslation.h"
#include "fsaccess/walking/URLIterator.h"
#include "tamsket/Status.h"

TFSRecursiveIterator::TFSRecursiveIterator(QkURLRef root, QkArrayRef keys, bool filter)
    : fKeys(keys), fFilter(filter) {
  fRoot->Initialize(TQkURLInfo::CopyPathURLIfPossible(root).get(), true, true);
}

TFSRecursiveIterator::TFSRecursiveIterator(const TQkURLInfo& root, QkArrayRef keys, bool filter)
    : fKeys(keys), fFilter(filter) {
  fRoot->Initialize(root.Route(), TQkURLInfo::CopyPathURLIfPossible(root.URL()).get(), true, true);
}

int32_t TFSRecursiveIterator::Reset() {
  constexpr uint32_t kOptions = kQkURLEnumeratorDescendRecursively |
                                kQkURLEnumeratorIncludeDirectoriesPreOrder |
                                kQkURLEnumeratorIncludeDirectoriesPostOrder;
  // The root is never handed out as an item, so a root that is a package is counted as entered
  // from the start.
  fPackageRoot = fRoot->IsPackage() ? fRoot : nullptr;
  fPackageDepth = fPackageRoot ? 1 : 0;
  return OpenEnumerator(*fRoot, kOptions, ResourceKeySet(fKeys.get()), fEnumerator);
}

int32_t TFSRecursiveIterator::Next(const TQkURLInfo::Ptr& item) {
  while (true) {
    const int32_t status = NextRaw(item);
    if (status == 0 ? !fFilter || IsOrdinaryItem(*item) : status != kStatusNoOperation)
      return status;
  }
}

int32_t TFSRecursiveIterator::NextRaw(const TQkURLInfo::Ptr& item) {
  if (const int32_t status = fEnumerator ? 0 : Reset()) return status;
  // Taken before the step changes the depth: a package still finds 0 when it is entered and 1 when
  // it is finished.
  fIsInsidePackage = fPackageDepth > 0;
  TRef<ZvURL*> url;
  TRef<QkErrorRef> error;
  switch (fEnumerator->next(url, error)) {
    case QkURLEnumeratorResult::Item: {
      const int32_t status = Bind(*item, url.get());
      // Done even when the binding failed, since the folder's end will still come and lower the
      // depth.
      if (url->hasDirectoryPath()) EnterFolder(*item);
      return status == 0 ? 0 : kStatusNoOperation;
    }
    case QkURLEnumeratorResult::FolderFinished:
      LeaveFolder();
      return Bind(*item, url.get()) == 0 ? kStatusFolderFinished : kStatusNoOperation;
    case QkURLEnumeratorResult::Error:
      return TranslateQkError(error.get()) == kStatusNameTooLong ? kStatusNameTooLong
                                                                 : kStatusNoOperation;
    case QkURLEnumeratorResult::End:
      break;
  }
  return kStatusEndOfWalk;
}

int32_t TFSRecursiveIterator::Bind(TQkURLInfo& item, QkURLRef url) const {
  return item.Initialize(fRoot->Route().below(fEnumerator->depthOfItem()), url, true, false);
}

// The caller's record is bound anew at every step, so what is kept is a copy.
void TFSRecursiveIterator::EnterFolder(TQkURLInfo& folder) {
  fLastFolder = std::make_shared<TQkURLInfo>(folder);
  if (fPackageDepth == 0 && !folder.IsPackage()) return;
  // For a.app/inner the depth goes 0, 1, 2 and back to 0. Plain folders count only inside a
  // package.
  if (fPackageDepth++ == 0) fPackageRoot = fLastFolder;
}

void TFSRecursiveIterator::LeaveFolder() {
  if (fPackageDepth > 0 && --fPackageDepth == 0) fPackageRoot.reset();
}
