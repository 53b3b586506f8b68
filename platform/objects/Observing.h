// Watching the properties of an object by their names.
//
// Observers are told on the thread that made a change, and no lock is held meanwhile. So a change
// on another thread may still reach an observer while it is being removed. An object keeps its
// observers until they are removed or it goes itself. Any thread may use these calls.
#pragma once

#include <functional>

#include "platform/objects/Collections.h"

enum ZvKeyValueObservingOptions : unsigned long {
  ZvKeyValueObservingOptionNew = 1,      // say the new value
  ZvKeyValueObservingOptionOld = 2,      // and the old one
  ZvKeyValueObservingOptionInitial = 4,  // tell the value at once, while the observer is added
};

enum class ZvKeyValueChange : int64_t { Setting = 1, Insertion = 2, Removal = 3, Replacement = 4 };

// What stands in the dictionary that describes a change.
inline ZvString* const ZvKeyValueChangeKindKey = "kind"_qk;  // a ZvKeyValueChange as a number
inline ZvString* const ZvKeyValueChangeNewKey = "new"_qk;
inline ZvString* const ZvKeyValueChangeOldKey = "old"_qk;

class ZvObserver : public ZvObject {
 public:
  virtual void observeValueForKeyPath(QkStringRef keyPath, ZvObject* object,
                                      ZvDictionary* change) = 0;
};

void ZvAddObserver(ZvObject* object, ZvObserver* observer, QkStringRef keyPath,
                   unsigned long options);
void ZvRemoveObserver(ZvObject* object, ZvObserver* observer, QkStringRef keyPath);

// For classes with properties that can be observed. Every setter makes its change through the
// first; the value is read by valueForKey. The second tells of single elements put into or taken
// out of a collection; a value that has no meaning for the kind is null.
void ZvChangeValue(ZvObject* object, QkStringRef key, const std::function<void()>& change);
void ZvTellChange(ZvObject* object, QkStringRef key, ZvKeyValueChange kind, ZvObject* oldValue,
                  ZvObject* newValue);
