// Tags: names, with or without a colour, that people give to their files.
#pragma once

#include "tamsket/Core.h"

VK_BEGIN_C

// The keys of the dictionary that describes a tag.
VK_EXPORT extern const QkStringRef kWayfenTagNameKey;       // a string
VK_EXPORT extern const QkStringRef kWayfenTagColorKey;      // data: a label's number in 16 bits
VK_EXPORT extern const QkStringRef kWayfenTagIsVisibleKey;  // a Boolean; true when absent
VK_EXPORT extern const QkStringRef kWayfenTagIsPinnedKey;   // a Boolean; false when absent

// -- Labels, which give a tag its colour

typedef struct QkColor {
  uint16_t red;
  uint16_t green;
  uint16_t blue;
} QkColor;

// The colour of a label, kLabelGray to kLabelOrange (PropertyValues.h), and a new string with its
// name in the user's language. Either output may be null. False, and no change, for other numbers.
VK_EXPORT bool CopyLabelColorAndName(int16_t label, QkColor* color, QkStringRef* name);

// -- Values of an item by its URL. The library need not be open.
//
// The answer tells whether the value could be read or written. If not, `error`, which may be null,
// receives the reason, which the caller releases; else it receives null.

// The resource key of a Boolean: false while a copy is writing the item.
VK_EXPORT extern const QkStringRef kQkUrlIsItemCompleteKey;

// `value`, which may be null, receives the Boolean.
VK_EXPORT bool VK_QkURLGetItemCompleteProperty(QkURLRef url, const void** value, QkErrorRef* error);
// Marks the item as complete or, with any value but true, as one that is being written. A folder
// gets a new creation date for that, and a file another file type. Without a value this does
// nothing and succeeds.
VK_EXPORT bool VK_QkURLSetItemCompleteProperty(QkURLRef url, const void* value, QkErrorRef* error);

// The same by resource key. Other keys give false without an error.
// LATER(searches): kQkURLTagNamesKey, which fails with kStatusNotSupported so far.
VK_EXPORT bool _VK_QkURLGetPropertyForKey(QkURLRef url, QkStringRef key, const void** value,
                                          QkErrorRef* error);
VK_EXPORT bool _VK_QkURLSetPropertyForKey(QkURLRef url, QkStringRef key, const void* value,
                                          QkErrorRef* error);

VK_END_C
