// Walks the items of a folder, or of a whole tree. Symbolic links are not followed, also not one
// that takes a folder's place meanwhile, and what is mounted inside is not entered. One thread at a
// time.
#pragma once

#include <vector>

#include "platform/items/FolderListing.h"
#include "platform/objects/Error.h"

enum QkURLEnumeratorOptions : uint32_t {
  kQkURLEnumeratorDefaultBehavior = 0,
  kQkURLEnumeratorDescendRecursively = 1,
  kQkURLEnumeratorIncludeDirectoriesPreOrder = 16,  // also when neither this nor the next is given
  kQkURLEnumeratorIncludeDirectoriesPostOrder = 32,
};

enum class QkURLEnumeratorResult {
  Item,
  FolderFinished,
  Error,  // about one item, or a folder that cannot be entered; the walk goes on
  End,
};

class QkURLEnumerator final : public ZvObject {
 public:
  // The URL of each item knows the values of the keys. Null when the folder cannot be read.
  static TRef<QkURLEnumerator*> make(QkURLRef folder, uint32_t options, const ResourceKeySet& keys,
                                     TRef<QkErrorRef>& error);
  // The same for a folder that the caller has reached by itself. Its URL only names the items.
  static TRef<QkURLEnumerator*> make(QkURLRef folder, const Files::Place& place, uint32_t options,
                                     const ResourceKeySet& keys, TRef<QkErrorRef>& error);
  int descriptorOfRoot() const { return fLevels.front().listing.descriptor(); }  // before the end
  // Of the root's items, before the first step.
  void leaveOut(const FolderListing::Test& isKnown) { fLevels.front().listing.leaveOut(isKnown); }

  QkURLEnumeratorResult next(TRef<ZvURL*>& url, TRef<QkErrorRef>& error);
  // Of the item that came last, until the next step. Unlike its path, it leads nowhere else when a
  // folder around it is replaced.
  Files::Place placeOfItem() const { return fLevels.back().listing.placeOfLast(); }
  size_t depthOfItem() const { return fLevels.size(); }  // 1 in the root; also of a finished folder

 private:
  struct Level {
    TRef<ZvURL*> folder;
    FolderListing listing;
  };

  QkURLEnumerator(uint32_t options, const ResourceKeySet& keys) : fOptions(options), fKeys(keys) {}
  ErrorNumber enter(TRef<ZvURL*> folder);

  const uint32_t fOptions;
  const ResourceKeySet fKeys;
  std::vector<Level> fLevels;  // the outermost first
  // Entered at the next step, so that the caller may first change what its owner may do with it.
  TRef<ZvURL*> fFolderToEnter;
};
using QkURLEnumeratorRef = QkURLEnumerator*;
