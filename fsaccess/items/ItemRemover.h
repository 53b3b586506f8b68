// Removes items and whole trees, and nothing outside them, whatever others do meanwhile.
//
// What an item is comes from the disk at the moment of its removal. The contents of a folder are
// reached through its descriptor, so that a symbolic link that takes its place leads nowhere. What
// is mounted inside is never entered, and what lies deeper than TreePath.h allows stays. A folder's
// store goes only with the folder. One remover serves one removal, on one thread.
#pragma once

#include <cstdint>
#include <string>

#include "platform/files/FileStatus.h"
#include "platform/files/OpenFileList.h"
#include "platform/files/TreePath.h"
#include "platform/items/ItemReader.h"

class RemovableItems;
class RemovalObserver;

class ItemRemover {
 public:
  struct Options {
    bool clearLocks = false;   // they are set again on what stays
    bool forceUnlink = false;  // also files that somebody has open
    // End at the first item that stays, and lift no locks inside a package.
    bool stopAtFailure = false;
  };

  // Whatever is not among the items stays. That is no error (FirstError) for what is left out.
  explicit ItemRemover(const RemovableItems* only = nullptr, RemovalObserver* observer = nullptr)
      : fOnly(only), fObserver(observer) {}

  // Anything but a folder with contents.
  int32_t RemoveItem(const Files::Place& place, Options options);
  // Goes on after a failure inside, and then answers -8081, as for a running application. -128 when
  // the observer has ended it.
  int32_t RemoveTree(const Files::Place& place, Options options);

  ErrorNumber FirstError() const { return fFirstError; }  // why something has stayed
  // Which item that was: "" for the one that was to be removed, "/a/b" for one inside it.
  const std::string& FirstItem() const { return fFirstItem; }

 private:
  enum class Depth { Item, Tree };

  int32_t RemoveAt(const Files::Place& place, Depth depth, Options options);
  int32_t Remove(const Files::Place& place, const std::string& name, Depth depth, Options options);
  bool RemoveContents(const Files::Place& place, const FileStatus& status, Options options,
                      ErrorNumber& unread);
  int32_t Note(const Files::Place& item, ErrorNumber error);
  int32_t Refuse(const Files::Place& item, ErrorNumber reason);

  const RemovableItems* const fOnly;
  RemovalObserver* const fObserver;
  bool fIsStopped = false;        // by the observer
  size_t fFoldersOutOfSight = 0;  // around the current item
  ItemReader fReader;
  OpenFileList fOpenFiles;
  TreePath fPath;
  ErrorNumber fFirstError = kNoError;
  std::string fFirstItem;
};
