#include "platform/files/WholeFile.h"

#include "platform/files/FileStatus.h"

ErrorNumber Files::ReadWholeFile(const Place& place, size_t limit, std::string& bytes) {
  OpenFile file;
  if (const ErrorNumber error = OpenRegularFile(place, Access::Read, Links::Follow, file))
    return error;
  FileStatus status;
  if (const ErrorNumber error = Status(file.descriptor(), status)) return error;
  if (status.size > limit) return kEFBIG;

  std::string buffer(status.size, '\0');
  size_t count = 0;
  if (const ErrorNumber error = Read(
          file.descriptor(), 0, {reinterpret_cast<uint8_t*>(buffer.data()), buffer.size()}, count))
    return error;
  buffer.resize(count);
  bytes = std::move(buffer);
  return kNoError;
}
