/*
 * Both overloads end in ReadWhole, which takes the size from the open file, checks it against the
 * limit and reads that many bytes from the start.
 */
#include "platform/files/WholeFile.h"

#include "platform/files/FileStatus.h"

namespace {

template <class Bytes>
ErrorNumber ReadWhole(int descriptor, size_t limit, Bytes& bytes) {
  FileStatus status;
  if (const ErrorNumber error = Files::Status(descriptor, status)) return error;
  // Checked before the buffer is made, so a huge file costs no memory.
  if (status.size > limit) return kEFBIG;

  Bytes buffer(status.size, 0);
  size_t count = 0;
  if (const ErrorNumber error = Files::Read(
          descriptor, 0, {reinterpret_cast<uint8_t*>(buffer.data()), buffer.size()}, count))
    return error;
  // The file may have shrunk since its size was taken. The caller's bytes change only after a
  // successful read.
  buffer.resize(count);
  bytes = std::move(buffer);
  return kNoError;
}

}  // namespace

ErrorNumber Files::ReadWholeFile(const Place& place, size_t limit, std::string& bytes) {
  OpenFile file;
  if (const ErrorNumber error = OpenRegularFile(place, Access::Read, Links::Follow, file))
    return error;
  return ReadWhole(file.descriptor(), limit, bytes);
}

ErrorNumber Files::ReadWholeFile(int descriptor, size_t limit, std::vector<uint8_t>& bytes) {
  return ReadWhole(descriptor, limit, bytes);
}
