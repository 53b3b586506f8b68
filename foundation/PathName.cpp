#include "foundation/PathName.h"

#include <algorithm>

namespace {

TString Replace(const TString& name, char16_t from, char16_t to) {
  constexpr size_t kTooLong = 1024;
  if (name.IndexOf(from) < 0 || name.Utf8().size() >= kTooLong) return name;
  std::u16string units = name.Held()->characters(name.Held()->fullRange());
  std::replace(units.begin(), units.end(), from, to);
  return ZvString::withCharacters(units);
}

// The units from start to end, exactly.
TString Slice(const TString& text, int64_t start, int64_t end) {
  if (start == 0 && end == text.Length()) return text;
  return text.Held()->substring({static_cast<size_t>(start), static_cast<size_t>(end - start)});
}

}  // namespace

TPathName::TPathName(const TString& path, char16_t separator) {
  for (int64_t start = 0; start < path.Length();) {
    int64_t end = path.IndexOf(separator, start);
    if (end < 0) end = path.Length();
    const TString component = Slice(path, start, end);
    start = end + 1;
    if (component == "..") {
      if (!empty()) pop_back();
    } else if (!component.IsEmpty() && component != ".") {
      push_back(component);
    }
  }
}

int32_t TPathName::FullPath(const TString& volumeName, TString& out, char16_t separator) const {
  std::vector<TString> names(begin(), end());
  if (separator == u':') {
    std::transform(names.begin(), names.end(), names.begin(), ColonsToSlashes);
    if (!names.empty() && names.front() == VolumesDirectory()) {
      names.erase(names.begin());  // the next name is a volume's
    } else {
      names.insert(names.begin(), volumeName);
    }
  }
  out = TString::ConcatWithSeparator(names, ZvString::withCharacters({&separator, 1}));
  return 0;
}

TString ApplySeparatorOptions(PathSeparatorOptions options, const TString& path) {
  TString result = path;
  if ((options & kEnsureLeadingSeparator) && !result.BeginsWith("/"_qk)) {
    result = TString("/"_qk) + result;
  }
  if ((options & kEnsureTrailingSeparator) && !result.EndsWith("/"_qk)) {
    result = result + "/"_qk;
  }
  int64_t start = 0;
  int64_t end = result.Length();
  if ((options & kStripLeadingSeparators) && !(options & kEnsureLeadingSeparator)) {
    while (start < end && result.GetUniChar(start) == u'/') ++start;
  }
  if ((options & kStripTrailingSeparators) && !(options & kEnsureTrailingSeparator)) {
    while (end > start && result.GetUniChar(end - 1) == u'/') --end;
  }
  return Slice(result, start, end);
}

TString AppendPath(const TString& base, const TString& tail) {
  if (base.IsEmpty() || tail.IsEmpty() || base.EndsWith("/"_qk)) return base + tail;
  return TString::ConcatWithSeparator({base, tail}, "/"_qk);
}

std::optional<TString> RemovePrefixPathOpt(const TString& prefix, const TString& path,
                                           PathSeparatorOptions options) {
  if (path.IsEmpty() && !prefix.IsEmpty()) return std::nullopt;
  const TString folder =
      ApplySeparatorOptions(kEnsureLeadingSeparator | kEnsureTrailingSeparator, prefix);
  const TString whole = ApplySeparatorOptions(kEnsureLeadingSeparator, path);
  if (!whole.BeginsWith(folder)) return std::nullopt;
  return ApplySeparatorOptions(options, Slice(whole, folder.Length(), whole.Length()));
}

TString RemovePrefixPath(const TString& prefix, const TString& path, PathSeparatorOptions options) {
  return RemovePrefixPathOpt(prefix, path, options).value_or(TString());
}

TString DropLastPathComponent(const TString& path, PathSeparatorOptions options) {
  if (path.IsEmpty()) return path;
  return ApplySeparatorOptions(options, path.Held()->deletingLastPathComponent());
}

TString SlashesToColons(const TString& name) {
  return Replace(name, u'/', u':');
}
TString ColonsToSlashes(const TString& name) {
  return Replace(name, u':', u'/');
}

TString FileSuffix(const TString& path) {
  const TString extension = path.Held()->pathExtension();
  return extension.IsEmpty() ? extension : TString("."_qk) + extension;
}
