// Values to be written to an item, several in one go.
#pragma once

#include <optional>

#include "platform/files/Files.h"
#include "platform/files/ItemMarks.h"
#include "platform/files/WayfenInfo.h"
#include "platform/objects/Collections.h"

enum class ResourceKey : uint8_t;
struct ReachedItem;

class ItemChanges {
 public:
  // EINVAL when the value has the wrong type, ENOTSUP when nobody can set it. Null gives the item
  // the value that it has without anybody's doing.
  ErrorNumber add(ResourceKey key, QkTypeRef value);
  ErrorNumber add(QkDictionaryRef values);

  // Writes what it can and returns the first error.
  ErrorNumber apply(const Files::Place& place) const;
  ErrorNumber apply(const ReachedItem& item) const;

 private:
  ErrorNumber apply(const Files::Place& place, int item, const FileStatus& status) const;
  ErrorNumber applyAttributes(const Files::Place& place) const;

  struct CreationDate {
    std::optional<QkAbsoluteTime> date;  // unset: the birth time
  };
  std::optional<CreationDate> fCreated;
  std::optional<QkAbsoluteTime> fModified;
  uint8_t fMarksToChange = 0;  // flags of ItemMarks
  uint8_t fMarks = 0;
  std::optional<WayfenInfo> fWayfenInfo;
  TRef<const QkFileSecurity*> fSecurity;
  std::optional<bool> fIsImmutable;  // by the machine, as is the next one
  std::optional<bool> fIsAppendOnly;
};
