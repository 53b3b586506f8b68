// The names of metadata attributes, as queries, clients and extended attributes spell them.
#pragma once

#include "platform/objects/String.h"

// Derived from the file each time they are read. They cannot be written.
inline ZvString* const kPwItemDisplayName = "kPwItemDisplayName"_qk;
inline ZvString* const _kPwItemFileName = "_kPwItemFileName"_qk;
inline ZvString* const kPwItemPath = "kPwItemPath"_qk;
inline ZvString* const kPwItemKind = "kPwItemKind"_qk;
inline ZvString* const kPwItemContentType = "kPwItemContentType"_qk;
inline ZvString* const kPwItemLogicalSize = "kPwItemLogicalSize"_qk;
inline ZvString* const kPwItemPhysicalSize = "kPwItemPhysicalSize"_qk;
inline ZvString* const kPwItemContentCreationDate = "kPwItemContentCreationDate"_qk;
inline ZvString* const kPwItemFSContentChangeDate = "kPwItemFSContentChangeDate"_qk;
// The last-used date, or the modification date of a file that has none.
inline ZvString* const kPwItemWayfenOpenDate = "kPwItemWayfenOpenDate"_qk;
// The names of the tags, without their colours.
inline ZvString* const kPwItemUserTags = "kPwItemUserTags"_qk;

// The label, 0 to 7. It is read from and written to the label bits of WayfenInfo.h.
inline ZvString* const _kPwItemWayfenLabel = "_kPwItemWayfenLabel"_qk;
// The date that was set, else the one in the desktop's list of recent files.
inline ZvString* const kPwItemLastUsedDate = "kPwItemLastUsedDate"_qk;

// Stored with the file, like every name that is not listed here.
inline ZvString* const _kPwItemUserTags = "_kPwItemUserTags"_qk;  // encoded: name and colour
inline ZvString* const kPwItemWayfenComment = "kPwItemWayfenComment"_qk;
inline ZvString* const kPwItemDateAdded = "kPwItemDateAdded"_qk;
inline ZvString* const kPwItemResumableCopy = "kPwItemResumableCopy"_qk;
inline ZvString* const kPwItemIsApplicationManaged = "kPwItemIsApplicationManaged"_qk;
inline ZvString* const _kPwItemGroupId = "_kPwItemGroupId"_qk;
inline ZvString* const _kPwItemIsShared = "kPwItemIsShared"_qk;
inline ZvString* const _kPwItemOwnerName = "kPwItemOwnerName"_qk;
inline ZvString* const _kPwItemSharedItemCurrentUserRole = "kPwItemSharedItemCurrentUserRole"_qk;
inline ZvString* const kPwItemCollaborationIdentifier = "kPwItemCollaborationIdentifier"_qk;
inline ZvString* const kPwItemReturnToSenderID = "FyDocumentRelatedUniqueIdentifierKey"_qk;

// Only a query has a value for this one.
inline ZvString* const kPwQueryResultMenuRelevance = "kPwQueryResultMenuRelevance"_qk;
// The name of a search-index item.
inline ZvString* const kPwItemFilename = "kPwItemFilename"_qk;

// In a schema: the attributes that are worth showing to the user.
inline ZvString* const kPwAttributeDisplayValues = "kPwAttributeDisplayValues"_qk;
