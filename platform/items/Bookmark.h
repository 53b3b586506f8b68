// Bookmark data: what finds an item again after it was renamed, moved or replaced, or after its
// volume was mounted elsewhere. Other processes understand them too. Alias records are the same.
//
// The data are a binary property list, a dictionary under the keys below. They may come from other
// people's disks, so they only ever say where to look: resolving runs nothing, mounts nothing and
// asks the user nothing. AliasFile.h keeps them in files.
#pragma once

#include "platform/items/ResourceKeys.h"
#include "platform/items/URL.h"
#include "platform/objects/Error.h"
#include "platform/objects/Values.h"

// With the URL of the file that the data will be kept in, the two also find each other when they
// move together. A URL that names no file is kept as it is.
TRef<QkErrorRef> QkURLCreateBookmarkData(QkURLRef url, QkURLRef relativeTo, TRef<ZvData*>& data);

// The same without asking the disk: these data know only the URL, so they follow no move.
TRef<ZvData*> QkURLCreateBookmarkDataOfPlace(QkURLRef url);

// `isStale` tells that the item was found, but not as the data say: it is time for new ones.
TRef<QkErrorRef> QkURLCreateByResolvingBookmarkData(QkDataRef data, QkURLRef relativeTo,
                                                    TRef<ZvURL*>& url, bool& isStale);

// What the data say about the item as it was, without looking for it: kQkURLNameKey,
// kQkURLIsDirectoryKey, kQkURLIsVolumeKey, kQkURLVolumeIsLocalKey, and the two below. Null when
// they say nothing. The value may be of any type.
TRef<ZvObject*> QkURLCopyResourcePropertyForKeyFromBookmarkData(QkStringRef key, QkDataRef data);
inline ZvString* const kQkURLBookmarkOriginalPathKey = "ZvURLBookmarkOriginalPathKey"_qk;
inline ZvString* const _kQkURLBookmarkURLStringKey = "_ZvURLBookmarkURLStringKey"_qk;
