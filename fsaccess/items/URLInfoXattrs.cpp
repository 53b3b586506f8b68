// Reading, comparing and writing the extended attributes of an item.
#include <algorithm>

#include "foundation/StatusTranslation.h"
#include "fsaccess/items/URLInfo.h"
#include "fsaccess/items/XattrNames.h"
#include "fsaccess/items/XattrRules.h"
#include "fsaccess/items/Xattrs.h"
#include "platform/files/ItemAttributes.h"
#include "tamsket/Status.h"

namespace {

bool Contains(const std::vector<std::string>& names, std::string_view name) {
  return std::ranges::find(names, name) != names.end();
}

int32_t RemoveWayfenInfo(const Files::AttributeItem& item) {
  const ErrorNumber error = Files::RemoveWayfenInfo(item);
  return error == kENOATTR ? 0 : TranslateXAttrError(error);
}

// A second fork is the user's data, and a move deletes its source next. Other attributes may be
// left behind.
int32_t WriteAll(const Files::AttributeItem& item, const std::vector<std::string>& names,
                 const std::vector<TRef<QkDataRef>>& values) {
  int32_t status = 0;
  for (size_t i = 0; i < std::min(names.size(), values.size()); ++i) {
    if (!values[i]) continue;
    const ErrorNumber error = Files::WriteAttribute(item, names[i], values[i]->bytes());
    if (names[i] == Files::kResourceForkName) status = TranslateXAttrError(error);
  }
  return status;
}

}  // namespace

// -- Reading

int32_t TQkURLInfo::CopyExtendedAttribute(const char* path, QkStringRef name, int options,
                                          TRef<QkDataRef>& data) {
  data = nullptr;
  if (!path || !name) return kStatusNoValue;
  std::vector<uint8_t> value;
  const ErrorNumber error =
      Files::ReadAttribute(XattrItem(path, options), std::string(name->utf8()), value);
  if (error == kNoError) data = ZvData::with(std::move(value));
  return TranslateXAttrError(error);
}

bool TQkURLInfo::CopyExtendedAttributes(std::vector<std::string>& names,
                                        std::vector<TRef<QkDataRef>>& values,
                                        CopyOperationKind kind, bool /*showCompression*/,
                                        bool separateQuarantine, bool intoBackup) const {
  names.clear();
  values.clear();
  ReachedItem item;
  if (Reach(item) != 0) return false;
  const std::vector<std::string> all = ListXattrs(item.place());
  for (const std::string& name : all) {
    if (!IsXattrCopied(name, kind, intoBackup)) continue;
    if (separateQuarantine && name == Files::kQuarantineName) continue;
    if (IsResumableCopyMarker(name) && !Contains(names, SourceVolumeUUIDXattrName(false)) &&
        !IsSuspendedCopyAndHasRequiredAttributes())
      continue;
    std::vector<uint8_t> value;
    if (Files::ReadAttribute(item.place(), name, value) != kNoError) continue;
    names.push_back(name);
    values.push_back(ZvData::with(std::move(value)));
  }
  return !all.empty();
}

const TString& TQkURLInfo::QuarantineEAName() {
  static const TString& name = *new TString(Files::kQuarantineName);
  return name;
}

// -- Comparing

bool TQkURLInfo::XattrValuesEqual(const char* a, const char* b, QkStringRef name, int options) {
  TRef<QkDataRef> first;
  TRef<QkDataRef> second;
  const int32_t status = CopyExtendedAttribute(a, name, options, first);
  if (CopyExtendedAttribute(b, name, options, second) != status) return false;
  return status == kStatusNoAttribute || (status == 0 && QkEqual(first.get(), second.get()));
}

std::optional<std::set<TString>> TQkURLInfo::CopyXattrNamesForCompare(const char* path) {
  std::set<TString> names;
  for (const std::string& name : ListXattrs(path)) {
    if (IsXattrCompared(name)) names.insert(ZvString::withFileName(name));
  }
  return names.empty() ? std::nullopt : std::optional(std::move(names));
}

bool TQkURLInfo::XattrsEqual(const TQkURLInfo& other, bool) const {
  const std::optional<std::set<TString>> names = CopyXattrNamesForCompare(PathAsCStr());
  if (names != CopyXattrNamesForCompare(other.PathAsCStr())) return false;
  return !names || std::ranges::all_of(*names, [&](const TString& name) {
    return XattrValuesEqual(PathAsCStr(), other.PathAsCStr(), name.Held(), kXattrNoFollow);
  });
}

// -- Writing

int32_t TQkURLInfo::SetExtendedAttributes(const std::vector<std::string>& names,
                                          const std::vector<TRef<QkDataRef>>& values,
                                          bool removeWayfenInfo) {
  if (!PathAsCStr()) return kStatusNoPath;
  ReachedItem item;
  if (const int32_t status = Reach(item)) return status;
  const int32_t ofRemoval = removeWayfenInfo ? ::RemoveWayfenInfo(item.place()) : 0;
  if (const int32_t status = WriteAll(item.place(), names, values)) return status;
  return ofRemoval == kStatusAccessDenied ? 0 : ofRemoval;
}

int32_t TQkURLInfo::SetExtendedAttributes(const TFileDescriptor& file,
                                          const std::vector<std::string>& names,
                                          const std::vector<TRef<QkDataRef>>& values,
                                          bool removeWayfenInfo) {
  if (!file.IsOpen()) return kStatusNotOpen;
  const bool removes = removeWayfenInfo && !Contains(names, Files::kWayfenInfoName);
  const int32_t ofRemoval = removes ? RemoveWayfenInfo(file.fDescriptor) : 0;
  const int32_t status = WriteAll(file.fDescriptor, names, values);
  return status != 0 ? status : ofRemoval;
}

void TQkURLInfo::StripXAttrsNotInSet(const std::vector<std::string>& names) {
  ReachedItem item;
  if (Reach(item) != 0) return;
  for (const std::string& name : ListXattrs(item.place())) {
    if (!Contains(names, name)) Files::RemoveAttribute(item.place(), name);
  }
}
