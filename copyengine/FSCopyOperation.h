// TFSCopyOperation copies, moves or trashes one item on the caller's thread, for the functions of
// tamsket/Copying.h. Make one, run it once, and ask for the target.
//
//   copy   the sources are sized and a place for the root is taken; then a reader on this thread
//          hands the tree to a writer on another (CopyReader.h, CopyWriter.h)
//   move   a rename; to another volume a copy, and then the removal of what was copied
#pragma once

#include <memory>

#include "copyengine/BasicOperationReporter.h"
#include "copyengine/CopyRecord.h"

class MovedSources;

class TFSCopyOperation {
 public:
  using Ptr = TQkURLInfo::Ptr;

  // The destination is null for the trash, the name and the context may be.
  TFSCopyOperation(const void* client, _FSOperationKind kind, Ptr source, Ptr destination,
                   QkStringRef name, FileOperationMask options,
                   const _NodeOperationCopyCallbacksV5& callbacks, uint32_t statusInterval,
                   const NodeClientContext* context);
  TFSCopyOperation(const void* client, Ptr source, Ptr destination, QkStringRef name,
                   FileOperationMask options, const _NodeKXKMigrateCallbacks& callbacks,
                   uint32_t statusInterval, const NodeClientContext* context);
  TFSCopyOperation(const TFSCopyOperation&) = delete;

  int32_t Run();
  const Ptr& Target() const { return fTarget; }  // null when nothing was made

 private:
  int32_t DoCopy(MovedSources* moved);
  int32_t DoMove();
  int32_t MoveToOtherVolume();
  int32_t MoveWithinVolume();
  int32_t RenameOver(const ReachedItem& source, int folder, const FileStatus& existing);

  int32_t CheckBackup() const;
  int32_t CopyPreflight();
  // Takes the name in the destination. `isDone` when the item is there already.
  int32_t CopyCreateTarget(CopyRecord& record, bool& isDone);
  int32_t MakePlaceholder(CopyRecord& record, std::unique_ptr<Replacement> replacement);
  int32_t CopyToTarget(std::unique_ptr<CopyRecord> record, MovedSources* moved, bool& hasRoot);
  CopyOperationKind CopyKind() const;
  void BindTarget();

  const _FSOperationKind fKind;
  const Ptr fSource;
  const Ptr fDestination;
  const FileOperationMask fOptions;
  const CopyClient fClient;
  std::string fName;  // of the target
  Ptr fTarget;
  int64_t fTotalBytes = 0;
  int64_t fTotalItems = 0;
  bool fKeepsHardLinks = true;
  bool fHasAsked = false;  // the client, about the whole item
};
