// What the desktop's search keeps with an item: tags, a comment, where a copy came from.
//
// Each value is a property list in an extended attribute of its own, so that it travels with the
// item. Any thread may call.
#pragma once

#include "platform/files/FileAttributes.h"
#include "platform/items/URL.h"
#include "platform/objects/Collections.h"
#include "platform/objects/ErrorNumbers.h"

// Null when the item has no such value, or one that is damaged.
TRef<ZvObject*> _PwItemCopyExAttrWithURL(QkURLRef url, QkStringRef name);

// Both stop at the first value that cannot be written or removed and return why. A value that is
// missing counts as removed, and setting kQkNull removes one. _kPwItemWayfenLabel is set in the
// label bits of the item.
ErrorNumber _PwItemSetAttributesWithURL(QkURLRef url, QkDictionaryRef values);
ErrorNumber _PwItemRemoveAttributesWithURL(QkURLRef url, QkArrayRef names);

// The same two, without the label, for an item that is not named by its URL.
ErrorNumber SetMetadataAttributes(const Files::AttributeItem& item, QkDictionaryRef values);
ErrorNumber RemoveMetadataAttributes(const Files::AttributeItem& item, QkArrayRef names);
