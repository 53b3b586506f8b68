// The kernel's watches on folders, by path. Paths end in "/". One folder may be reached by several
// paths; its notices then come for each. A watch keeps no volume from being unmounted.
//
// Belongs to one thread at a time. No call waits for a disk.
#pragma once

#include <functional>
#include <map>
#include <string>
#include <unordered_map>
#include <vector>

#include "platform/files/OpenFile.h"

class FolderWatches {
 public:
  struct Notice {
    enum class Kind {
      Write,       // to a file in the folder
      Attributes,  // of the item; without a name, of the folder itself
      Entry,       // the item came or went
      Gone,        // the folder itself was moved or removed
      Overflow,    // notices were lost; has no folder
    };
    Kind kind;
    std::string folder;
    std::string name;
    bool isFolder = false;  // the item of that name
  };

  enum class Writes {
    Ignore,  // they may come all the same, when another path to the folder wants them
    Hear,
  };

  FolderWatches();

  // Readable while there are notices; -1 when the machine gives the user no more of these.
  int descriptor() const { return fNotices.descriptor(); }
  std::vector<Notice> read();

  size_t count() const { return fWatches.size(); }
  bool contains(const std::string& path) const { return fWatches.contains(path); }
  bool hearsWrites(const std::string& path) const;

  // Watches the open folder, in place of the one that had this path.
  ErrorNumber add(const std::string& path, int folder, Writes writes);
  void remove(const std::string& path);
  // The watched paths at and below this one.
  std::vector<std::string> pathsFrom(const std::string& path) const;

 private:
  struct Watch {
    int number;  // the kernel's, which all paths to one folder share
    Writes writes;
  };
  bool anyPathHearsWrites(int number) const;

  OpenFile fNotices;
  std::map<std::string, Watch> fWatches;
  std::unordered_multimap<int, std::string> fPaths;
};
