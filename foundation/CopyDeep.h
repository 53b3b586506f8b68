// Copies of collections down to their last element.
//
// Collections inside are copied like the outermost one; other objects are copied when their class
// offers it and shared when not. Keys of dictionaries are shared. Null gives null.
#pragma once

#include "platform/objects/Collections.h"

TRef<ZvArray*> CopyDeep(QkArrayRef array);
TRef<ZvDictionary*> CopyDeep(QkDictionaryRef dictionary);
TRef<ZvSet*> CopyDeep(QkSetRef set);

// Here everything that can change is there to be changed.
TRef<ZvMutableArray*> MutableCopyDeep(QkArrayRef array);
TRef<ZvMutableDictionary*> MutableCopyDeep(QkDictionaryRef dictionary);
TRef<ZvMutableSet*> MutableCopyDeep(QkSetRef set);
