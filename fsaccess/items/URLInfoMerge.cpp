// Whether a destination matches its source already, and which destination a source has.
#include <algorithm>
#include <cmath>

#include "foundation/PathName.h"
#include "fsaccess/items/URLInfo.h"
#include "fsaccess/volumes/VolumeInfoRecord.h"
#include "tamsket/Status.h"

// Returns 1 when this item is the newer one, -1 when `other` is, and 0 when neither is. Unless
// `exact` is set, this item's date may also match after its fraction is dropped, so 10.7 against
// 10 gives 0. The rounding is one-sided: 10 against 10.7 stays -1.
int TQkURLInfo::CheckDestinationModificationDates(const TQkURLInfo* other, bool exact) const {
  const TRef<QkDateRef> ownDate = CopyModificationDate();
  const TRef<QkDateRef> otherDate = other ? other->CopyModificationDate() : nullptr;
  // A missing date ranks below every date, and a null `other` counts as having none. Two missing
  // dates are equal.
  if (!ownDate || !otherDate) return bool(ownDate) - bool(otherDate);
  const QkAbsoluteTime own = ownDate->absoluteTime();
  const QkAbsoluteTime others = otherDate->absoluteTime();
  // A volume that keeps whole seconds must not make the source look newer.
  if (!exact && std::floor(own) == others) return 0;
  return (own > others) - (own < others);
}

// `result` carries only the order of the dates, so it can be 0 while the return value is false
// because of a size, kind or attribute.
bool TQkURLInfo::CompareForMerge(const Ptr& other, int& result, bool flag, bool exact) {
  result = CheckDestinationModificationDates(other.get(), exact);
  const auto agreeOn = [&](QkStringRef key) {
    return GetNumericalProperty(key) == other->GetNumericalProperty(key);
  };
  // The null test has to stand before agreeOn, which dereferences `other`. A null `other` gets
  // past the first test when this item has no date either.
  if (result != 0 || !other || !agreeOn(kQkURLFileSizeKey) ||
      !agreeOn(_kQkURLFileSizeOfResourceForkKey) || IsDirectory() != other->IsDirectory())
    return false;
  // Extended attributes count only between two local volumes. Elsewhere the checks above decide
  // alone.
  return !IsLocalVolume() || !other->IsLocalVolume() || XattrsEqual(*other, flag);
}

bool TQkURLInfo::CanPreserveDatesExactly(const Ptr& source, const Ptr& destination) {
  constexpr uint16_t kExactIdentifier = 25461;  // "cu"
  constexpr uint16_t kExactSignature = 16964;   // "BD"
  VolumeInfoRecord to;
  destination->GetVolumeInfoRecord(to);
  const bool isLocal = to.flags & VolumeInfoRecord::kIsLocal;
  // Such a destination is enough by itself, so the source's volume is not even asked.
  if (isLocal && to.filesystemID == kExactIdentifier && to.signature == kExactSignature)
    return true;
  VolumeInfoRecord from;
  source->GetVolumeInfoRecord(from);
  if (!isLocal && from.flags & VolumeInfoRecord::kIsLocal) return false;
  return from.signature == to.signature && from.filesystemID == to.filesystemID;
}

bool TQkURLInfo::FileSystemRepresentationRelativeToSource(const TString& sourceRoot,
                                                          TString& relative) const {
  const TString path = FileSystemRepresentation(URL(), true);
  const bool beginsWithRoot = !sourceRoot.IsEmpty() && path.BeginsWith(sourceRoot);
  const TString rest = path.SubStringFrom(sourceRoot.Length());
  // A common beginning is not enough: "/a/bc" begins with "/a/b", but the rest "c" starts no new
  // name. A root that ends with a slash has already closed its last name.
  const bool isInside =
      beginsWithRoot && (rest.IsEmpty() || rest.BeginsWith("/"_qk) || sourceRoot.EndsWith("/"_qk));
  relative = isInside ? rest : TString();
  return isInside;
}

// Any failure gives kStatusNoPath and a null `out`, whatever the cause was.
int32_t TQkURLInfo::CreateQkURLInfoWithFileSystemRepresentationRelativeToBase(
    const TString& relative, const TString& base, Ptr& out) const {
  // No separator is put between the two strings, so `relative` brings its own slash, as in "base"
  // and "/file".
  const TRef<ZvURL*> url =
      PathAsCStr() ? ZvURL::fileURL(AppendPath(Path(), base + relative).Held(), true) : nullptr;
  auto item = std::make_shared<TQkURLInfo>();
  // The root has a slash but no name, so it counts as 0. "/a" is then one level below it, just as
  // "/x/a" is one below "/x".
  const auto depthOf = [](const TString& path) {
    return path == "/"_qk ? 0 : std::ranges::count(path.Utf8(), '/');
  };
  // From "/x" to "/x/base/file" this is 3 - 1, so two names lie below this item's own route.
  const auto names = static_cast<size_t>(url ? depthOf(url->path()) - depthOf(Path()) : 0);
  const bool isThere = url && item->Initialize(Route().below(names), url.get(), true, true) == 0;
  out = isThere ? std::move(item) : nullptr;
  return isThere ? 0 : kStatusNoPath;
}
