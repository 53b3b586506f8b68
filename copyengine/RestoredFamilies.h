// Has files that shared their data before they were backed up share it again where they are
// restored. What belongs together is told by attributes of the backup (clones/CloneFamily.h).
//
// In a perfect family all data is shared: the first file is copied, and each later one is cloned
// from it or linked to it. Files that share only parts are put off until their folders stand. Each
// half of a copy has one of its own.
#pragma once

#include <optional>
#include <unordered_set>

#include "copyengine/CopyQueue.h"
#include "copyengine/Resolution.h"
#include "copyengine/clones/CloneRestorationTable.h"
#include "copyengine/clones/FamilyCopier.h"

class RestoredFamilies {
 public:
  explicit RestoredFamilies(const CopyRecord& record);

  // How such a file is restored. Nothing for all others.
  std::optional<Resolution> ResolutionFor(const TQkURLInfo& source, bool mayClone) const;

  // Makes a later file of a perfect family. `first` is the one that was restored before it, from
  // that path below the root.
  using Act = TCloneRestorationTable::Act;
  int32_t Restore(const TQkURLInfo& source, const TQkURLInfo::Ptr& first,
                  const std::string& pathOfFirst, const Act& act);

  // Puts a file off. False when it has to be copied like any other.
  bool PutOff(const SourceItem& file);
  // A folder is finished before the files that were put off go into it, and may be read-only.
  void NoteFolder(const SourceItem::Ptr& folder);
  // Copies them, with the root open. Each failure is put to `goesOnWithout`.
  using GoesOnWithout = std::function<bool(const SourceItem::Ptr& file, int32_t status)>;
  int32_t CopyPutOff(int root, TCopyQueue& queue, const GoesOnWithout& goesOnWithout);

 private:
  void SetModesOfFolders(int root, mode_t more) const;
  int32_t GiveMetadataTo(int copy, const Files::Place& source, TCopyQueue& queue) const;
  TString PartialPath(const TString& source) const;
  std::optional<TCloneFamily> FamilyOf(const TQkURLInfo& source) const;

  const TString fRoot;    // of what is restored
  const TString fVolume;  // the backed-up volume's folder around it
  TCloneRestorationTable fTable;
  std::vector<TCloneFamily> fFamilies;
  std::unordered_set<TString> fPutOff;  // their paths in the volume's folder
  std::vector<SourceItem::Ptr> fReadOnlyFolders;
  std::vector<SourceItem::Ptr> fLockedFiles;  // that were put off
};

// The folder of the backup that stands for a whole volume, in the path of something inside it. Any
// other path is its own.
TString PathToBackupOfVolume(const TString& path);
