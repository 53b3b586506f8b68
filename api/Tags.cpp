/*
 * Reads and sets by URL whether an item is complete, gives out label names and colours, and
 * refuses tag names. Completeness has no storage of its own: a folder is incomplete while its
 * creation date is kBusyFolderDate, a file while its type is kLockFileType. The calls by key pass
 * the complete key on to the two calls for that property, which load the item through Read and
 * report through Succeeds.
 */
#include "tamsket/Tags.h"

#include "api/Entry.h"
#include "fsaccess/items/SpecialDates.h"
#include "fsaccess/items/URLInfo.h"
#include "fsinfo/WayfenUpdate.h"
#include "platform/items/LabelColors.h"
#include "platform/items/ResourceValues.h"

constinit const QkStringRef kQkUrlIsItemCompleteKey = "kQkUrlIsItemCompleteKey"_qk;

namespace {

TRef<QkErrorRef> ErrorWith(VKStatus status) {
  if (status == kStatusOK) return nullptr;
  return ZvError::with(kQkErrorDomainOSStatus, status);
}

// Runs `access`, which returns an error or null, and hands the error over to the client.
template <class Access>
bool Succeeds(QkErrorRef* error, const Access& access) {
  if (error) *error = nullptr;
  return Entry([&] {
    TRef<QkErrorRef> failure = access();
    // Has to be noted before the detach, which leaves `failure` null.
    const bool succeeded = !failure;
    if (error) *error = failure.detach();
    return succeeded;
  });
}

// Fills `item` and `isFolder`, which count only when the answer is null. A URL that is null or of
// another type gives kStatusBadParameter before anything is looked up.
TRef<QkErrorRef> Read(QkURLRef url, TFSInfo& item, bool& isFolder) {
  const auto place = qk_cast<QkURLRef>(url);
  if (!place) return ErrorWith(kStatusBadParameter);
  uint32_t flags = 0;
  if (TRef<QkErrorRef> failure = _QkURLGetResourcePropertyFlags(place, kResourceIsDirectory, flags))
    return failure;
  isFolder = flags != 0;
  return ErrorWith(item.initialize(place, XjProperties::Skip));
}

bool FailWithTags(QkErrorRef* error) {
  return Succeeds(error, [] { return ErrorWith(kStatusNotSupported); });
}

}  // namespace

bool CopyLabelColorAndName(int16_t label, QkColor* color, QkStringRef* name) {
  return Entry([&] {
    const TRef<QkStringRef> localized = LocalizedNameOfLabel(label);
    if (!localized) return false;
    // Labels count from 1 and the table from 0, so label 1 takes entry 0. The name lookup has to
    // come first, as it turns away numbers without a label.
    if (color) *color = kLabelColors[label - 1].color;
    // The client gets a reference of its own and has to release it.
    if (name) *name = RetainQk(localized);
    return true;
  });
}

bool VK_QkURLGetItemCompleteProperty(QkURLRef url, const void** value, QkErrorRef* error) {
  if (value) *value = nullptr;
  return Succeeds(error, [&]() -> TRef<QkErrorRef> {
    TFSInfo item;
    bool isFolder = false;
    if (TRef<QkErrorRef> failure = Read(url, item, isFolder)) return failure;
    const bool isComplete = isFolder ? item.GetCreationDate() != kBusyFolderDate
                                     : item.GetType() != TQkURLInfo::kLockFileType;
    if (value) *value = QkBooleanWith(isComplete);
    return nullptr;
  });
}

bool VK_QkURLSetItemCompleteProperty(QkURLRef url, const void* value, QkErrorRef* error) {
  return Succeeds(error, [&]() -> TRef<QkErrorRef> {
    // A null value succeeds and changes nothing, without even a look at the URL.
    if (!value) return nullptr;
    // Any value that does not equal kQkBooleanTrue marks the item as incomplete.
    const bool isComplete = QkEqual(value, kQkBooleanTrue);
    TFSInfo item;
    bool isFolder = false;
    if (TRef<QkErrorRef> failure = Read(url, item, isFolder)) return failure;
    if (isFolder) {
      // The date from before the mark is not kept, so a folder that is completed counts as created
      // now.
      return ErrorWith(item.SetTimeProperty(
          kQkURLCreationDateKey, isComplete ? QkAbsoluteTimeGetCurrent() : kBusyFolderDate));
    }
    return ErrorWith(UpdateWayfenInfo(item, [&](WayfenInfo& info) {
      WayfenTypeField::Set(info, isComplete ? 0 : TQkURLInfo::kLockFileType);
    }));
  });
}

bool _VK_QkURLGetPropertyForKey(QkURLRef url, QkStringRef key, const void** value,
                                QkErrorRef* error) {
  if (QkEqual(key, kQkUrlIsItemCompleteKey))
    return VK_QkURLGetItemCompleteProperty(url, value, error);
  if (value) *value = nullptr;
  if (QkEqual(key, kQkURLTagNamesKey)) return FailWithTags(error);
  // False with a null error tells the client that the key is not handled here, as opposed to a
  // call that failed.
  if (error) *error = nullptr;
  return false;
}

bool _VK_QkURLSetPropertyForKey(QkURLRef url, QkStringRef key, const void* value,
                                QkErrorRef* error) {
  if (QkEqual(key, kQkUrlIsItemCompleteKey))
    return VK_QkURLSetItemCompleteProperty(url, value, error);
  if (QkEqual(key, kQkURLTagNamesKey)) return FailWithTags(error);
  if (error) *error = nullptr;
  return false;
}
