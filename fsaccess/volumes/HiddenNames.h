// The names of items in a volume's root folder that are never shown: what old servers and systems
// leave there, and what the volume's own file ".hidden" lists. Any thread may call.
#pragma once

#include <mutex>
#include <unordered_set>
#include <vector>

#include "foundation/String.h"
#include "platform/items/URL.h"

class HiddenNames {
 public:
  HiddenNames();

  // Only the first call reads. Who asks meanwhile waits for it.
  void ReadFileIn(QkURLRef root);
  bool Contains(const TString& name) const;

 private:
  mutable std::mutex fLock;
  std::unordered_set<TString> fNames;  // guarded by fLock
  bool fIsFileRead = false;            // guarded by fLock
};

// Appends the names of a file: one a line, without the spaces and tabs before it, and one more for
// every 764 bytes of a longer line. What is no readable file has none.
void ReadHiddenList(std::vector<TString>& names, QkURLRef file);
