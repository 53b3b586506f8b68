/*
 * Matches file types, name extensions and URL schemes for clipping and location files by looking
 * them up in constant tables. For a new location file, the scheme gives a type and the type gives
 * an extension. To recognise a file, the type or the extension is enough. The tables for writing
 * and for recognising differ on purpose, so a change to one does not carry over to the other.
 */
#include "fsinfo/changes/ClippingKinds.h"

#include <algorithm>
#include <span>
#include <string_view>

#include "fsinfo/FSInfo.h"
#include "platform/formats/PlainText.h"

namespace {

struct Kind {
  uint32_t type;
  QkStringRef extension;
};

constexpr Kind kClippings[] = {
    {"clpp"_4cc, ".pictClipping"_qk},
    {"clpt"_4cc, ".textClipping"_qk},
    {"clps"_4cc, ".sndClipping"_qk},
    {"clpu"_4cc, ".Clipping"_qk},
};

constexpr Kind kLocations[] = {
    {"ilht"_4cc, ".webloc"_qk},   {"ilft"_4cc, ".ftploc"_qk},  {"ilfi"_4cc, ".fileloc"_qk},
    {"ilma"_4cc, ".mailloc"_qk},  {"ilnw"_4cc, ".nntploc"_qk}, {"ilkm"_4cc, ".kelmoloc"_qk},
    {"ilbk"_4cc, ".bellkloc"_qk}, {"ilnv"_4cc, ".vncloc"_qk},  {"ilge"_4cc, ".inetloc"_qk},
};

// Files of other writers have these; none is written with them here.
constexpr uint32_t kOtherLocationTypes[] = {"ilaf"_4cc, "ilvn"_4cc};

// Not quite those that are written: ".nntploc" and ".vncloc" files are known by their type alone.
constexpr std::string_view kLocationExtensions[] = {
    ".bellkloc", ".webloc", ".ftploc", ".kelmoloc", ".fileloc", ".inetloc", ".mailloc", ".newsloc"};

// Schemes may share a type, as "http" and "https" do. Each type here needs a row in kLocations, or
// its files would get the extension ".Clipping".
constexpr struct {
  std::string_view scheme;
  uint32_t type;
} kSchemes[] = {
    {"http", "ilht"_4cc},  {"https", "ilht"_4cc},  {"ftp", "ilft"_4cc},
    {"file", "ilfi"_4cc},  {"mailto", "ilma"_4cc}, {"news", "ilnw"_4cc},
    {"kelmo", "ilkm"_4cc}, {"bellk", "ilbk"_4cc},  {"vnc", "ilnv"_4cc},
};

// The result points into one of the constant tables, so it stays valid; null means that the type
// has no row.
const Kind* Find(std::span<const Kind> kinds, uint32_t type) {
  const auto found = std::ranges::find(kinds, type, &Kind::type);
  return found == kinds.end() ? nullptr : &*found;
}

bool EndsWith(std::string_view name, std::string_view extension) {
  // The name must be longer than the extension, so ".webloc" alone does not count. The test also
  // keeps the subtraction from going below zero: for "b.clipping" and ".Clipping" it is 10 - 9 =
  // 1.
  return name.size() > extension.size() &&
         EqualInAnyCase(name.substr(name.size() - extension.size()), extension);
}

}  // namespace

bool HasClippingExtension(const TString& name) {
  return std::ranges::any_of(
      kClippings, [&](const Kind& kind) { return EndsWith(name.Utf8(), kind.extension->utf8()); });
}

bool HasLocationExtension(const TString& name) {
  return std::ranges::any_of(kLocationExtensions, [&](std::string_view extension) {
    return EndsWith(name.Utf8(), extension);
  });
}

uint32_t FileTypeForURLScheme(const TString& scheme) {
  for (const auto& row : kSchemes) {
    if (EqualInAnyCase(scheme.Utf8(), row.scheme)) return row.type;
  }
  // Schemes without a row, such as "gopher", share the general type, whose extension is
  // ".inetloc".
  return "ilge"_4cc;
}

TString ClippingExtensionForFileType(uint32_t type) {
  if (const Kind* const kind = Find(kLocations, type)) return kind->extension;
  if (const Kind* const kind = Find(kClippings, type)) return kind->extension;
  // A type found in neither table gets the general clipping extension, so the result is never
  // empty.
  return ".Clipping"_qk;
}

bool IsNetworkScheme(const TString& scheme) {
  return EqualInAnyCase(scheme.Utf8(), "nwnode") || EqualInAnyCase(scheme.Utf8(), "HqNode");
}

// Either sign is enough: a file without a type is known by its name, and a renamed one by its
// type.
bool TFSInfo::IsClipping() const {
  return Find(kClippings, GetType()) || HasClippingExtension(Name());
}

bool TFSInfo::IsLocation() const {
  const uint32_t type = GetType();
  // The types that are never written here are checked as well, so that the files of other writers
  // are recognised.
  return Find(kLocations, type) || std::ranges::count(kOtherLocationTypes, type) > 0 ||
         HasLocationExtension(Name());
}
