/*
 * Reads from a file's extended attributes which other files shared data with it, and turns the
 * property lists there into records of a member's identifier and its partial paths. From those
 * records it loads the members' extent lists, and prunes paths that lie outside a folder or whose
 * files do not name the member in return. Partial paths are relative, so loading and pruning need
 * the root to which they are appended. Pruning changes the family in place and drops members that
 * have no path left.
 */
#include "copyengine/clones/CloneFamily.h"

#include <algorithm>
#include <charconv>
#include <map>

#include "copyengine/clones/PartialPath.h"
#include "foundation/Cast.h"
#include "foundation/ContainerExtras.h"
#include "foundation/PathName.h"
#include "fsaccess/items/URLInfo.h"
#include "fsaccess/items/XattrNames.h"
#include "fsaccess/items/Xattrs.h"
#include "platform/formats/PropertyList.h"
#include "tamsket/Status.h"

namespace {

// Gives nothing for a null array, so callers can pass the result of a failed cast. Elements that
// are not strings are skipped.
std::vector<TString> StringsIn(QkArrayRef array) {
  std::vector<TString> strings;
  for (size_t i = 0; array && i < array->count(); ++i) {
    if (const auto string = qk_cast<QkStringRef>(array->objectAtIndex(i)))
      strings.emplace_back(string);
  }
  return strings;
}

// A dictionary holds each member's paths under its number, an array one path for each member.
// Nothing when a key is no number: its member could be taken for another one.
std::optional<std::vector<TCloneRecord>> CloneRecordsFromPropertyList(QkTypeRef list) {
  // Ordered by identifier, and so are the records made from it. If an identifier comes twice, the
  // first one stays.
  std::map<uint64_t, std::vector<TString>> members;
  if (const auto dictionary = qk_cast<QkDictionaryRef>(list)) {
    for (const auto& [key, paths] : *dictionary) {
      const std::string digits = key->description();
      const char* const end = digits.data() + digits.size();
      uint64_t identifier = 0;
      const auto [parsedTo, error] = std::from_chars(digits.data(), end, identifier);
      // The number must take up the whole key: "12a" stops early and a number beyond 64 bits is an
      // error, and either one discards the entire list.
      if (!digits.empty() && (error != std::errc() || parsedTo != end)) return std::nullopt;
      members.emplace(identifier, StringsIn(qk_cast<QkArrayRef>(paths.get())));
    }
  }
  // An array has no numbers, so the hash of each path serves as the identifier of its member. For
  // a dictionary the cast gives null and this loop does nothing.
  for (const TString& path : StringsIn(qk_cast<QkArrayRef>(list)))
    members.emplace(FowlerNollVoHash::hash(path), std::vector{path});

  std::vector<TCloneRecord> records;
  for (auto& [identifier, paths] : members) records.push_back({identifier, std::move(paths)});
  return records;
}

}  // namespace

wstd::optional_err<TCloneFamily, int> TCloneFamily::CloneFamilyAtPreservedClonePath(
    const TString& path) {
  TRef<QkDataRef> data;
  const auto read = [&](const std::string& name) {
    return TQkURLInfo::CopyExtendedAttribute(path.Utf8().data(), TString(name).Held(),
                                             kXattrFollowLink, data);
  };
  std::optional<TCloneFamily> family;
  // A perfect family that is present and not empty decides alone: if it cannot be parsed, the
  // partial one is not tried and the result is kStatusNoAttribute.
  if (read(PreservedPerfectCloneXattrName()) == 0 && data->length() > 0) {
    family = PerfectCloneFamilyFromData(*data);
  } else {
    if (const int32_t status = read(PreservedCloneFamilyXattrName())) return {{}, status};
    family = PartialCloneFamilyFromData(*data);
    // A partial family is of use only together with the file's extents, so it is given up without
    // them. Only their presence counts here; the family has been parsed already, so its data may
    // be overwritten.
    if (read(PreservedCloneExtentsXattrName()) != 0) family.reset();
  }
  return {family.value_or(TCloneFamily()), family ? 0 : kStatusNoAttribute};
}

std::optional<TCloneFamily> TCloneFamily::PerfectCloneFamilyFromData(const QkData& data) {
  // Data that passes as UTF-8 text is not parsed as a list at all. It gives an empty family, which
  // counts as success, unlike the nullopt for a list that cannot be read.
  if (ZvString::withUTF8({reinterpret_cast<const char*>(data.bytes().data()), data.length()}))
    return TCloneFamily();
  const TRef<ZvObject*> list = QkPropertyListRead(data.bytes());
  auto records = list ? CloneRecordsFromPropertyList(list.get()) : std::nullopt;
  if (!records) return std::nullopt;
  return TCloneFamily(std::move(*records), ECloneFamilyType::Perfect);
}

std::optional<TCloneFamily> TCloneFamily::PartialCloneFamilyFromData(const QkData& data) {
  const TRef<ZvObject*> list = QkPropertyListRead(data.bytes());
  auto records = list ? CloneRecordsFromPropertyList(list.get()) : std::nullopt;
  if (!records) return std::nullopt;
  // With an array the identifiers are hashes of paths and not numbers from the list, so the type
  // of the family records the difference.
  const bool isByPath = qk_cast<QkArrayRef>(list.get());
  return TCloneFamily(std::move(*records),
                      isByPath ? ECloneFamilyType::PartialByPath : ECloneFamilyType::Partial);
}

// -- Members

std::vector<uint64_t> TCloneFamily::CloneKeys() const {
  std::vector<uint64_t> keys;
  for (const TCloneRecord& record : fRecords) keys.push_back(record.identifier);
  return keys;
}

std::unordered_map<uint64_t, TCloneRecord> TCloneFamily::RecordsOrderedByKey() const {
  // Holds copies, so later pruning of the family does not show in them. Of records with the same
  // identifier the last one stays.
  std::unordered_map<uint64_t, TCloneRecord> records;
  for (const TCloneRecord& record : fRecords) records[record.identifier] = record;
  return records;
}

std::optional<uint64_t> TCloneFamily::SourceInodeForPartialPath(const TString& partial) const {
  // Searches record by record; if several list the path, the first one is taken.
  for (const TCloneRecord& record : fRecords) {
    if (wayfen_algorithm_extras::contains(record.partialPaths, partial)) return record.identifier;
  }
  return std::nullopt;
}

// -- Block maps

std::vector<TExtent> TCloneRecord::LoadBlockMap(const TString& root) const {
  // The first path stands for the member, and the others are not tried when it is unusable or its
  // file gives no extents.
  if (partialPaths.empty() || !IsPartialPath(partialPaths.front().Utf8())) return {};
  TQkURLInfo file;
  file.Initialize(AppendPath(root, partialPaths.front()).Utf8().data());
  std::vector<TExtent> map = file.GetPreservedCloneExtentsList();
  // Empty extents go first, then the list is sorted, and then repeated ones go. The overlap test
  // compares neighbours only, so it needs the order, and a repeated extent would count as an
  // overlap.
  std::erase_if(map, [](const TExtent& extent) { return extent.length == 0; });
  std::ranges::sort(map, {}, &TExtent::fileOffset);
  map.erase(std::unique(map.begin(), map.end()), map.end());
  const auto overlaps = [](const TExtent& extent, const TExtent& next) {
    // An extent at 0 of length 100 overlaps one at 50 but not one at 100, which merely follows it.
    return next.fileOffset < extent.fileOffset + extent.length;
  };
  // Two extents for the same part of a file contradict each other, so the whole map is given up
  // and not just one of them.
  if (std::adjacent_find(map.begin(), map.end(), overlaps) != map.end()) map.clear();
  return map;
}

std::unordered_map<uint64_t, std::vector<TExtent>> TCloneFamily::GetBlockMaps(
    const TString& root) const {
  std::unordered_map<uint64_t, std::vector<TExtent>> maps;
  for (const TCloneRecord& record : fRecords) {
    // Members whose map is empty are left out, so a caller that finds one here has at least one
    // extent.
    if (auto map = record.LoadBlockMap(root); !map.empty())
      maps[record.identifier] = std::move(map);
  }
  return maps;
}

// -- Pruning

void TCloneFamily::KeepPartialPaths(
    const std::function<bool(uint64_t member, const TString& partial)>& keeps) {
  // Paths go first and then the members left without any, so every record that remains has at
  // least one path.
  for (TCloneRecord& record : fRecords) {
    std::erase_if(record.partialPaths,
                  [&](const TString& partial) { return !keeps(record.identifier, partial); });
  }
  std::erase_if(fRecords, [](const TCloneRecord& record) { return record.partialPaths.empty(); });
}

void TCloneFamily::PrunePartialPathsOutsideOfPath(const TString& root, const TString& keep) {
  // With the separator at the end, keeping "/r/a" keeps "/r/a/x" but not "/r/ab", which begins
  // with the same letters.
  const TString folder = ApplySeparatorOptions(kEnsureTrailingSeparator, keep);
  KeepPartialPaths([&](uint64_t, const TString& partial) {
    return IsPartialPath(partial.Utf8()) && AppendPath(root, partial).BeginsWith(folder);
  });
}

void TCloneFamily::PruneUnidirectionalPartialPaths(const TString& root) {
  KeepPartialPaths([&](uint64_t member, const TString& partial) {
    if (!IsPartialPath(partial.Utf8())) return false;
    // Reads the attributes of the file at each path, so the cost grows with the number of paths. A
    // file that is gone, or has no readable family, loses its path like one that does not list the
    // member.
    const auto [family, status] = CloneFamilyAtPreservedClonePath(AppendPath(root, partial));
    return status == 0 && wayfen_algorithm_extras::contains(family.CloneKeys(), member);
  });
}

wstd::optional_err<TCloneFamily, int> TQkURLInfo::GetPreservedCloneFamily() const {
  if (!fURL) return {};
  return TCloneFamily::CloneFamilyAtPreservedClonePath(Path());
}
