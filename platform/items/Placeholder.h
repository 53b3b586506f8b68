// Files that stand for items of the cloud drive whose contents are not on the disk.
//
// ".Report.pdf.wyrf" stands for "Report.pdf" in the same folder and holds a property list that
// describes it. Such a file may come from anywhere: what it says is only ever shown, never
// followed. Any thread may call.
#pragma once

#include "platform/items/URL.h"
#include "platform/objects/Collections.h"

inline ZvString* const kPlaceholderSuffix = ".wyrf"_qk;

// Whether a name has the form of a placeholder's. The file may still be an ordinary one.
bool _QkURLIsPromiseName(QkStringRef name);
bool _QkURLIsItemPromiseAtURL(QkURLRef url);  // the name fits and the file describes an item

// What a placeholder says of its item, under the keys of ResourceKeys.h; the file size and "is a
// directory" always stand under those keys too. Null when the file is none.
TRef<QkDictionaryRef> PlaceholderDictionary(QkURLRef url);

// The name and the URL of the item that a placeholder stands for; null when the file is none.
TRef<ZvString*> _QkURLCopyLogicalNameOfPromiseAtURL(QkURLRef url);
TRef<ZvURL*> _QkURLCopyLogicalURLOfPromiseAtURL(QkURLRef url);

// The placeholder that stands for the item at a URL, if there is one, else null.
TRef<ZvURL*> _QkURLPromiseCopyPhysicalURL(QkURLRef url);
