// The names and file types of clipping files, which keep dragged data, and of location files, which
// keep one URL. docs/clipping-files.md describes their contents.
#pragma once

#include <cstdint>

#include "foundation/String.h"

// In either case, and after at least one other character.
bool HasClippingExtension(const TString& name);
bool HasLocationExtension(const TString& name);

uint32_t FileTypeForURLScheme(const TString& scheme);  // of a location file

// For a new clipping or location file; with its dot.
TString ClippingExtensionForFileType(uint32_t type);

// Whether it is that of a network browser's URLs. In either case, since a URL tells its scheme in
// lower case however it was written.
bool IsNetworkScheme(const TString& scheme);
inline TString FileScheme() {
  return "file"_qk;
}
