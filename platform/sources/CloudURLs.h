// What the cloud drive says of a URL. Without a source the answers are null and false. A
// placeholder's URL is answered for as its item's. Any thread may call.
#pragma once

#include <optional>

#include "platform/sources/SourceValues.h"

// -- Places, from the roots and containers of the accounts. The item need not exist.

TRef<ZvString*> qx_containerID(QkURLRef url);  // null outside every container
bool qx_isInMobileDocuments(QkURLRef url);     // at or below the root of an account
bool qx_isInSyncedLocation(QkURLRef url);      // that, or in a container that lies elsewhere

// The URL of the item that a placeholder's name stands for; any other URL as it is.
TRef<ZvURL*> qx_logicalURL(QkURLRef url);

// -- State, which the source is asked for every time.

std::optional<tamsket::SyncState> CloudStateOf(QkURLRef url);  // none: not an item of the drive
bool qx_isTopLevelSharedItem(QkURLRef url);
bool qx_isModifiedSinceShared(QkURLRef url);
TRef<ZvPersonNameComponents*> qx_creatorNameComponents(QkURLRef url);
// Where an item in the drive's trash came from; null when the drive does not know.
TRef<ZvURL*> qx_putBackURLForTrashedItemAtURL(QkURLRef url);

// Tells the drive that the item goes to the trash, so that it notes where it was.
void qx_setPutBackInfoOnItemAtURL(QkURLRef url);
// Whether the item has to be downloaded before it can move there.
bool qx_moveNeedsContents(QkURLRef from, QkURLRef to);
// Moves an item that is not downloaded. Null when that went well. What the source throws is left
// to the caller, which logs it.
TRef<QkErrorRef> qx_movePromisedItemAtURL(QkURLRef from, QkURLRef to);
