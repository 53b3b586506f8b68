// Alias files: small files that stand for another item. They hold bookmark data (Bookmark.h) and
// are marked as aliases in their legacy information, which is what the system knows them by.
#pragma once

#include "platform/items/Bookmark.h"

// Null when the file holds no bookmark data.
TRef<ZvData*> QkURLCreateBookmarkDataFromFile(QkURLRef file);

// Makes a file that is empty, or an alias already, an alias with these data. EEXIST when it holds
// anything else.
TRef<QkErrorRef> QkURLWriteBookmarkDataToFile(QkDataRef data, QkURLRef file);
