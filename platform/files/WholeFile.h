// Reads a small file at once. The rules of Files.h hold, but a symlink at the place is followed.
#pragma once

#include <string>
#include <vector>

#include "platform/files/Files.h"

namespace Files {

// EFBIG when it holds more bytes than the limit. It must be a regular file, see OpenRegularFile.
ErrorNumber ReadWholeFile(const Place& place, size_t limit, std::string& bytes);
// The same for a file that is open.
ErrorNumber ReadWholeFile(int descriptor, size_t limit, std::vector<uint8_t>& bytes);

}  // namespace Files
