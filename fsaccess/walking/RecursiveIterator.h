// TFSRecursiveIterator walks a whole tree and tells each folder before and after its contents.
//
// It answers 0 for an item, -8099 for a folder whose contents are finished, and -1417 at the end.
// What cannot be read is passed over; only a root that cannot be read and a path that is too long
// (-1410) are errors. Mounted volumes are not entered. One thread at a time.
#pragma once

#include "fsaccess/items/URLInfo.h"
#include "platform/items/URLEnumerator.h"

class TFSRecursiveIterator {
 public:
  // With the filter, sockets, pipes and devices are left out.
  TFSRecursiveIterator(QkURLRef root, QkArrayRef keys, bool filter);
  TFSRecursiveIterator(const TQkURLInfo& root, QkArrayRef keys, bool filter);  // on its route

  int32_t Reset();  // begins anew; the first step does it by itself
  // Binds the caller's record to the next item.
  int32_t Next(const TQkURLInfo::Ptr& item);
  // One step without the filter; -8062 when it gave nothing.
  int32_t NextRaw(const TQkURLInfo::Ptr& item);

  // Of the item that came last. A package itself counts only when its contents are finished.
  bool IsInsidePackage() const { return fIsInsidePackage; }
  const TQkURLInfo::Ptr& PackageRoot() const { return fPackageRoot; }  // the outermost, or null
  const TQkURLInfo::Ptr& LastFolder() const { return fLastFolder; }
  Files::Place PlaceOfItem() const { return fEnumerator->placeOfItem(); }  // after a step gave 0

 private:
  int32_t Bind(TQkURLInfo& item, QkURLRef url) const;
  void EnterFolder(TQkURLInfo& folder);
  void LeaveFolder();

  const TQkURLInfo::Ptr fRoot = std::make_shared<TQkURLInfo>();
  const TRef<QkArrayRef> fKeys;
  const bool fFilter;
  TRef<QkURLEnumeratorRef> fEnumerator;
  TQkURLInfo::Ptr fPackageRoot;
  TQkURLInfo::Ptr fLastFolder;
  int fPackageDepth = 0;  // open folders from the outermost package on
  bool fIsInsidePackage = false;
};
