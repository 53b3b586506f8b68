// What a font file says of its fonts, from the name table of each. TrueType and OpenType files and
// their collections are understood. The file may come from anywhere. Any thread may call.
#pragma once

#include <span>
#include <string>
#include <vector>

#include "platform/files/Files.h"
#include "platform/objects/String.h"

// A text that the font does not have, or that is damaged, is null.
struct FontNames {
  TRef<ZvString*> fullName;
  TRef<ZvString*> familyName;
  TRef<ZvString*> version;
  TRef<ZvString*> copyright;
};

// One entry for each font of the file; none when it is no font file or cannot be read. Texts are in
// the first of the languages ("de_DE", "de") that has them, else in English, else in any.
std::vector<FontNames> ReadFontNames(const Files::Place& place,
                                     std::span<const std::string> languages);
