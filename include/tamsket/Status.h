// What a function answers: 0 for success, else a negative number. Errors of the system that have
// no name here pass through.
#pragma once

#include "tamsket/Export.h"

typedef int32_t VKStatus;

VK_CONSTANT(VKStatus, kStatusOK, 0);

// -- Of the library's own

VK_CONSTANT(VKStatus, kStatusWrongVolumeFormat, -8000);
VK_CONSTANT(VKStatus, kStatusWrongVolumeCase, -8001);  // it tells upper from lower case, or not
VK_CONSTANT(VKStatus, kStatusHelperLost, -8003);       // the helper program has ended at its work
VK_CONSTANT(VKStatus, kStatusFolderLocked, -8004);     // no item can be put there
VK_CONSTANT(VKStatus, kStatusIgnoresOwners, -8010);    // a volume that is to keep them
VK_CONSTANT(VKStatus, kStatusNameHeldByPlaceholder, -8011);  // of an item in the cloud drive
VK_CONSTANT(VKStatus, kStatusNameHeldByProvider, -8012);
VK_CONSTANT(VKStatus, kStatusWrongType, -8050);    // the value does not convert
VK_CONSTANT(VKStatus, kStatusNoProperty, -8051);   // the code is not known here, or has no value
VK_CONSTANT(VKStatus, kStatusNoStore, -8053);      // no folder store holds the node's values
VK_CONSTANT(VKStatus, kStatusNoContainer, -8055);  // what should hold the item cannot
VK_CONSTANT(VKStatus, kStatusNoSuchThing, -8056);  // no such clipping, location or special node
VK_CONSTANT(VKStatus, kStatusNothingChanged, -8057);
VK_CONSTANT(VKStatus, kStatusNoItem, -8058);  // no such item or URL, or a bad name
VK_CONSTANT(VKStatus, kStatusNoPath, -8060);
VK_CONSTANT(VKStatus, kStatusReadOnlyProperty, -8061);
VK_CONSTANT(VKStatus, kStatusNoOperation, -8062);     // also: an iterator has to step again
VK_CONSTANT(VKStatus, kStatusBufferTooSmall, -8063);  // its length then tells the size needed
VK_CONSTANT(VKStatus, kStatusNoTarget, -8064);        // an alias leads nowhere
VK_CONSTANT(VKStatus, kStatusBeingOperatedOn, -8065);
VK_CONSTANT(VKStatus, kStatusMayNotAdd, -8068);  // to a folder, and no authentication would help
VK_CONSTANT(VKStatus, kStatusBadName, -8069);
VK_CONSTANT(VKStatus, kStatusNotAlias, -8070);
VK_CONSTANT(VKStatus, kStatusNoValue, -8072);      // an argument or a value is missing
VK_CONSTANT(VKStatus, kStatusPending, -8074);      // the value cannot be had without the disk
VK_CONSTANT(VKStatus, kStatusLockRefused, -8075);  // an operation is at work there
VK_CONSTANT(VKStatus, kStatusSourceBusy, -8076);   // the same, of an item that is to be worked on
VK_CONSTANT(VKStatus, kStatusNotClipping, -8078);  // also a damaged location
VK_CONSTANT(VKStatus, kStatusSystemRestricted, -8079);
VK_CONSTANT(VKStatus, kStatusOperationEnded, -8080);
VK_CONSTANT(VKStatus, kStatusNotDeleted, -8081);        // it runs, or something inside it stays
VK_CONSTANT(VKStatus, kStatusNameHeldByHidden, -8082);  // of an item that users do not see
VK_CONSTANT(VKStatus, kStatusNoRecords, -8083);         // an operation without any
VK_CONSTANT(VKStatus, kStatusFileChanged, -8084);       // while it was copied
VK_CONSTANT(VKStatus, kStatusNotFetched, -8086);        // the value is only a guess so far
VK_CONSTANT(VKStatus, kStatusApplicationRuns, -8087);
VK_CONSTANT(VKStatus, kStatusNamesDifferInCase, -8089);  // only so, and the volume ignores it
VK_CONSTANT(VKStatus, kStatusInBackup, -8091);
VK_CONSTANT(VKStatus, kStatusNotBackup, -8092);
VK_CONSTANT(VKStatus, kStatusNotRemovable, -8093);   // from the sidebar
VK_CONSTANT(VKStatus, kStatusNotClaimed, -8095);     // the contents of the item did not arrive
VK_CONSTANT(VKStatus, kStatusValueTooLarge, -8096);  // for the folder store
VK_CONSTANT(VKStatus, kStatusFolderFinished, -8099);
VK_CONSTANT(VKStatus, kStatusEndOfWalk, -1417);

// -- Made from the errors of the system

VK_CONSTANT(VKStatus, kStatusDiskFull, -34);
VK_CONSTANT(VKStatus, kStatusNoVolume, -35);  // it has left
VK_CONSTANT(VKStatus, kStatusIOError, -36);   // also any error that says nothing more
VK_CONSTANT(VKStatus, kStatusBadFileName, -37);
VK_CONSTANT(VKStatus, kStatusFileNotOpened, -38);
VK_CONSTANT(VKStatus, kStatusNoMemory, -41);
VK_CONSTANT(VKStatus, kStatusTooManyOpenFiles, -42);
VK_CONSTANT(VKStatus, kStatusNotFound, -43);
VK_CONSTANT(VKStatus, kStatusItemLocked, -45);  // by the user, who can unlock it
VK_CONSTANT(VKStatus, kStatusBusy, -47);        // also a folder that is not empty
VK_CONSTANT(VKStatus, kStatusExists, -48);
VK_CONSTANT(VKStatus, kStatusHardLinked, -49);
VK_CONSTANT(VKStatus, kStatusBadParameter, -50);
VK_CONSTANT(VKStatus, kStatusNotOpen, -51);
VK_CONSTANT(VKStatus, kStatusNotPermitted, -54);  // also a file that somebody else has locked
VK_CONSTANT(VKStatus, kStatusReadOnlyVolume, -61);
VK_CONSTANT(VKStatus, kStatusNoTrash, -120);       // on a read-only volume, and on some servers
VK_CONSTANT(VKStatus, kStatusInsideItself, -122);  // a folder that is to be copied or moved
VK_CONSTANT(VKStatus, kStatusCancelled, -128);
VK_CONSTANT(VKStatus, kStatusNoResource, -192);
VK_CONSTANT(VKStatus, kStatusResourceNotAdded, -194);
VK_CONSTANT(VKStatus, kStatusFileTooLarge, -1309);
VK_CONSTANT(VKStatus, kStatusWrongKind, -1407);  // a folder where none may be, or none
VK_CONSTANT(VKStatus, kStatusNameTooLong, -1410);
VK_CONSTANT(VKStatus, kStatusQuotaExceeded, -1425);
VK_CONSTANT(VKStatus, kStatusNotSupported, -1426);
VK_CONSTANT(VKStatus, kStatusNoAttribute, -1427);
VK_CONSTANT(VKStatus, kStatusNoAccessEntry, -1428);
VK_CONSTANT(VKStatus, kStatusPathTooLong, -2110);    // of an item that is to be moved
VK_CONSTANT(VKStatus, kStatusIconNotCached, -2583);  // finding it would read the disk
VK_CONSTANT(VKStatus, kStatusAccessDenied, -5000);
VK_CONSTANT(VKStatus, kStatusNotAuthenticated, -5023);
VK_CONSTANT(VKStatus, kStatusCloudUnavailable, -8007);
VK_CONSTANT(VKStatus, kStatusDataless, -8013);  // the contents are elsewhere
VK_CONSTANT(VKStatus, kStatusProviderNotAuthenticated, -8014);
VK_CONSTANT(VKStatus, kStatusProviderFull, -8015);
VK_CONSTANT(VKStatus, kStatusProviderUnreachable, -8016);
VK_CONSTANT(VKStatus, kStatusNoProvider, -8017);
