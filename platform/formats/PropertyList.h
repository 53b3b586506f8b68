// Property lists: trees of dictionaries, arrays, strings, numbers, Booleans, dates and data, as
// files hold them. Any thread may read and write them.
//
// Lists come from files of others. Damaged ones are refused whole, and so are those that nest too
// deep or unfold to far more than the file holds. What is read is immutable, and every value keeps
// its kind through a round trip: an integer never becomes a real or a Boolean.
#pragma once

#include <cstdint>
#include <span>

#include "platform/items/Stream.h"
#include "platform/objects/Collections.h"
#include "platform/objects/Values.h"

enum class QkPropertyListFormat : int {
  XML = 100,     // dates lose the parts of a second, as the format has none
  Binary = 200,  // any text, also names of files that are no UTF-8
};

// The list in a file's bytes or in all that an open stream still holds, whatever its format. Null
// when it is damaged.
TRef<ZvObject*> QkPropertyListRead(std::span<const uint8_t> bytes);
TRef<ZvObject*> QkPropertyListRead(QkReadStreamRef stream);

// The dictionary that a file holds; null when there is no such file or it holds anything else.
TRef<QkDictionaryRef> QkPropertyListReadDictionary(QkURLRef file);

// The bytes of a file, always the same for the same list. Null when the list holds an object of
// another kind or a dictionary key that is no string, when it nests too deep, and when the format
// has no form for a text or a date in it.
TRef<ZvData*> QkPropertyListWrite(QkTypeRef list, QkPropertyListFormat format);

// Writes the same to an open stream. Returns the number of bytes, 0 on a failure.
size_t QkPropertyListWrite(QkTypeRef list, QkWriteStreamRef stream, QkPropertyListFormat format);
