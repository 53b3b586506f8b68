// What a volume knows of the property stores of its folders: it keeps the ones that are in use, and
// says when they are written. The node graph makes them and knows what is in them.
//
// Any thread may call a store. One whose last holder lets it go writes what is unwritten, so that
// is never done under a lock.
#pragma once

#include <atomic>
#include <memory>

class TQkURLInfo;
class TString;

class IFolderStore {
 public:
  virtual ~IFolderStore() = default;

  virtual bool IsEmpty() const = 0;  // also while it is not read
  // Whether the file lacks changes that were made here.
  virtual bool IsDirty() const = 0;
  // A store in a package is never written and stays dirty, unless somebody marks it as clean.
  virtual bool IsInPackage() = 0;
  virtual void SetClean() = 0;

  // Writes the store as it is now, if it is dirty. Nobody who reads or changes it waits for that.
  // It is dirty again when it was changed meanwhile, or when it could not be written for lack of
  // space, say.
  virtual void FlushChanges() = 0;

  // Whether the item had any.
  virtual bool RemovePropertiesForName(const TString& name) = 0;
};

// Makes the store of a folder: whether it may be written at all, and whether its volume is local.
// Without a folder the store is in memory only. Null until the node graph is there.
using FolderStoreMaker = std::shared_ptr<IFolderStore> (*)(std::shared_ptr<TQkURLInfo> folder,
                                                           bool persistent, bool local);
inline std::atomic<FolderStoreMaker> gFolderStoreMaker = nullptr;
