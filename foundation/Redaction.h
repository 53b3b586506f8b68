// What diagnostics may show of names, paths and URLs.
//
// While redaction is on, a name that is not one of a few well-known ones is shown by its shape:
// first character, number of characters between, last character and type suffixes, "D{6}t.txt" for
// "Document.txt". What the sanitisers return goes into a log line marked public. They look types up
// and build texts: call them only where diagnostics are on. Any thread may.
#pragma once

#include <string>
#include <string_view>

#include "foundation/String.h"
#include "platform/items/URL.h"

// Always, but for internal builds of the operating system, where a preference decides.
bool IsRedactionEnabled();

TRef<ZvString*> SanitizedStr(const TString& name);
TRef<ZvString*> SanitizedPath(const TString& path);  // each component for itself
// The scheme and the path of a file URL; any other URL in full, but never its user and password.
TRef<ZvString*> SanitizedURL(QkURLRef url);

// The value, or "<private>" when redaction is on and the format specifier is not marked public.
std::string RedactForPrivacy(std::string_view specifier, const std::string& value);

// The shape of a name, whether or not redaction is on.
TString RedactedStr(const TString& name);

// The known type suffixes at the end of a name, ".tar.gz"; empty when the last one is unknown.
TString FileSuffixChain(const TString& name);
