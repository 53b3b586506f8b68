/*
 * Offers the "user." attributes of an item under names without that prefix and hides the library's
 * own. Each call on a single attribute first sends the resource fork to ForkStore; other names are
 * checked and prefixed by WithRawName before the raw call. The rest works on names alone, reading
 * and adding the flags behind "#".
 */
#include "platform/files/FileAttributes.h"

#include <linux/limits.h>

#include <algorithm>

#include "platform/files/ForkStore.h"
#include "platform/files/RawAttributes.h"

namespace Files {
namespace {

constexpr std::string_view kPrefix = "user.";

bool IsShown(std::string_view rawName) {
  return rawName.starts_with(kPrefix) && !rawName.starts_with(kOwnPrefix);
}

// Calls with the name on the disk, unless no attribute can have it.
template <class Call>
ErrorNumber WithRawName(const std::string& name, Call call) {
  // "user." counts toward the limit of 255 bytes, which leaves 250 for the name.
  const std::string rawName = std::string(kPrefix) + name;
  // The machine would answer ERANGE, as if the value did not fit.
  if (rawName.size() > XATTR_NAME_MAX) return kENAMETOOLONG;
  // A NUL would cut the name short in c_str() and so reach another attribute. The library's own
  // names are refused as well, so callers can neither read nor change its records.
  if (name.empty() || name.find('\0') != std::string::npos || !IsShown(rawName)) return kEINVAL;
  return call(rawName.c_str());
}

// The place of the "#" before the flags, or the name's end.
size_t FlagsBegin(std::string_view name) {
  // Only capital letters up to the end count as flags: "a.b#PS" gives 3, while "a#Note" and "a#"
  // give their full lengths, 6 and 2.
  const size_t mark = name.rfind('#');
  if (mark == std::string_view::npos || mark + 1 == name.size()) return name.size();
  const bool areFlags =
      std::all_of(name.begin() + mark + 1, name.end(), [](char c) { return c >= 'A' && c <= 'Z'; });
  return areFlags ? mark : name.size();
}

}  // namespace

ErrorNumber ListAttributes(const AttributeItem& item, std::vector<std::string>& names) {
  // Filled apart from `names`, which stays as it was if listing fails.
  std::vector<std::string> found;
  if (const ErrorNumber error = ListRawAttributes(item, found)) return error;
  std::erase_if(found, [](const std::string& name) { return !IsShown(name); });
  // Takes off one prefix only: "user.user.odd" becomes "user.odd".
  for (std::string& name : found) name.erase(0, kPrefix.size());
  names = std::move(found);
  return kNoError;
}

ErrorNumber AttributeSize(const AttributeItem& item, const std::string& name, size_t& size) {
  if (name == kResourceForkName) return ForkStore::Size(item, size);
  return WithRawName(name, [&](auto raw) { return RawAttributeSize(item, raw, size); });
}

ErrorNumber ReadAttribute(const AttributeItem& item, const std::string& name,
                          std::vector<uint8_t>& value) {
  if (name == kResourceForkName) return ForkStore::Read(item, value);
  return WithRawName(name, [&](auto raw) { return ReadRawAttribute(item, raw, value); });
}

ErrorNumber WriteAttribute(const AttributeItem& item, const std::string& name,
                           std::span<const uint8_t> value) {
  if (name == kResourceForkName) return ForkStore::Write(item, value);
  return WithRawName(name, [&](auto raw) { return WriteRawAttribute(item, raw, value); });
}

ErrorNumber RemoveAttribute(const AttributeItem& item, const std::string& name) {
  if (name == kResourceForkName) return ForkStore::Remove(item);
  return WithRawName(name, [&](auto raw) { return RemoveRawAttribute(item, raw); });
}

std::string AttributeNameNeverCopied(std::string_view name) {
  if (!IsAttributeCopied(name)) return std::string(name);
  // Existing flags are extended: "a.b#PS" becomes "a.b#PSN", and "a.b" becomes "a.b#N".
  return std::string(name) + (FlagsBegin(name) == name.size() ? "#N" : "N");
}

std::string AttributeNameWithoutFlags(std::string_view name) {
  return std::string(name.substr(0, FlagsBegin(name)));
}

bool IsAttributeCopied(std::string_view name) {
  // Without flags the search starts at the name's end and finds nothing, so a plain "N" is copied.
  return name.find('N', FlagsBegin(name)) == std::string_view::npos;
}

}  // namespace Files
