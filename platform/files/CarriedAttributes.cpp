/*
 * Gathers what a copy of an open item takes along, in one pass over its raw attribute names: the
 * item's marks, its two access lists and the ordinary attributes that the caller wants. Where the
 * volume has no attributes, the marks come from memory instead. The other functions read, set or
 * clear a folder's default access list and ask whether its volume has attributes.
 */
#include "platform/files/CarriedAttributes.h"

#include "platform/files/FileStatus.h"
#include "platform/files/MarksInMemory.h"
#include "platform/files/RawAttributes.h"

namespace Files {
namespace {

constexpr std::string_view kPrefix = "user.";

// Such volumes keep the item's marks in memory.
ErrorNumber ReadFromMemory(int item, CarriedAttributes& carried) {
  FileStatus status;
  if (const ErrorNumber error = Status(item, status)) return error;
  carried.marks = MarksInMemory::shared().get(status).marks;
  return kNoError;
}

}  // namespace

ErrorNumber ReadCarriedAttributes(int item, const std::function<bool(std::string_view)>& isWanted,
                                  CarriedAttributes& carried) {
  // Starts afresh, so nothing of an earlier item remains. After an error it may be partly filled.
  carried = {};
  std::vector<std::string> names;
  ErrorNumber error = ListRawAttributes(AttributeItem(item), names);
  // Some volumes without attributes answer with an empty list.
  if (error == kENOTSUP || (!error && names.empty())) return ReadFromMemory(item, carried);
  if (error) return error;

  // True when there is a value to use. A real failure goes into the outer `error`, which ends the
  // loop below; an attribute that has vanished is merely passed over.
  const auto read = [&](const std::string& name, std::vector<uint8_t>& value) {
    const ErrorNumber failure = ReadRawAttribute(item, name.c_str(), value);
    if (failure == kENOATTR) return false;  // removed since it was listed
    if (failure) error = failure;
    return failure == kNoError;
  };
  for (const std::string& name : names) {
    std::vector<uint8_t> value;
    if (name == kItemRecordName) {
      if (read(name, value)) carried.marks = ItemMarks::fromBytes(value);
    } else if (name == kAccessListName) {
      read(name, carried.accessList);
    } else if (name == kDefaultAccessListName) {
      read(name, carried.defaultAccessList);
    } else if (name.starts_with(kPrefix) && !name.starts_with(kOwnPrefix)) {
      std::string own = name.substr(kPrefix.size());
      // Asked before reading, so unwanted values are never fetched. "user.first" is offered as
      // "first".
      if (isWanted(own) && read(name, value))
        carried.attributes.push_back({std::move(own), std::move(value)});
    }
    if (error) return error;
  }
  return kNoError;
}

ErrorNumber WriteDefaultAccessList(int folder, const PosixAccessList& list) {
  if (!list.empty()) return WriteRawAttribute(folder, kDefaultAccessListName, list);
  // An empty list means none, so the attribute goes. It is no failure if there was nothing to
  // remove.
  const ErrorNumber error = RemoveRawAttribute(folder, kDefaultAccessListName);
  return error == kENOATTR || error == kENOTSUP ? kNoError : error;
}

// Any failure counts as no, not just a missing attribute.
bool HasDefaultAccessList(int folder) {
  size_t size = 0;
  return RawAttributeSize(AttributeItem::AtEndOfLink(DescriptorPath(folder)),
                          kDefaultAccessListName, size) == kNoError;
}

// Asks for one attribute and looks only for ENOTSUP: a folder without it still counts as yes.
bool KeepsAttributes(int folder) {
  size_t size = 0;
  // By path, since the folder may be open only to reach what is in it.
  return RawAttributeSize(AttributeItem::AtEndOfLink(DescriptorPath(folder)), kItemRecordName,
                          size) != kENOTSUP;
}

}  // namespace Files
