// What a type is called, from its XML file in the shared MIME database.
#pragma once

#include <span>
#include <string>
#include <string_view>

// The comment in the first of the languages that has one, else the untranslated one. Empty when the
// file has none or is damaged.
std::string MimeComment(std::string_view file, std::span<const std::string> languages);
