/*
 * Collects new values for an item's properties and then applies them together. Adding checks the
 * type of each value and notes what is to change; nothing touches the disk until apply. There the
 * locks that must go are taken off first, then security, attributes and the modification date are
 * set, and the wanted locks come last. What was not asked for keeps its present value.
 */
#include "platform/items/ItemChanges.h"

#include <algorithm>
#include <cmath>

#include "platform/files/FileDates.h"
#include "platform/files/FileSecurity.h"
#include "platform/files/ItemAttributes.h"
#include "platform/files/MachineLocks.h"
#include "platform/items/ItemRoute.h"
#include "platform/items/ResourceKeys.h"

namespace {

// Far more than any volume can hold, and no trouble to calculate with.
constexpr QkAbsoluteTime kFarthestTime = 1e12;

template <class T>
const T* As(QkTypeRef value) {
  return dynamic_cast<const T*>(value);
}

}  // namespace

ErrorNumber ItemChanges::add(ResourceKey key, QkTypeRef value) {
  // The null object and a null pointer mean the same below: a reset to the default, where the key
  // has one.
  if (value == kQkNull) value = nullptr;
  const auto* const date = As<QkDate>(value);
  const auto* const number = As<QkNumber>(value);
  // Written as a negation so that NaN, for which each comparison is false, is refused too.
  if (date && !(std::abs(date->absoluteTime()) < kFarthestTime)) return kEINVAL;

  const auto mark = [&](ItemMarks::Flag flag) {
    if (value && !number) return kEINVAL;
    // Two sets of bits are kept, so that "make it false" differs from "leave it alone". A null
    // value counts as false.
    fMarksToChange |= flag;
    if (number && number->boolValue()) fMarks |= flag;
    return kNoError;
  };
  const auto lock = [&](std::optional<bool>& isLocked) {
    if (value && !number) return kEINVAL;
    // An optional without a value means that the lock was not mentioned, and apply then keeps the
    // item's own.
    isLocked = number && number->boolValue();
    return kNoError;
  };

  switch (key) {
    case ResourceKey::CreationDate:
      if (value && !date) return kEINVAL;
      // A null creation date is a change too: the empty entry makes applyAttributes remove the
      // date noted in the marks.
      fCreated.emplace();
      if (date) fCreated->date = date->absoluteTime();
      return kNoError;
    case ResourceKey::ContentModificationDate:
      if (value && !date) return kEINVAL;
      // A null modification date is accepted but changes nothing.
      if (date) fModified = date->absoluteTime();
      return kNoError;

    case ResourceKey::IsHidden:
      return mark(ItemMarks::kHidden);
    case ResourceKey::HasHiddenExtension:
      return mark(ItemMarks::kHiddenExtension);
    case ResourceKey::IsUserImmutable:
      return mark(ItemMarks::kUserLocked);
    case ResourceKey::IsUserAppend:
      return mark(ItemMarks::kUserAppendOnly);
    case ResourceKey::IsSystemImmutable:
      return lock(fIsImmutable);
    case ResourceKey::IsSystemAppend:
      return lock(fIsAppendOnly);

    case ResourceKey::WayfenInformation: {
      const auto* const data = As<QkData>(value);
      WayfenInfo info = {};
      // The length must match exactly; null gives an info of zeros.
      if (value && (!data || data->length() != info.size())) return kEINVAL;
      if (data) std::ranges::copy(data->bytes(), info.begin());
      fWayfenInfo = info;
      return kNoError;
    }
    case ResourceKey::FileSecurity: {
      const auto* const security = As<QkFileSecurity>(value);
      // Unlike the other keys, this one has no default to go back to, so null is refused.
      if (!security) return kEINVAL;
      fSecurity = security;
      return kNoError;
    }
    default:
      return kENOTSUP;
  }
}

ErrorNumber ItemChanges::add(QkDictionaryRef values) {
  for (const auto& [key, value] : *values) {
    // The cast below is unchecked, so the type must be known first.
    if (key->typeID() != kQkTypeString) return kEINVAL;
    const ResourceKey name = ResourceKeyNamed(static_cast<QkStringRef>(key.get()));
    // Stops at the first bad value; those added before it stay noted.
    if (const ErrorNumber error = add(name, value.get())) return error;
  }
  return kNoError;
}

ErrorNumber ItemChanges::apply(const Files::Place& place) const {
  OpenFile item;
  FileStatus status;
  ErrorNumber error = Files::Open(place, {.access = Files::Access::Watch}, item);
  // Asked of the open descriptor, so that the status is that of the very item that was opened.
  if (!error) error = Files::Status(item.descriptor(), status);
  return error ? error : apply(place, item.descriptor(), status);
}

ErrorNumber ItemChanges::apply(const ReachedItem& item) const {
  return apply(item.place(), item.item.descriptor(), item.status);
}

ErrorNumber ItemChanges::apply(const Files::Place& place, int item,
                               const FileStatus& status) const {
  // A locked item takes nothing else. What is to be locked is locked last.
  const MachineLocks locks = {fIsImmutable.value_or(status.isImmutable),
                              fIsAppendOnly.value_or(status.isAppendOnly)};
  // Only takes locks off, never adds one. An immutable item that is to be append-only instead goes
  // from {true, false} to {false, false} here and to {false, true} at the end. A lock that is to
  // stay is not lifted in between.
  const MachineLocks unlocked = {status.isImmutable && locks.isImmutable,
                                 status.isAppendOnly && locks.isAppendOnly};
  // Nothing has been changed yet besides the locks, so a failure ends the work here.
  if (const ErrorNumber error = Files::SetMachineLocks(place, unlocked)) return error;

  ErrorNumber first = kNoError;
  // From here on a failed step does not stop the others; the caller learns of the first error.
  const auto note = [&](ErrorNumber error) {
    if (first == kNoError) first = error;
  };
  if (fSecurity) note(Files::ApplySecurity(item, status, *fSecurity));
  note(applyAttributes(place));
  // Unless it is the date that the item has: a date object tells less than the disk.
  if (fModified && *fModified != AbsoluteTimeOf(status.modified))
    note(Files::SetTimes(place, status.accessed, FileTimeOf(*fModified)));
  // Reached after failures as well, so an item unlocked for the changes still gets its wanted
  // locks.
  note(Files::SetMachineLocks(place, locks));
  return first;
}

ErrorNumber ItemChanges::applyAttributes(const Files::Place& place) const {
  FileStatus status;
  // Read anew, because the locks and the security may have changed since the caller's status was
  // taken.
  if (const ErrorNumber error = Files::Status(place, status)) return error;
  const ItemAttributes attributes = Files::ReadItemAttributes(place, status);

  WayfenInfo info = fWayfenInfo.value_or(attributes.wayfenInfo);
  // True when the hidden mark is to change and its new value is false. The Wayfen information has
  // an invisible flag of its own, which would otherwise survive the cleared mark. Hiding an item
  // sets only the mark.
  const bool becomesVisible = fMarksToChange & ~fMarks & ItemMarks::kHidden;
  if (becomesVisible)
    SetWayfenFlags(info, WayfenFlags(info) & static_cast<uint16_t>(~kWayfenIsInvisible));
  if (info != attributes.wayfenInfo) {
    if (const ErrorNumber error = Files::WriteWayfenInfo(place, status, info)) return error;
  }

  ItemMarks marks = attributes.marks;
  // With flags 0101, changes 0011 and new values 0010, the first part keeps 0100 and the result is
  // 0110.
  marks.flags = static_cast<uint8_t>((marks.flags & ~fMarksToChange) | fMarks);
  // Assigns an empty date as well, which removes the one in the marks.
  if (fCreated) marks.created = fCreated->date;
  // The birth time needs no mark.
  if (status.born && marks.created == AbsoluteTimeOf(*status.born)) marks.created.reset();
  // Marks that come out as they were are not written, so repeating a change leaves them untouched
  // on the disk.
  return marks == attributes.marks ? kNoError : Files::WriteItemMarks(place, status, marks);
}
