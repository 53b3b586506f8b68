// Reading and comparing the extended attributes of an item.
#include <algorithm>

#include "foundation/StatusTranslation.h"
#include "fsaccess/items/URLInfo.h"
#include "fsaccess/items/XattrRules.h"
#include "fsaccess/items/Xattrs.h"
#include "tamsket/Status.h"

// -- Reading

int32_t TQkURLInfo::CopyExtendedAttribute(const char* path, QkStringRef name, int options,
                                          TRef<QkDataRef>& data) {
  // Cleared first, so that the caller has no old value left after any failure. An attribute that
  // exists but is empty still gives a data object, as only the error decides.
  data = nullptr;
  if (!path || !name) return kStatusNoValue;
  std::vector<uint8_t> value;
  const ErrorNumber error =
      Files::ReadAttribute(XattrItem(path, options), std::string(name->utf8()), value);
  if (error == kNoError) data = ZvData::with(std::move(value));
  return TranslateXAttrError(error);
}

const TString& TQkURLInfo::QuarantineEAName() {
  // Allocated once and never freed, so the reference stays valid even while other static objects
  // are being destroyed at exit.
  static const TString& name = *new TString(Files::kQuarantineName);
  return name;
}

// -- Comparing

bool TQkURLInfo::XattrValuesEqual(const char* a, const char* b, QkStringRef name, int options) {
  TRef<QkDataRef> first;
  TRef<QkDataRef> second;
  const int32_t status = CopyExtendedAttribute(a, name, options, first);
  // Both reads must end alike. If both items lack the attribute they are equal, but if both fail
  // for another reason they count as different, because nothing is known about the values.
  if (CopyExtendedAttribute(b, name, options, second) != status) return false;
  return status == kStatusNoAttribute || (status == 0 && QkEqual(first.get(), second.get()));
}

std::optional<std::set<TString>> TQkURLInfo::CopyXattrNamesForCompare(const char* path) {
  std::set<TString> names;
  for (const std::string& name : ListXattrs(path)) {
    if (IsXattrCompared(name)) names.insert(ZvString::withFileName(name));
  }
  // No names to compare gives an empty optional rather than an empty set, also when attributes
  // exist but the rules leave all of them out.
  return names.empty() ? std::nullopt : std::optional(std::move(names));
}

bool TQkURLInfo::XattrsEqual(const TQkURLInfo& other, bool) const {
  const std::optional<std::set<TString>> names = CopyXattrNamesForCompare(PathAsCStr());
  // Equal sets of names make it enough to go through one of them below. If neither item has names
  // to compare, the items are equal without any value being read.
  if (names != CopyXattrNamesForCompare(other.PathAsCStr())) return false;
  return !names || std::ranges::all_of(*names, [&](const TString& name) {
    return XattrValuesEqual(PathAsCStr(), other.PathAsCStr(), name.Held(), kXattrNoFollow);
  });
}
