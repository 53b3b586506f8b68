#include "foundation/Redaction.h"

#include <algorithm>

#include "foundation/Preferences.h"
#include "platform/objects/Format.h"
#include "platform/system/MissingServices.h"
#include "platform/types/Type.h"

namespace {

// Names that tell nothing about their user.
constexpr std::string_view kAcceptableNames[] = {
    "/",         "Volumes",   "Users",      "Applications", "Utilities", "System",   "Desktop",
    "Documents", "Downloads", "Library",    "Movies",       "Music",     "Pictures", "Public",
    "Drop Box",  ".VK_Store", ".localized", ".Trash",       ".Trashes"};

// The text of a URL without "user:password@".
std::string WithoutUserInformation(std::string text) {
  const size_t colon = std::min(text.find(':'), text.size());
  if (text.compare(colon, 3, "://") != 0) return text;
  const size_t start = colon + 3;
  const size_t end = std::min(text.find_first_of("/?#", start), text.size());
  const size_t at = std::string_view(text).substr(0, end).rfind('@');
  if (at != std::string::npos && at >= start) text.erase(start, at + 1 - start);
  return text;
}

}  // namespace

bool IsRedactionEnabled() {
  return !gIsInternalBuild || PrefsBool("EnableRedactionOnInternal"_qk, false, true);
}

std::string RedactForPrivacy(std::string_view specifier, const std::string& value) {
  return specifier.starts_with("%{public}") || !IsRedactionEnabled() ? value : "<private>";
}

TString FileSuffixChain(const TString& name) {
  TString stem = name;
  while (true) {
    const TRef<ZvString*> extension = stem.Held()->pathExtension();
    const TRef<ZbType*> type = ZbType::typeWithFilenameExtension(extension.get(), ZbTypeItem());
    if (!type || !type->isDeclared()) break;
    stem = stem.SubString({0, stem.Held()->length() - extension->length() - 1});
  }
  return name.SubStringFrom(stem.Length());
}

TString RedactedStr(const TString& name) {
  if (name.IsEmpty()) return "<empty>";
  const QkString& text = *name.Held();
  const size_t length = text.length();

  size_t suffix = length - FileSuffixChain(name).Held()->length();
  if (suffix < 3 && suffix < length) {
    // What stands before it would give the name away: begin at a later dot, if there is one.
    const size_t start = std::min(std::max<size_t>(suffix + 1, 3), length);
    suffix = text.find(*"."_qk, {start, length - start}).value_or(length);
  }
  if (text.composedCharacterCount(text.fullRange()) < length - suffix + 3) return "<private>";

  const QkRange first = text.rangeOfComposedCharacterAt(0);
  const QkRange last = text.rangeOfComposedCharacterAt(suffix - 1);
  const size_t between = text.composedCharacterCount({first.length, last.location - first.length});
  TString shape = name.SubString(first);
  shape.Append(FormatText("{%d}", {between}).c_str());
  shape.Append(name.SubString(last));
  return shape.Append(name.SubStringFrom(static_cast<int64_t>(suffix)));
}

TRef<ZvString*> SanitizedStr(const TString& name) {
  const bool shown =
      !IsRedactionEnabled() || std::ranges::count(kAcceptableNames, name.Utf8()) != 0;
  return shown ? name.Held() : RedactedStr(name).Held();
}

TRef<ZvString*> SanitizedPath(const TString& path) {
  if (!IsRedactionEnabled()) return path.Held();
  if (path.IsEmpty()) return RedactedStr(path).Held();
  std::vector<TRef<ZvString*>> components = path.Held()->pathComponents();
  for (TRef<ZvString*>& component : components) component = SanitizedStr(component);
  return ZvString::withPathComponents(components);
}

TRef<ZvString*> SanitizedURL(QkURLRef url) {
  if (!url) return "(null)"_qk;
  const TRef<ZvString*> path = SanitizedPath(url->path());
  const bool hides = IsRedactionEnabled() && url->isFileURL() && !url->isFileReferenceURL();
  return ZvString::withFileName(
      hides ? FormatText("%@://<private> (%@)", {url->scheme(), path})
            : FormatText("%@ (%@)", {WithoutUserInformation(url->description()), path}));
}
