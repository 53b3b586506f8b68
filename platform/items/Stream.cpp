#include "platform/items/Stream.h"

#include "platform/files/Files.h"

namespace {

constexpr size_t kMaxSize = size_t{1} << 30;
constexpr size_t kChunkSize = 64 * 1024;

}  // namespace

TRef<QkReadStream*> QkReadStream::withURL(QkURLRef url) {
  if (!url || !url->isFileURL()) return nullptr;
  return TAutoRef<QkReadStream*>(new QkReadStream(url->path().get()));
}

bool QkReadStream::open() {
  using namespace Files;
  fOffset = 0;
  return OpenRegularFile(*fPath, Access::Read, Links::Follow, fFile) == kNoError;
}

std::optional<size_t> QkReadStream::read(std::span<uint8_t> buffer) {
  size_t count = 0;
  if (Files::Read(fFile.descriptor(), fOffset, buffer, count) != kNoError) return std::nullopt;
  fOffset += count;
  return count;
}

std::optional<std::vector<uint8_t>> QkReadStream::readToEnd() {
  std::vector<uint8_t> bytes;
  for (size_t size = 0; size <= kMaxSize; size += kChunkSize) {
    bytes.resize(size + kChunkSize);
    const std::optional<size_t> count = read({&bytes[size], kChunkSize});
    if (!count) return std::nullopt;
    if (*count == kChunkSize) continue;
    bytes.resize(size + *count);
    return bytes;
  }
  return std::nullopt;
}

void QkReadStream::close() {
  fFile.close();
}

TRef<QkWriteStream*> QkWriteStream::withURL(QkURLRef url) {
  if (!url || !url->isFileURL()) return nullptr;
  return TAutoRef<QkWriteStream*>(new QkWriteStream(url->path().get()));
}

bool QkWriteStream::open() {
  using namespace Files;
  fOffset = 0;
  const ErrorNumber error = Open(
      *fPath, {.access = Access::Write, .creation = Creation::New, .permissions = 0666}, fFile);
  if (error != kEEXIST) return error == kNoError;
  return OpenRegularFile(*fPath, Access::Write, Links::RefuseLast, fFile) == kNoError &&
         SetSize(fFile.descriptor(), 0) == kNoError;
}

bool QkWriteStream::write(std::span<const uint8_t> bytes) {
  if (Files::Write(fFile.descriptor(), fOffset, bytes) != kNoError) return false;
  fOffset += bytes.size();
  return true;
}

bool QkWriteStream::close() {
  return fFile.close() == kNoError;
}
