// Copying, moving and trashing one item on the calling thread. Operations.h does so for many items
// in the background, and can ask the user.
//
// These functions take URLs and touch no node. They return when everything is done, and meanwhile
// call the client back: from the calling thread and from one of the library's, also at once.
//
// Status 0 means done. Whatever ends a copy early, each file is then whole at its old place, at its
// new one or at both, and so is each item that was to be replaced.
#pragma once

#include "tamsket/Core.h"
#include "tamsket/Loop.h"
#include "tamsket/Operations.h"

VK_BEGIN_C

VK_ENUM(_FSOperationKind){
    kFSCopy = 0,
    kFSMove = 1,  // to another volume: copies, then deletes what was copied
    kFSMoveToTrash = 2,
    kFSBackUp = 3,      // into a backup; for root only, unless kFSMayKeepOwners is set
    kFSRestore = 4,     // out of a backup
    kFSCopyBackup = 5,  // a whole backup, to another volume
    kFSMigrate = 6,     // what _NodeKXKMigrate does
};

VK_END_C

VK_OPTIONS(FileOperationMask)
#define VK_FILE_OPTION(name, bit) VK_OPTION(FileOperationMask, name, 1u << (bit))

VK_OPTION(FileOperationMask, kFSNoOptions, 0);
VK_FILE_OPTION(kFSReplace, 0);           // an item that has the name already
VK_FILE_OPTION(kFSSkipUnreadable, 1);    // without asking
VK_FILE_OPTION(kFSStayOnVolume, 2);      // a move to another volume does nothing, and succeeds
VK_FILE_OPTION(kFSSkipSizing, 3);        // the client hears no totals; a full disk shows late
VK_FILE_OPTION(kFSExactPermissions, 4);  // owner and group too. For root only, as above.
VK_FILE_OPTION(kFSWithoutRecords, 5);    // of folder stores, from now on in the whole process
// Puts the contents into the folder that has the name, and replaces files that differ.
VK_FILE_OPTION(kFSMerge, 6);
VK_FILE_OPTION(kFSIntoExisting, 7);   // uses a folder that has the name, but replaces nothing in it
VK_FILE_OPTION(kFSMayKeepOwners, 8);  // lets others than root ask for exact permissions
VK_FILE_OPTION(kFSLinkLargeFilesOnly, 9);  // of a backup, where files cannot share their data
VK_FILE_OPTION(kFSForBackup, 10);          // takes along the attributes that only backups hold
VK_FILE_OPTION(kFSCopyDataless, 11);       // files without their contents, as they are
VK_FILE_OPTION(kFSAskAboutDataless, 24);   // hands them to the `cloudFault` callback
VK_FILE_OPTION(kFSAllFileFlags, 25);
VK_FILE_OPTION(kFSChecksums, 26);  // for _NodeVerifyCopyChecksum
VK_FILE_OPTION(kFSExactPermissionsToo, 28);
VK_FILE_OPTION(kFSWithoutRecordsToo, 29);
VK_FILE_OPTION(kFSKeepPartialResults, 31);  // a failed copy leaves what is whole

#undef VK_FILE_OPTION

VK_BEGIN_C

// What becomes of one item. The URLs are those that the client has written, and are released by the
// library.
typedef int32_t _PreProcOperationKind;
VK_CONSTANT(_PreProcOperationKind, kPreProcCopy, 0);
VK_CONSTANT(_PreProcOperationKind, kPreProcSkip, 1);
VK_CONSTANT(_PreProcOperationKind, kPreProcLink, 2);          // a hard link to the URL
VK_CONSTANT(_PreProcOperationKind, kPreProcMove, 4);          // the item at the URL
VK_CONSTANT(_PreProcOperationKind, kPreProcCloneChanges, 8);  // see `resolveVersion`
VK_CONSTANT(_PreProcOperationKind, kPreProcClone, 16);        // a file that shares the URL's data

// How an item was made.
typedef uint32_t NodeNodeOperationPostProcResultFlags;
VK_CONSTANT(NodeNodeOperationPostProcResultFlags, kPostProcInPackage, 0x1);
VK_CONSTANT(NodeNodeOperationPostProcResultFlags, kPostProcHardLink, 0x8);
VK_CONSTANT(NodeNodeOperationPostProcResultFlags, kPostProcClone, 0x10);
// What the client has asked for.
VK_CONSTANT(NodeNodeOperationPostProcResultFlags, kPostProcClientLink, 0x8 | 0x2);
VK_CONSTANT(NodeNodeOperationPostProcResultFlags, kPostProcClientMove, 0x20 | 0x4);
VK_CONSTANT(NodeNodeOperationPostProcResultFlags, kPostProcClientClone, 0x4000 | 0x10);
VK_CONSTANT(NodeNodeOperationPostProcResultFlags, kPostProcOnlyChanges, 0x2000);
// Around backups.
VK_CONSTANT(NodeNodeOperationPostProcResultFlags, kPostProcBackupLink, 0x800 | 0x8);
VK_CONSTANT(NodeNodeOperationPostProcResultFlags, kPostProcFamilyMember, 0x1000 | 0x100);
VK_CONSTANT(NodeNodeOperationPostProcResultFlags, kPostProcRestoredCopy, 0x1000 | 0x400);
VK_CONSTANT(NodeNodeOperationPostProcResultFlags, kPostProcRestoredClone, 0x1000 | 0x10);
VK_CONSTANT(NodeNodeOperationPostProcResultFlags, kPostProcRestoredLink, 0x1000 | 0x8);

// -- The client's callbacks
//
// Each may be null. All get the client's reference first and the `info` of its context last. URLs
// are lent for the time of the call, and may be null.

// How far the copy is. The first reports are about the sources and hold the totals so far; those
// from kStagePerforming on hold what is done. The throughput is in bytes a second, or -1.
typedef void (*NodeCopyStatusCallback)(const void* client, QkURLRef item, int64_t bytes,
                                       int64_t visibleItems, int64_t items, int64_t throughput,
                                       OperationStage stage, void* info);

// 0 goes on without the item; anything else ends the copy. Without this callback an error ends it.
typedef VKStatus (*NodeCopyErrorCallback)(const void* client, QkURLRef source, QkURLRef destination,
                                          QkURLRef related, QkStringRef name, VKStatus error,
                                          bool isReadError, void* info);

// Asked all the time. True ends the copy with kStatusCancelled.
typedef bool (*NodeCopyCancelCallback)(const void* client, void* info);

// Before each item. True skips it, and a URL stands for kPreProcLink; one for the source of the
// whole copy is kStatusNotSupported. The destination is the folder that the whole copy goes into.
typedef bool (*NodeCopyPreprocessCallback)(const void* client, QkURLRef source,
                                           QkURLRef destination, QkURLRef* url, void* info);

// After each item.
typedef void (*NodeCopyPostprocessCallback)(const void* client, QkURLRef source,
                                            QkURLRef destination,
                                            NodeNodeOperationPostProcResultFlags flags, void* info);

// The contents of an item did not arrive. 0 goes on: with a link to the URL, or without the item.
typedef VKStatus (*NodeCopyCoordinateCallback)(const void* client, QkURLRef source,
                                               QkURLRef destination, QkURLRef* url, void* info);

// What becomes of an item.
typedef _PreProcOperationKind (*NodeCopyResolveCallback)(const void* client, QkURLRef source,
                                                         QkURLRef destination, QkURLRef* url,
                                                         void* info);

typedef struct _NodeOperationCopyCallbacksV5 {
  uint32_t version;  // 0
  NodeCopyStatusCallback status;
  NodeCopyErrorCallback error;
  NodeCopyCancelCallback cancel;
  // Beside `resolve` or `resolveVersion` it is asked about the source of the whole copy alone, and
  // they are about what that holds.
  NodeCopyPreprocessCallback preprocess;
  NodeCopyPostprocessCallback postprocess;
  NodeCopyCoordinateCallback coordinate;
  // The client is to provide this file, whose contents are elsewhere. The answer is not used.
  VKStatus (*cloudFault)(const void* client, QkURLRef source, QkURLRef destination, void* info);
  NodeCopyResolveCallback resolve;  // not called beside `resolveVersion`
  // With kPreProcCloneChanges, `url` is an earlier copy of the item and `version` the item as it
  // was then: only what has changed since is copied.
  _PreProcOperationKind (*resolveVersion)(const void* client, QkURLRef source, QkURLRef destination,
                                          QkURLRef* url, QkURLRef* version, void* info);
} _NodeOperationCopyCallbacksV5;

// -- Copying

// Copies, moves or trashes `source`. The destination is the folder that it goes into, and the name
// its new one, which may be null; both must be null for the trash. `client` is handed back to the
// callbacks. Status reports come no faster than every `statusInterval` sixtieths of a second.
//
// `result`, which may be null, receives the new item, for the caller to release. It is left alone
// when there is none: after a failure, and also when a callback has skipped the source.
//
// kStatusNoValue without a client, a source or callbacks, and kStatusNotFound when the source or
// the destination is not there. Every other refusal of these arguments is kStatusIOError, and so is
// every status of the library's own (-8050 to -8099).
VK_EXPORT VKStatus _NodeOperationV5(const void* client, _FSOperationKind kind, QkURLRef source,
                                    QkURLRef destination, QkURLRef* result, QkStringRef name,
                                    FileOperationMask options,
                                    const _NodeOperationCopyCallbacksV5* callbacks,
                                    uint32_t statusInterval, const NodeClientContext* context);

// -- Migration from a mobile backup

typedef struct _NodeKXKMigrateCallbacks {
  uint32_t version;  // 0
  NodeCopyStatusCallback status;
  NodeCopyErrorCallback error;
  NodeCopyCancelCallback cancel;
  // True skips the item, and a URL is linked in its place.
  bool (*preprocess)(const void* client, QkURLRef source, bool flag, QkURLRef destination,
                     QkURLRef* url, void* info);
  NodeCopyPostprocessCallback postprocess;
} _NodeKXKMigrateCallbacks;

// As _NodeOperationV5, and owners and permissions are always kept, whoever asks. Only the service
// that makes such backups knows what belongs to one. This system has none, so a folder is
// kStatusNotSupported.
VK_EXPORT VKStatus _NodeKXKMigrate(const void* client, QkURLRef source, QkURLRef destination,
                                   QkURLRef* result, QkStringRef name, FileOperationMask options,
                                   _NodeKXKMigrateCallbacks callbacks, uint32_t statusInterval,
                                   const NodeClientContext* context);

VK_END_C
