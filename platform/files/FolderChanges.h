// Everything that changes what a folder holds: items are made, linked, renamed and removed here.
// The rules of Files.h hold.
#pragma once

#include <string>

#include "platform/files/Files.h"

class OpenFileList;

namespace Files {

// -- Making

// With a security object the folder gets that in place of the permissions, as a new file does.
ErrorNumber MakeFolder(const Place& place, mode_t permissions,
                       const QkFileSecurity* security = nullptr);
ErrorNumber MakeLink(const Place& place, const std::string& target);
ErrorNumber MakePipe(const Place& place, mode_t permissions);
ErrorNumber MakeSocket(const Place& place, mode_t permissions);
ErrorNumber MakeHardLink(const Place& item, const Place& place);

// The whole target, however long.
ErrorNumber ReadLink(const Place& place, std::string& target);

// -- Renaming

// Replaces what stands at the new place.
ErrorNumber Rename(const Place& from, const Place& to);

// EEXIST when anything stands at the new place, whoever put it there and when. Only another
// spelling of the item's own name, on a volume that ignores case, is no obstacle.
ErrorNumber RenameWithoutReplacing(const Place& from, const Place& to);

// -- Removing

// Whether the user's lock of the item itself is an obstacle. That of its folder always is.
enum class UserLock : uint8_t { Respect, Ignore };

// Anything but a folder.
ErrorNumber Remove(const Place& place, UserLock lock = UserLock::Respect);
// A folder that is empty.
ErrorNumber RemoveFolder(const Place& place);
// EBUSY while any process has the file open, as far as this user can tell.
ErrorNumber RemoveUnlessOpen(const Place& place, UserLock lock = UserLock::Respect);
// For many files in a row, which then share the readings of the list.
ErrorNumber RemoveUnlessOpen(const Place& place, UserLock lock, OpenFileList& openFiles);

}  // namespace Files
