#include "platform/files/ItemAttributes.h"

#include <sys/stat.h>

#include <algorithm>

#include "platform/files/FileSecurity.h"
#include "platform/files/ForkStore.h"
#include "platform/files/MarksInMemory.h"
#include "platform/files/RawAttributes.h"
#include "tamsket/Sources.h"

namespace Files {
namespace {

constexpr char kRawWayfenInfoName[] = "user.com.corvell.WayfenInfo";

ErrorNumber WriteOrRemove(const Place& place, const FileStatus& status, const char* name,
                          std::span<const uint8_t> value) {
  const AttributeItem item(place);
  return WhileWritable(place, status, [&] {
    if (!value.empty()) return WriteRawAttribute(item, name, value);
    const ErrorNumber error = RemoveRawAttribute(item, name);
    return error == kENOATTR ? kNoError : error;
  });
}

ErrorNumber StatusOf(const AttributeItem& item, FileStatus& status) {
  return item.descriptor() >= 0 ? Status(item.descriptor(), status) : Status(item.path(), status);
}

}  // namespace

ErrorNumber WhileWritable(const Place& place, const FileStatus& status,
                          const std::function<ErrorNumber()>& write) {
  const ErrorNumber refused = write();
  if (refused != kEACCES || status.permissions & S_IWUSR) return refused;
  const TRef<QkFileSecurity*> security = QkFileSecurity::make();
  security->mode = status.permissions | S_IWUSR;
  if (ApplySecurity(place, *security) != kNoError) return refused;
  const ErrorNumber error = write();
  security->mode = status.permissions;
  const ErrorNumber late = ApplySecurity(place, *security);
  return error ? error : late;
}

ItemAttributes ReadItemAttributes(const Place& place, const FileStatus& status) {
  ItemAttributes found;
  std::vector<std::string> names;
  ListRawAttributes(place, names);
  if (names.empty()) {
    const MarksInMemory::Marks marks = MarksInMemory::shared().get(status);
    found.marks = marks.marks;
    found.wayfenInfo = marks.wayfenInfo;
    return found;
  }
  const AttributeItem item(place);
  std::vector<uint8_t> value;
  for (const std::string& name : names) {
    if (name == kItemRecordName) {
      if (ReadRawAttribute(item, kItemRecordName, value) == kNoError)
        found.marks = ItemMarks::fromBytes(value);
    } else if (name == kRawWayfenInfoName) {
      if (ReadRawAttribute(item, kRawWayfenInfoName, value) == kNoError &&
          value.size() == found.wayfenInfo.size())
        std::ranges::copy(value, found.wayfenInfo.begin());
    } else if (name == ForkStore::kRawName) {
      size_t size = 0;
      ForkStore::Size(item, size);
      found.forkSize = size;
    } else if (name == kAccessListName) {
      found.hasAccessList = true;
    } else if (name == tamsket::kDatalessAttribute) {
      found.isDataless = true;
    }
    found.hasOthers |= name.starts_with("user.") && !name.starts_with(kOwnPrefix);
  }
  return found;
}

ErrorNumber ReadItemMarks(const AttributeItem& item, ItemMarks& marks) {
  std::vector<uint8_t> value;
  const ErrorNumber error = ReadRawAttribute(item, kItemRecordName, value);
  FileStatus status;
  const bool isInMemory = error == kENOTSUP && StatusOf(item, status) == kNoError;
  marks = isInMemory ? MarksInMemory::shared().get(status).marks : ItemMarks::fromBytes(value);
  return error == kEIO || error == kENOMEM ? error : kNoError;
}

ErrorNumber WriteItemMarks(const Place& place, const FileStatus& status, const ItemMarks& marks) {
  const ErrorNumber error = WriteOrRemove(place, status, kItemRecordName, marks.bytes());
  if (error != kENOTSUP) return error;
  MarksInMemory::shared().set(status, marks);
  return kNoError;
}

ErrorNumber WriteItemMarks(int item, const ItemMarks& marks) {
  const std::vector<uint8_t> bytes = marks.bytes();
  const ErrorNumber error = bytes.empty() ? RemoveRawAttribute(item, kItemRecordName)
                                          : WriteRawAttribute(item, kItemRecordName, bytes);
  if (error == kENOATTR) return kNoError;
  FileStatus status;
  if (error != kENOTSUP || Status(item, status) != kNoError) return error;
  MarksInMemory::shared().set(status, marks);
  return kNoError;
}

ErrorNumber WriteWayfenInfo(const Place& place, const FileStatus& status, const WayfenInfo& info) {
  const bool isEmpty = info == WayfenInfo();
  const ErrorNumber error =
      WriteOrRemove(place, status, kRawWayfenInfoName, isEmpty ? std::span<const uint8_t>() : info);
  if (error != kENOTSUP) return error;
  MarksInMemory::shared().set(status, info);
  return kNoError;
}

ErrorNumber ChangeWayfenInfo(const Place& place, const std::function<void(WayfenInfo&)>& change) {
  FileStatus status;
  if (const ErrorNumber error = Status(place, status)) return error;

  WayfenInfo old = {};
  std::vector<uint8_t> bytes;
  const ErrorNumber error = ReadRawAttribute(place, kRawWayfenInfoName, bytes);
  if (error == kENOTSUP) {
    old = MarksInMemory::shared().get(status).wayfenInfo;
  } else if (error != kNoError && error != kENOATTR) {
    return error;
  } else if (bytes.size() == old.size()) {
    std::ranges::copy(bytes, old.begin());
  }

  WayfenInfo info = old;
  change(info);
  return info == old ? kNoError : WriteWayfenInfo(place, status, info);
}

ErrorNumber RemoveWayfenInfo(const AttributeItem& item) {
  const ErrorNumber error = RemoveRawAttribute(item, kRawWayfenInfoName);
  FileStatus status;
  if (error != kENOTSUP || StatusOf(item, status) != kNoError ||
      MarksInMemory::shared().get(status).wayfenInfo == WayfenInfo())
    return error;
  MarksInMemory::shared().set(status, WayfenInfo());
  return kNoError;
}

}  // namespace Files
