/*
 * Stores an application's categories as a metadata attribute of its item and reads them back, and
 * gives display names to two places that are no items. Reading is lenient, since anything but an
 * array of strings counts as no categories, while writing refuses such an array.
 */
#include "platform/types/Applications.h"

#include <algorithm>

#include "platform/files/FileStatus.h"
#include "platform/files/Files.h"
#include "platform/items/MetadataAttributes.h"

namespace {

ZvString* const kCategoriesAttribute = "kPwItemApplicationCategories"_qk;

bool HoldsOnlyStrings(const QkArray& array) {
  return std::ranges::all_of(
      array, [](const TRef<ZvObject*>& object) { return object->typeID() == kQkTypeString; });
}

}  // namespace

ErrorNumber _XjCopyApplicationCategories(QkURLRef url, TRef<QkArrayRef>& categories) {
  const TRef<ZvString*> path = FileSystemPathOf(url);
  if (!path) return kEINVAL;
  FileStatus status;
  // Asked first so that an item whose status cannot be had gives an error, and not an empty list.
  if (const ErrorNumber error = Files::Status(*path, status)) return error;

  const TRef<ZvObject*> stored = _PwItemCopyExAttrWithURL(url, kCategoriesAttribute);
  // Gives null for a null pointer as well as for an object of another type, so both end as the
  // empty array.
  const auto* const array = dynamic_cast<QkArrayRef>(stored.get());
  categories = array && HoldsOnlyStrings(*array) ? array : ZvArray::with({}).get();
  return kNoError;
}

ErrorNumber _XjSetApplicationCategories(QkURLRef url, QkArrayRef categories) {
  // Must come before the check of the strings, which dereferences the array.
  if (!categories || categories->count() == 0)
    return _PwItemRemoveAttributesWithURL(url, ZvArray::with({kCategoriesAttribute}).get());
  if (!HoldsOnlyStrings(*categories)) return kEINVAL;
  const TRef<ZvMutableDictionary*> values = ZvMutableDictionary::withCapacity(1);
  values->setObject(categories->copy().get(), kCategoriesAttribute);
  return _PwItemSetAttributesWithURL(url, values.get());
}

ZvString* XjDisplayNameForCanonicalName(QkStringRef name) {
  if (QkEqual(name, kXjRemoteDiscRootCanonicalName)) return "Remote Disc"_qk;
  if (QkEqual(name, kXjMeetingRoomCanonicalName)) return "Meeting Room"_qk;
  return nullptr;
}
