// The characters of URLs, as RFC 3986 sorts them.
#pragma once

#include <optional>
#include <string>
#include <string_view>

bool IsURLLetter(char c);
bool IsSchemeCharacter(char c);
bool IsURLCharacter(char c);  // also the "%" of an encoded one

// A path with everything encoded that may not stand in one.
std::string EncodedURLPath(std::string_view path);
// The same for the name of a host, which holds no "/", ":" and "@" either.
std::string EncodedURLHost(std::string_view host);
// Nothing when a "%" is not followed by two hexadecimal digits.
std::optional<std::string> DecodedURLText(std::string_view text);
