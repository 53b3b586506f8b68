/*
 * Reads the marks of an item, or of the folder around it, and answers EPERM when one of the locks
 * that matter for the change is set. A failure to read them is passed on as it is.
 */
#include "platform/files/UserLocks.h"

#include "platform/files/ItemAttributes.h"

namespace Files {
namespace {

constexpr uint8_t kAnyLock = ItemMarks::kUserLocked | ItemMarks::kUserAppendOnly;

ErrorNumber Check(const AttributeItem& item, uint8_t locks) {
  ItemMarks marks;
  if (const ErrorNumber error = ReadItemMarks(item, marks)) return error;
  return marks.flags & locks ? kEPERM : kNoError;
}

// For "/x/a" this is "/x/."; for a bare "a", where rfind finds nothing and npos + 1 wraps to 0, it
// is ".".
AttributeItem FolderOf(const Place& place) {
  const std::string path = AttributeItem(place).path();
  return path.substr(0, path.rfind('/') + 1) + ".";
}

}  // namespace

ErrorNumber CheckMayChange(const AttributeItem& item) {
  return Check(item, kAnyLock);
}

ErrorNumber CheckMayAdd(const Place& place) {
  return Check(FolderOf(place), ItemMarks::kUserLocked);
}

ErrorNumber CheckFolderMayLose(const Place& place) {
  return Check(FolderOf(place), kAnyLock);
}

ErrorNumber CheckMayTake(const Place& place) {
  const ErrorNumber error = CheckMayChange(place);
  return error ? error : CheckFolderMayLose(place);
}

}  // namespace Files
