// The formatter of diagnostic texts that the system makes itself, above all the names of property
// codes. It applies the redaction of Redaction.h, so that its result may be logged as public.
//
//   Format("%{public}s (%s) 0x%x", "prIsLocked", OSTypeAsString(code), code)
//
// Specifiers are those of platform/objects/Format.h. Hexadecimal numbers always show, every other
// value only where its specifier is marked public. "%%", "{{" and "}}" stand for one such
// character. In
// "{label: > %x <}" the texts around the specifier go before and behind each line of the value; the
// label, which ends in a colon, is a comment.
//
// A specifier that is missing or broken for an argument makes the whole text empty. A specifier
// without an argument is named in the text.
#pragma once

#include <initializer_list>
#include <string>
#include <string_view>
#include <variant>

using DiagnosticValue = std::variant<unsigned int, std::string>;

std::string FormatDetails(std::string_view format, std::initializer_list<DiagnosticValue> values);

template <class... Args>
std::string Format(const char* format, const Args&... args) {
  return FormatDetails(format, {DiagnosticValue(args)...});
}

// A four-character code as text: "%%" for a percent sign, and "%20" and its like for bytes that are
// no visible ASCII characters.
std::string OSTypeAsString(unsigned int code);
