/*
 * Turns the attributes that a backed-up file carries into a clone family. GetPreservedCloneFamily
 * hands the item's path to CloneFamilyAtPreservedClonePath, which tries the attribute of a perfect
 * family first and that of a partial one only if the first cannot be read. The bytes are then
 * parsed as a property list, and CloneRecordsFromPropertyList makes the records from it.
 */
#include "copyengine/CloneFamily.h"

#include <charconv>
#include <map>

#include "foundation/Cast.h"
#include "fsaccess/items/URLInfo.h"
#include "fsaccess/items/XattrNames.h"
#include "fsaccess/items/Xattrs.h"
#include "platform/formats/PropertyList.h"
#include "tamsket/Status.h"

namespace {

// A null array gives no strings, so callers can pass on a cast that found another type. Elements
// that are not strings are left out.
std::vector<TString> StringsIn(QkArrayRef array) {
  std::vector<TString> strings;
  for (size_t i = 0; array && i < array->count(); ++i) {
    if (const auto string = qk_cast<QkStringRef>(array->objectAtIndex(i)))
      strings.emplace_back(string);
  }
  return strings;
}

// A dictionary holds each member's paths under its number, an array one path for each member.
std::vector<TCloneRecord> CloneRecordsFromPropertyList(QkTypeRef list) {
  // The map sorts the members by number, and emplace keeps the first of two with the same number.
  std::map<uint64_t, std::vector<TString>> members;
  if (const auto dictionary = qk_cast<QkDictionaryRef>(list)) {
    for (const auto& [key, paths] : *dictionary) {
      const std::string digits = key->description();
      uint64_t identifier = 0;
      // Numbers sort 3 before 12, which text would not. A key without leading digits leaves the
      // identifier at 0.
      std::from_chars(digits.data(), digits.data() + digits.size(), identifier);
      members.emplace(identifier, StringsIn(qk_cast<QkArrayRef>(paths.get())));
    }
  }
  // Does nothing for a dictionary. In an array the hash of the path serves as the number, so x, y,
  // x become two members.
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
  // Once this attribute can be read, the partial one is not tried, even if the data turns out to
  // be unusable.
  if (read(PreservedPerfectCloneXattrName()) == 0) {
    family = PerfectCloneFamilyFromData(*data);
  } else {
    if (const int32_t status = read(PreservedCloneFamilyXattrName())) return {{}, status};
    family = PartialCloneFamilyFromData(*data);
    // Only whether the extents can be read matters here. The call reuses data, so the family has
    // to be parsed before it.
    if (read(PreservedCloneExtentsXattrName()) != 0) family.reset();
  }
  return {family.value_or(TCloneFamily()), family ? 0 : kStatusNoAttribute};
}

std::optional<TCloneFamily> TCloneFamily::PerfectCloneFamilyFromData(const QkData& data) {
  // A text names no members and gives the plain marker. The list parser therefore sees only bytes
  // that are not valid UTF-8.
  if (ZvString::withUTF8({reinterpret_cast<const char*>(data.bytes().data()), data.length()}))
    return TCloneFamily();
  const TRef<ZvObject*> list = QkPropertyListRead(data.bytes());
  if (!list) return std::nullopt;
  return TCloneFamily(CloneRecordsFromPropertyList(list.get()), ECloneFamilyType::Perfect);
}

std::optional<TCloneFamily> TCloneFamily::PartialCloneFamilyFromData(const QkData& data) {
  const TRef<ZvObject*> list = QkPropertyListRead(data.bytes());
  if (!list) return std::nullopt;
  const bool isByPath = qk_cast<QkArrayRef>(list.get());
  return TCloneFamily(CloneRecordsFromPropertyList(list.get()),
                      isByPath ? ECloneFamilyType::PartialByPath : ECloneFamilyType::Partial);
}

wstd::optional_err<TCloneFamily, int> TQkURLInfo::GetPreservedCloneFamily() const {
  if (!fURL) return {};
  return TCloneFamily::CloneFamilyAtPreservedClonePath(Path());
}
