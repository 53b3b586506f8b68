// File operations: copying, moving, deleting and so on, on a queue of their own.
//
// The client describes each item by an OperationRecord, and hands the records over by an iterator.
// It shares an OperationOptionsBlock with the operation, through which the two talk. Zero what you
// do not use: every field has a good meaning for 0.
//
// An operation tells how far it is, asks about errors and conflicts, and ends with exactly one
// completion, its last word. Each report goes to the client's handler for it (VKOperationHandlers),
// or else as an event to the queue of the options block. Have one or the other: a question that
// reaches nobody waits until the operation is cancelled, and a completion is lost. So is every
// event once the library is closed.
//
// The records, the iterator and the options block are the client's, and so is all that they point
// to, nodes and property lists among it. The library retains none of it: it must stay until the
// completion has arrived.
//
// The handlers are called on a queue of the operation. The iterator, `wake` and `uniqueName` are
// called on its thread, and the iterator first on the thread that starts the operation.
#pragma once

#include "tamsket/Events.h"
#include "tamsket/PropertyList.h"
#include "tamsket/UniqueNames.h"

VK_BEGIN_C

// -- What is to be done

VK_ENUM(OperationType){
    // A record of this type ends the records. It still needs a source that exists.
    kOperationNone = 0,
    kOperationMove = 1,
    kOperationCopy = 2,
    kOperationForcedMove = 3,  // also to another volume: copies, then deletes
    kOperationRename = 4,
    kOperationDelete = 5,  // at once, not by way of the trash
    kOperationEmptyTrash = 6,
    kOperationDeleteBackupSnapshot = 8,
    kOperationDeleteBackupItem = 9,
    kOperationSetPermissions = 10,  // of the enclosed items
    kOperationNewItem = 11,
    kOperationRenameTag = 12,
    kOperationDeleteTag = 13,
    kOperationSetTagColor = 14,
    kOperationTag = 15,
    kOperationPutBack = 22,  // from the trash
};

VK_END_C

// Options of a whole operation, and of one record. Combine them with `|`.
VK_OPTIONS(OperationOptions)
#define VK_OPERATION_OPTION(name, bit) VK_OPTION(OperationOptions, name, bit)

VK_OPERATION_OPTION(kOperationNoOptions, 0);
VK_OPERATION_OPTION(kOperationEmptiesLocked, 0x1);        // of a trash's record: locked items too
VK_OPERATION_OPTION(kOperationToTrash, 0x8);              // of a record
VK_OPERATION_OPTION(kOperationKeepsOwners, 0x40);         // the copies belong to the same users
VK_OPERATION_OPTION(kOperationMigrates, 0x80);            // of a record
VK_OPERATION_OPTION(kOperationWithoutUser, 0x1000);       // never opens a dialog to free space
VK_OPERATION_OPTION(kOperationNamesByProperty, 0x10000);  // prName of the record's properties

#undef VK_OPERATION_OPTION

// What stands in a record's way.
VK_OPTIONS(OperationConflict)
#define VK_CONFLICT(name, bit) VK_OPTION(OperationConflict, name, bit)

VK_CONFLICT(kConflictNone, 0);
VK_CONFLICT(kConflictNameTaken, 0x1);
VK_CONFLICT(kConflictNameTakenByCopy, 0x2);      // by an item that another operation is copying
VK_CONFLICT(kConflictSameFolder, 0x4);           // the item is there already
VK_CONFLICT(kConflictHoldsSource, 0x8);          // replacing the other item would delete this one
VK_CONFLICT(kConflictInsideItself, 0x10);        // the destination lies inside the item
VK_CONFLICT(kConflictFullAfterReplacing, 0x20);  // no space, even once other items are replaced
VK_CONFLICT(kConflictFull, 0x40);                // no space
VK_CONFLICT(kConflictSourceReadOnly, 0x100);     // the volume of an item that should move
VK_CONFLICT(kConflictLocked,
            0x200);  // an item, the one to be replaced, or the destination's volume
VK_CONFLICT(kConflictNeedsAuthentication, 0x400);
VK_CONFLICT(kConflictNoPermission, 0x800);  // and no authentication would help
VK_CONFLICT(kConflictBeingCopied, 0x1000);  // an item inside
VK_CONFLICT(kConflictSymlinks, 0x4000);     // the destination's volume has none
VK_CONFLICT(kConflictBadName, 0x10000);
VK_CONFLICT(kConflictNameTooLong, 0x20000);
VK_CONFLICT(kConflictNameCase, 0x40000);  // the names differ only in case
VK_CONFLICT(kConflictItselfBeingCopied, 0x80000);
VK_CONFLICT(kConflictFileTooLarge, 0x100000);  // for the destination's volume
VK_CONFLICT(kConflictRestoredNameTaken, 0x800000);
VK_CONFLICT(kConflictSourceLocked, 0x1000000);
VK_CONFLICT(kConflictProtectedFolder, 0x2000000);
VK_CONFLICT(kConflictChangesApplication, 0x4000000);  // with system extensions: is that wanted?
VK_CONFLICT(kConflictMergeFull, 0x10000000);          // no space for what merging adds
VK_CONFLICT(kConflictDataless, 0x40000000);           // the contents of an item are elsewhere

#undef VK_CONFLICT

VK_BEGIN_C

// The client's answer: to an error, and for each record to its conflicts. After an error only
// kResolutionSkip goes on; emptying a trash goes on unless the answer is kResolutionCancel. An
// answer that does not fit the conflicts skips the record and ends the operation with
// kStatusNoValue.
typedef uint32_t OperationResolution;
VK_CONSTANT(OperationResolution, kResolutionNone, 0);
VK_CONSTANT(OperationResolution, kResolutionSkip, 1);
VK_CONSTANT(OperationResolution, kResolutionReplace, 2);
VK_CONSTANT(OperationResolution, kResolutionKeepBoth, 3);        // the new item gets a free name
VK_CONSTANT(OperationResolution, kResolutionDeleteLocked, 4);    // also what is locked
VK_CONSTANT(OperationResolution, kResolutionCancel, 5);          // the whole operation
VK_CONSTANT(OperationResolution, kResolutionResume, 7);          // go on with an interrupted copy
VK_CONSTANT(OperationResolution, kResolutionRenameRestored, 8);  // kConflictRestoredNameTaken
VK_CONSTANT(OperationResolution, kResolutionUnlock, 9);          // kConflictSourceLocked
// Both put the item's contents into the folder that is there, and replace files that differ.
VK_CONSTANT(OperationResolution, kResolutionMergeFolders, 10);
VK_CONSTANT(OperationResolution, kResolutionMerge, 11);
VK_CONSTANT(OperationResolution, kResolutionChangeApplication, 12);  // with system extensions
VK_CONSTANT(OperationResolution, kResolutionReplaceApplication, 13);

// One item of an operation.
typedef struct OperationRecord {
  NodeRef source;       // null for a new item
  NodeRef destination;  // a folder, or null
  PropertyListRef properties;
  OperationType requestedOperation;
  OperationOptions options;
  BrindaUniStr255 targetName;  // empty: the item keeps its name

  // The library writes what follows; the resolution is the client's answer, or kResolutionSkip for
  // a record that could not be worked on. Zero all of it before you use a record again. The nodes
  // are not counted for the client: retain one to keep it beyond the completion.
  NodeRef originalSourceParent;
  NodeRef resolvedDestination;
  NodeRef targetNode;  // the item at the destination
  OperationType completedOperation;
  OperationConflict conflicts;
  OperationResolution resolution;
  uint32_t reserved[3];
  // Each of the three counts this record and all before it.
  int64_t physicalSizeNeeded;
  int64_t logicalSize;
  int64_t itemCount;
  uint8_t translocationChanged;
  uint8_t needsAuthentication;
} OperationRecord;

// Gives the records, as often as the library asks: each walk calls `first`, then `next` until that
// returns null. Walks do not overlap.
typedef struct OperationIterator {
  void* context;
  OperationRecord* (*first)(void* context);
  OperationRecord* (*next)(void* context);
} OperationIterator;

// -- Reports

typedef uint32_t OperationStage;
VK_CONSTANT(OperationStage, kStagePreparing, 1);
VK_CONSTANT(OperationStage, kStageConflicts, 2);
VK_CONSTANT(OperationStage, kStagePerforming, 4);
VK_CONSTANT(OperationStage, kStageWaitingForRequest, 9);

// How far an operation is.
typedef struct OperationStatus {
  OperationStage stage;
  BrindaUniStr255 currentItem;  // its name
  uint32_t reserved;
  int64_t timeRemaining;  // in seconds; -1 when unknown
  int64_t userVisibleItemsTotal;
  int64_t userVisibleItemsCompleted;
  int64_t bytesTotal;  // an operation that copies nothing counts items here
  int64_t bytesCompleted;
  int64_t fileSystemItemsTotal;
  int64_t fileSystemItemsCompleted;
} OperationStatus;

// A question, and its answer: the client writes the resolution, then posts the `reply` of the
// options block (NodeEventPostReply), on any thread. It must do so after NodeCancelOperation, too.
typedef struct OperationErrorRecord {
  VKStatus error;  // 0 when only conflicts are reported
  OperationType operation;
  OperationResolution resolution;
  char path[1024];    // of the item, in UTF-8, or empty
  uint8_t readError;  // 0 when writing has failed
  QkErrorRef errorObject;
  const void* conflictIterator;
  const void* runningOperation;
} OperationErrorRecord;

// What a client and a running operation share.
typedef struct OperationOptionsBlock {
  void* info;               // the client's own
  uint8_t cancelled;        // 1 asks the operation to stop; must be 0 at the start
  OperationStatus* status;  // the initial status, and where an event's status is copied to
  uint32_t reserved1;
  uint32_t statusInterval;  // the least time between status reports, in sixtieths of a second
  NodeReplyHandle reply;    // the library's: the report that waits, or 0
  OpaqueEventQueue eventQueue;
  NodeWakeCallback wake;  // called on the operation's thread after each event
  NodeUniqueNameCallback uniqueName;
  void* reserved2;
  // Gets the operation's events from NodeDispatchEvent. This block is not copied.
  const NodeEventHandlerBlock* handler;
} OperationOptionsBlock;

// What merging a folder into the one that is there already would do. Write the size of the
// structure into `size` first: that of this one, or of one of the two older ones below. The URLs
// are the caller's to release, and may be null.
typedef struct NodeMergeRecord {
  uint64_t size;
  uint32_t sourceNewerCount;
  uint32_t destinationNewerCount;
  int64_t destinationNewerBytes;
  uint32_t onlyInSourceCount;
  uint32_t onlyInDestinationCount;
  uint32_t matchedCount;  // files that are the same, and folders that both have
  uint32_t reserved1;
  int64_t matchedBytes;
  uint32_t otherMetadataCount;  // files of the same date that differ otherwise
  uint32_t reserved2;
  QkURLRef firstSourceConflict;
  QkURLRef firstDestinationConflict;
  uint8_t canContinue;  // the destination is what an interrupted copy has left
} NodeMergeRecord;

typedef struct NodeMergeRecord72 {
  uint64_t size;
  uint32_t sourceNewerCount;
  uint32_t destinationNewerCount;
  int64_t destinationNewerBytes;
  uint32_t onlyInSourceCount;
  uint32_t onlyInDestinationCount;
  uint32_t matchedCount;
  uint32_t reserved1;
  int64_t matchedBytes;
  uint32_t otherMetadataCount;
  uint32_t reserved2;
  QkURLRef firstSourceConflict;
  QkURLRef firstDestinationConflict;
} NodeMergeRecord72;

typedef struct NodeMergeRecord48 {
  uint64_t size;
  uint32_t sourceNewerCount;
  uint32_t destinationNewerCount;
  uint32_t onlyInSourceCount;
  uint32_t onlyInDestinationCount;
  uint32_t matchedCount;
  uint32_t otherMetadataCount;
  QkURLRef firstSourceConflict;
  QkURLRef firstDestinationConflict;
} NodeMergeRecord48;

// What a client asks of an operation that takes requests. Each is done for every record.
typedef uint32_t NodeSuboperation;

// Of kOperationSetPermissions, for all that the source encloses. The first five take what they need
// from the request's security, and fail with kStatusBadParameter when it is not there.
VK_CONSTANT(NodeSuboperation, kApplyOwner, 1);
VK_CONSTANT(NodeSuboperation, kApplyGroup, 2);
VK_CONSTANT(NodeSuboperation, kApplyMode, 3);
VK_CONSTANT(NodeSuboperation, kApplyAccessList, 4);
VK_CONSTANT(NodeSuboperation, kApplyAllPermissions, 5);  // an access list only when there is one
VK_CONSTANT(NodeSuboperation, kCopyPermissions, 6);      // those of the source itself
VK_CONSTANT(NodeSuboperation, kIgnoreOwners, 7);   // of a volume, as the next: both fail, since
VK_CONSTANT(NodeSuboperation, kRespectOwners, 8);  // Linux has no volume that can do either

// Of kOperationNewItem. The source is renamed; new items go into the destination.
VK_CONSTANT(NodeSuboperation, kRenameItem, 20);  // as the record's properties say, if it has any
VK_CONSTANT(NodeSuboperation, kNewFolder, 21);
VK_CONSTANT(NodeSuboperation, kNewAlias, 22);  // of the request's node

// Of kOperationTag. Each source gets the tags in its record's properties, prWayfenTagAttrsLabel.
VK_CONSTANT(NodeSuboperation, kTagItems, 23);

VK_OPTION(NodeSuboperation, kLastSuboperation, 0xffffffffu);  // the operation ends

// The client's handlers, in place of events. Each may be null. They are called on a queue of the
// operation, one at a time; the records that they get live until they return, or for a question
// until the reply is posted. Without a handler for the status, drain the event queue after the
// completion, before you free the options block.
typedef struct OperationStatusBlock {
  void (*function)(void* info, const OperationStatus* status);
  NodeClientContext context;
} OperationStatusBlock;

typedef struct OperationQuestionBlock {
  void (*function)(void* info, OperationErrorRecord* question, OperationIterator* records);
  NodeClientContext context;
} OperationQuestionBlock;

typedef struct OperationStepBlock {
  void (*function)(void* info, NodeSuboperation kind, NodeRef node);
  NodeClientContext context;
} OperationStepBlock;

typedef struct VKOperationHandlers {
  const void* reserved;
  const OperationStatusBlock* status;
  const VKBlock* completion;
  // Its records are null. Only kResolutionCancel refuses. Write kStatusCancelled into `error` when
  // the user does not want to be asked again.
  const OperationQuestionBlock* providerConflict;
  const OperationQuestionBlock* conflicts;
  const OperationQuestionBlock* error;  // its records are null
  // Before and after each record of a request. Only kOperationNewItem gives a node, to the second:
  // the item that was renamed or made, if any. The client releases it.
  const OperationStepBlock* stepBegan;
  const OperationStepBlock* stepEnded;
} VKOperationHandlers;

typedef struct OperationSelector {
  OperationIterator* iterator;
  OperationOptionsBlock* options;
} OperationSelector;

// -- Running an operation
//
// Each call returns at once, and any thread may make it. kStatusNoValue is the answer without an
// argument that is needed.

// Refers to a running operation, which it does not keep. Dispose of it before or after the end.
typedef VK_CLASS OpaqueOperationRef* OperationRef;

// Starts what the first record's type says. kStatusNoValue also when there is no record, or no
// operation of its type. `operation` is written before any handler is called. `prompt`, which may
// be null, is shown when the user is to authenticate; the URL is not used. `handlers` may be null.
VK_EXPORT VKStatus NodeVKCreateOperation(const OperationSelector* selector, OperationRef* operation,
                                         const VKOperationHandlers* handlers, QkStringRef prompt,
                                         QkURLRef url, OperationOptions options);
// The same without handlers, and without more.
VK_EXPORT VKStatus NodeOperateWithAuthorizationData(const OperationSelector* selector,
                                                    OperationRef* operation, QkStringRef prompt,
                                                    QkURLRef url, OperationOptions options);
VK_EXPORT VKStatus NodeOperate(const OperationSelector* selector, OperationRef* operation);

// Neither cancels nor waits.
VK_EXPORT VKStatus NodeDisposeOperation(OperationRef operation);

// These do nothing, and answer 0, once the operation has ended.
VK_EXPORT VKStatus NodePauseOperation(OperationRef operation);
VK_EXPORT VKStatus NodeResumeOperation(OperationRef operation);
VK_EXPORT VKStatus NodeCancelOperation(OperationRef operation);

// kStatusNoValue once the operation has ended.
VK_EXPORT VKStatus NodeOperationIsPaused(OperationRef operation, bool* isPaused);

// Writes 0 while the operation runs, kStatusCancelled once it was asked to cancel, and
// kStatusOperationEnded after its end.
VK_EXPORT VKStatus NodeGetStatus(OperationRef operation, VKStatus* status);

// What merging would do for one record. False when the operation has not found a folder to merge
// with.
VK_EXPORT bool NodeCopyMergeRecord(OperationRef operation, const OperationRecord* record,
                                   NodeMergeRecord* merge);

// -- Requests
//
// They are carried out one after the other. An operation that takes none ignores them, and after
// its end the answer is kStatusNoOperation. kStatusNoValue also for a kind that does not go with
// the other arguments.

VK_EXPORT VKStatus NodeRequestPermissionsOperation(OperationRef operation, NodeSuboperation kind,
                                                   QkFileSecurityRef security);
VK_EXPORT VKStatus NodeRequestTagStampingOperation(OperationRef operation, NodeSuboperation kind);

// The names for an item whose name is taken come from `uniqueName`, which may be null. For
// kRenameItem it has to be: a name that is taken is an error.
VK_EXPORT VKStatus NodeRequestSuboperationWithStringAndNode(OperationRef operation,
                                                            NodeSuboperation kind, QkStringRef name,
                                                            NodeUniqueNameStringCallback uniqueName,
                                                            const NodeClientContext* context,
                                                            NodeRef node,
                                                            PropertyListRef properties);
VK_EXPORT VKStatus NodeRequestSuboperationWithStringAndURL(OperationRef operation,
                                                           NodeSuboperation kind, QkStringRef name,
                                                           NodeUniqueNameStringCallback uniqueName,
                                                           const NodeClientContext* context,
                                                           QkURLRef url,
                                                           PropertyListRef properties);

// -- Asking a file provider beforehand
//
// Both wait for the provider, which may put questions to the client as an operation does. Give them
// a handler or an event queue: a question that reaches nobody waits until `cancelled` is set.
// kStatusCancelled when it refuses; 0 without providers.

// The action is made by VKActionCreate (Sources.h).
typedef VK_CLASS YBActionOperation* YBActionOperationRef;
VK_EXPORT VKStatus WayfenPreflightYBOperation(YBActionOperationRef action,
                                              const OperationSelector* selector,
                                              const VKOperationHandlers* handlers);
VK_EXPORT VKStatus NodeYBPreflightCreateOperation(NodeRef parent, const OperationSelector* selector,
                                                  const VKOperationHandlers* handlers,
                                                  QkStringRef folderName);

VK_END_C
