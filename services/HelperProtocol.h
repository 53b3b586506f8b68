// What the library and its helper program say to each other.
//
// Every message names itself under kRequest. The helper answers most requests at once, with a
// status under kErrorStatus. Those that take long are answered by a message of their own (Late),
// and until then the helper reports how far it is and asks about errors. Paths and names are the
// bytes on the disk; a path has at most kLongestPath of them.
#pragma once

#include "platform/ipc/VrelMessage.h"
#include "platform/items/URL.h"
#include "tamsket/Operations.h"
#include "tamsket/Status.h"

namespace HelperProtocol {

inline constexpr char kProgram[] = "tamsket-helper";
inline constexpr uint64_t kVersion = 1;  // of the library and of the helper must be the same
inline constexpr size_t kLongestPath = kQkPathLimit - 1;

// -- Keys

using Text = std::string;

inline constexpr VrelKey<Text> kRequest{"request"};
inline constexpr VrelKey<bool> kUseBayline{"UseBaylineFramework"};
inline constexpr VrelKey<int64_t> kErrorStatus{"errorStatus"};

inline constexpr VrelKey<Text> kSourcePath{"sourcePath"};
inline constexpr VrelKey<Text> kDestinationPath{"destinationPath"};
inline constexpr VrelKey<Text> kParentPath{"parentPath"};
inline constexpr VrelKey<Text> kTargetPath{"targetPath"};
inline constexpr VrelKey<Text> kResultPath{"resultPath"};
inline constexpr VrelKey<Text> kIconPath{"iconPath"};
inline constexpr VrelKey<Text> kErrorPath{"errorPath"};
inline constexpr VrelKey<Text> kNewName{"newName"};
inline constexpr VrelKey<Text> kTargetName{"targetName"};
inline constexpr VrelKey<Text> kCurrentName{"currentName"};

inline constexpr VrelKey<uint64_t> kProcessOptions{"processOptions"};  // of the whole operation
inline constexpr VrelKey<bool> kNeedsAuthentication{"needsAuthentication"};
inline constexpr VrelKey<Text> kAuthMessage{"AuthMessage"};

// The handshake.
inline constexpr VrelKey<bool> kAuthorizeImmediately{"authorizeImmediately"};
inline constexpr VrelKey<bool> kEnableBayline{"ENABLE_BAYLINE"};
inline constexpr VrelKey<bool> kResumableCopies{"WnEnableResumableCopies"};
inline constexpr VrelKey<uint64_t> kProtocol{"protocol"};

// Single changes of an item.
inline constexpr VrelKey<uint64_t> kLabel{"label"};
inline constexpr VrelKey<VrelList> kTags{"tags"};  // names (see below), as the next two
inline constexpr VrelKey<VrelList> kCategories{"categories"};
inline constexpr VrelKey<VrelList> kAttributeNames{"AttrNames"};
inline constexpr VrelKey<bool> kIsLocalVolume{"isLocalVolume"};
inline constexpr VrelKey<bool> kChangeExtensionHidden{"changeExtensionHidden"};
inline constexpr VrelKey<bool> kExtensionHidden{"extensionHidden"};
inline constexpr VrelKey<uint64_t> kDeviceID{"DevID"};
inline constexpr VrelKey<uint64_t> kFileID{"FileID"};
inline constexpr VrelKey<double> kDate{"date"};
inline constexpr VrelKey<int64_t> kOwner{"Owner"};
inline constexpr VrelKey<int64_t> kGroup{"Group"};
inline constexpr VrelKey<int64_t> kMode{"mode"};
inline constexpr VrelKey<Text> kAccessList{"ACL"};

// Deleting, moving and copying.
inline constexpr VrelKey<int64_t> kRequestedOperation{"requestedOperation"};
inline constexpr VrelKey<int64_t> kCompletedOperation{"completedOperation"};
inline constexpr VrelKey<uint64_t> kMergeResolution{"mergeResolution"};
inline constexpr VrelKey<uint64_t> kStatusInterval{"statusChangeInterval"};
inline constexpr VrelKey<bool> kDeleteLocked{"deleteLocked"};
inline constexpr VrelKey<bool> kDeleteBusy{"deleteBusy"};
inline constexpr VrelKey<bool> kReportProgress{"reportProgress"};
inline constexpr VrelKey<int64_t> kMoveCopyOptions{"options"};
inline constexpr VrelKey<uint64_t> kMaxFileSize{"maxFileSize"};
inline constexpr VrelKey<bool> kLastRoot{"LastRoot"};
inline constexpr VrelKey<bool> kResultIsClone{"resultIsClone"};
inline constexpr VrelKey<bool> kApplyDoNotTranslocate{"ApplyDoNotTranslocate"};
inline constexpr VrelKey<bool> kRemoveDoNotTranslocate{"RemoveDoNotTranslocate"};
inline constexpr VrelKey<bool> kTranslocationChanged{"TranslocationChanged"};
inline constexpr VrelKey<bool> kMovingAppWithExtensions{"MovingAppWithKEXTs"};
inline constexpr VrelKey<bool> kMovingToTrash{"MovingToTrash"};

// Sizing. The totals are sent, and come back with those of the item.
inline constexpr VrelKey<bool> kMigration{"migration"};
inline constexpr VrelKey<bool> kCanMerge{"canMerge"};
inline constexpr VrelKey<int64_t> kConflicts{"conflicts"};
inline constexpr VrelKey<int64_t> kUserVisibleItemsTotal{"userVisibleItemsTotal"};
inline constexpr VrelKey<int64_t> kFSItemsTotal{"FSItemsTotal"};
inline constexpr VrelKey<int64_t> kLogicalBytesTotal{"logicalBytesTotal"};
inline constexpr VrelKey<int64_t> kPhysicalBytesTotal{"physicalBytesTotal"};
inline constexpr VrelKey<int64_t> kConflictPhysicalDelta{"conflictPhysicalDelta"};
inline constexpr VrelKey<bool> kMergeAllowed{"mergeAllowed"};
inline constexpr VrelKey<int64_t> kSourceNewerCount{"mergeSourceNewerConflictsCount"};
inline constexpr VrelKey<int64_t> kOnlyInSourceCount{"mergeSourceItemsNotInDestinationCount"};
inline constexpr VrelKey<int64_t> kDestinationNewerCount{"mergeDestinationNewerConflictsCount"};
inline constexpr VrelKey<int64_t> kDestinationNewerBytes{"mergeDestinationNewerConflictsBytes"};
inline constexpr VrelKey<int64_t> kOnlyInDestinationCount{"mergeDestinationItemsNotInSourceCount"};
inline constexpr VrelKey<int64_t> kMatchedCount{"mergeMatchedFilesCount"};
inline constexpr VrelKey<int64_t> kMatchedBytes{"mergeMatchedFilesBytes"};
inline constexpr VrelKey<int64_t> kOtherMetadataCount{"mergeDiffMetaDataFilesCount"};
inline constexpr VrelKey<int64_t> kMergeDelta{"mergePhysicalDelta"};
inline constexpr VrelKey<Text> kFirstSourceConflict{"mergeFirstSourceConflictPath"};
inline constexpr VrelKey<Text> kFirstDestinationConflict{"mergeFirstDestinationConflictPath"};

// Reports and questions of the helper.
inline constexpr VrelKey<int64_t> kBytesCompleted{"bytesCompleted"};
inline constexpr VrelKey<int64_t> kUserVisibleItemsCompleted{"userVisibleItemsCompleted"};
inline constexpr VrelKey<int64_t> kItemsCompleted{"itemsCompleted"};
inline constexpr VrelKey<int64_t> kThroughput{"throughput"};
inline constexpr VrelKey<int64_t> kStage{"stage"};
inline constexpr VrelKey<bool> kIsCloning{"isCloning"};
inline constexpr VrelKey<bool> kForceReport{"forceReport"};
inline constexpr VrelKey<bool> kOperationCancelled{"operationCancelled"};
inline constexpr VrelKey<int64_t> kOperationStatus{"operationStatus"};
inline constexpr VrelKey<bool> kIsReadError{"isReadError"};
inline constexpr VrelKey<int64_t> kResolution{"resolution"};

// What a request has counted, between the helper and its elevated copy.
inline constexpr VrelKey<int64_t> kCountedBytes{"countedBytes"};
inline constexpr VrelKey<int64_t> kCountedVisibleItems{"countedVisibleItems"};
inline constexpr VrelKey<int64_t> kCountedItems{"countedItems"};

// -- Requests that are answered at once

inline constexpr char kHandshake[] = "Handshake";
inline constexpr char kSetLabel[] = "SetLabel";
inline constexpr char kSetTags[] = "SetTags";
inline constexpr char kCreateIconFile[] = "CreateIconFile";
inline constexpr char kRemoveIconFile[] = "RemoveIconFile";
inline constexpr char kSetAppCategories[] = "SetAppCategories";
inline constexpr char kRemoveSharedAttributes[] = "RemoveSharedGlimmarkAttributes";
inline constexpr char kRename[] = "Rename";
inline constexpr char kCreateFolder[] = "CreateFolder";
inline constexpr char kCreateAlias[] = "CreateAlias";
inline constexpr char kRepairTrash[] = "RepairTrash";
inline constexpr char kRemoveOldTrash[] = "RemoveTrashItemsOlderThanDate";
inline constexpr char kAbortResumableCopy[] = "AbortResumableCopy";
inline constexpr char kMoveAndRename[] = "MoveAndRename";

// -- Requests with a late reply

struct Late {
  const char* request;
  const char* reply;
};
inline constexpr Late kOperationSizing{"OperationSizing", "OperationSizing_Reply"};
inline constexpr Late kDeleteItem{"DeleteItem", "DeleteItem_Reply"};
inline constexpr Late kChildCreateLock{"ChildCreateLock", "ChildCreateLock_Reply"};
inline constexpr Late kRunCopyMove{"RunCopyMoveOperation", "RunCopyMoveOperation_Reply"};
inline constexpr Late kSetRootMetadata{"RunSetRootMetadata", "RunCopyMoveOperation_Reply"};
inline constexpr Late kRunTrash{"RunTrashOperation", "RunTrashOperation_Reply"};
inline constexpr Late kDeleteBackup{"DeleteBackup", "DeleteBackup_Reply"};
inline constexpr Late kSetChildPermissions{"SetChildPermissions", "SetChildPermissions_Reply"};

// -- Commands, which have no answer

inline constexpr char kExit[] = "exit";
inline constexpr char kCancel[] = "cancel";
inline constexpr char kPause[] = "pause";
inline constexpr char kResume[] = "resume";

// -- What the helper reports and asks while it works

inline constexpr char kSizerUpdate[] = "OperationSizerUpdate";
inline constexpr char kNotifyStatus[] = "NotifyOperationStatus";
inline constexpr char kUpdateItemsCompleted[] = "UpdateStatusItemsCompleted";
inline constexpr char kFlushRootLock[] = "FlushRootLock";
inline constexpr char kReportError[] = "ReportError";  // answered with kResolution
inline constexpr char kTrashStatus[] = "TrashEmptyingStatus";
inline constexpr char kTrashError[] = "TrashEmptyingError";  // the same, but that is a status

// A copy that shares all data with its source, and lacks only the rest.
inline constexpr OperationType kOperationSetRootMetadata{21};

// -- The bits of kMoveCopyOptions. The helper uses those that have a comment.

enum MoveCopyOption : int64_t {
  kCopyToLocalVolume = 0x1,
  kCopyDeletesLocked = 0x2,     // of the sources of a move
  kCopyKeepsPermissions = 0x4,  // as a move does
  kCopyMigrates = 0xc,
  kCopyMerges = 0x10,       // into the folder that is there
  kCopyKeepsOwners = 0x84,  // all of both bits
  kCopyWithOption200 = 0xa0,
  kCopyWithOption800 = 0xc0,
  kCopyWithResolution14 = 0x100,
};

// -- Lists of names: each is the UTF-16 units of a string, in the machine's byte order

void Append(VrelList& names, QkStringRef name);
TRef<ZvString*> NameFrom(const VrelData& data);

inline VrelMessage Named(const char* name) {
  return VrelMessage().set(kRequest, name);
}

}  // namespace HelperProtocol
