// What a move to another volume has copied, and may therefore remove. Any thread may add to it.
#pragma once

#include <mutex>
#include <vector>

#include "copyengine/SourceItem.h"
#include "platform/files/CopiedItems.h"

class MovedSources {
 public:
  // `folder` is open on the destination's volume, from before the first write.
  explicit MovedSources(int folder) : fFolder(folder) {}

  // Its copy is whole, or was there already.
  void Add(const std::string& path, const FileStatus& source);
  // It is meant to stay. A package then stays as a whole, since half of one is of no use.
  void LeaveOut(const SourceItem& source);
  void LeaveOutAll();

  // A volume that is mounted inside the destination. The descriptor is open on it.
  void AlsoGoesTo(OpenFile folder);

  // Waits until the copies are on the disk, and then removes their sources. What changed since it
  // was copied stays. -8081 when anything stays that was not left out.
  enum class Locked { Remove, Keep };
  int32_t Remove(const TQkURLInfo& source, Locked locked = Locked::Remove);

 private:
  const int fFolder;
  std::mutex fLock;
  CopiedItems fItems;                   // guarded by fLock
  std::vector<OpenFile> fInnerVolumes;  // guarded by fLock
};
