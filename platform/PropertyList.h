// Property lists: trees of dictionaries, arrays, strings, numbers, Booleans, dates and data, as
// files hold them. Any thread may read and write them.
//
// Lists come from files of others. Damaged ones are refused whole, and so are those that nest too
// deep or unfold to far more than the file holds. What is read is immutable, and every value keeps
// its kind through a round trip: an integer never becomes a real or a Boolean.
#pragma once

#include <cstdint>
#include <span>

#include "platform/Object.h"
#include "platform/Values.h"

enum class QkPropertyListFormat : int {
  XML = 100,     // dates lose the parts of a second, as the format has none
  Binary = 200,  // any text, also names of files that are no UTF-8
};

// The list in a file's bytes, whatever its format. Null when it is damaged.
TRef<ZvObject*> QkPropertyListRead(std::span<const uint8_t> bytes);

// The bytes of a file, always the same for the same list. Null when the list holds an object of
// another kind or a dictionary key that is no string, when it nests too deep, and when the format
// has no form for a text or a date in it.
TRef<ZvData*> QkPropertyListWrite(QkTypeRef list, QkPropertyListFormat format);
