#include "Storage/IAStoreStream.h"

#include <algorithm>
#include <cstring>

#include "Storage/IAException.h"
#include "foundation/FourCharCode.h"

void IAStoreStream::SetPosition(uint32_t address, uint32_t length) {
  MaybeFlushBuffer();
  fCursor = fWindowEnd = fBuffer.data();
  fWindowStart = address;
  fBlockEnd = uint64_t{address} + length;
  fWindowSize = std::min<uint32_t>(length, fBuffer.size());
}

void IAStoreStream::MaybeFlushBuffer() {
  if (!fDirty) return;
  IAAssert(fWindowStart + fWindowSize <= fBlockEnd, "not past the blockend", "QSPB"_4cc);
  std::fill(fCursor, fWindowEnd, 0);  // the buffer may hold records that are removed by now
  const uint32_t address = static_cast<uint32_t>(fWindowStart);
  IAAssert(Write(address, fBuffer.data(), fWindowSize) == fWindowSize, "short write", "QSFu"_4cc);
  fDirty = false;
}

uint64_t IAStoreStream::BytesLeft() const {
  const uint64_t end = std::min<uint64_t>(fBlockEnd, GetEOF());
  return end - std::min(end, Position());
}

uint8_t IAStoreStream::ReadPastEndOfBuffer() {
  fWindowStart += static_cast<uint64_t>(fWindowEnd - fBuffer.data());
  fCursor = fWindowEnd = fBuffer.data();
  IAAssert(fWindowStart < fBlockEnd, "buffer position passed blockEnd", "QSPB"_4cc);

  const uint32_t size =
      static_cast<uint32_t>(std::min<uint64_t>(fWindowSize, fBlockEnd - fWindowStart));
  const uint32_t count = Read(static_cast<uint32_t>(fWindowStart), fBuffer.data(), size);
  IAAssert(count > 0, "passed EOF", "QSEo"_4cc);
  fWindowEnd = fBuffer.data() + count;
  return *fCursor++;
}

void IAStoreStream::NextWindowForWriting() {
  MaybeFlushBuffer();
  fWindowStart += static_cast<uint64_t>(fWindowEnd - fBuffer.data());
  fCursor = fBuffer.data();
  fWindowEnd = fBuffer.data() + fWindowSize;
  IAAssert(fWindowSize > 0, "not past the blockend", "QSPB"_4cc);
}

void IAStoreStream::ReadBytes(uint8_t* bytes, size_t count) {
  while (count > 0) {
    const size_t piece = std::min(count, Room());
    if (piece == 0) {
      *bytes++ = ReadPastEndOfBuffer();
      --count;
      continue;
    }
    std::memcpy(bytes, fCursor, piece);
    fCursor += piece;
    bytes += piece;
    count -= piece;
  }
}

void IAStoreStream::ReadBufferOfUInt16(char16_t* units, size_t count) {
  while (count > 0) {
    const size_t inWindow = std::min(count, Room() / sizeof *units);
    for (size_t i = 0; i < inWindow; ++i) {
      units[i] = LoadBigEndian<uint16_t>(fCursor + i * sizeof *units);
    }
    fCursor += inWindow * sizeof *units;
    units += inWindow;
    count -= inWindow;
    if (count > 0) {
      *units++ = ReadUInt16();
      --count;
    }
  }
}

void IAStoreStream::WriteBytes(const uint8_t* bytes, size_t count) {
  while (count > 0) {
    if (fCursor == fWindowEnd) NextWindowForWriting();
    const size_t piece = std::min(count, Room());
    std::memcpy(fCursor, bytes, piece);
    fCursor += piece;
    fDirty = true;
    bytes += piece;
    count -= piece;
  }
}

template <class Unit>
void IAStoreStream::WriteUnits(const Unit* units, size_t count) {
  while (count > 0) {
    const size_t inWindow = std::min(count, Room() / sizeof(uint16_t));
    for (size_t i = 0; i < inWindow; ++i) {
      StoreBigEndian(fCursor + i * sizeof(uint16_t), static_cast<uint16_t>(units[i]));
    }
    fCursor += inWindow * sizeof(uint16_t);
    fDirty = fDirty || inWindow > 0;
    units += inWindow;
    count -= inWindow;
    if (count > 0) {
      WriteUInt16(static_cast<uint16_t>(*units++));
      --count;
    }
  }
}
template void IAStoreStream::WriteUnits(const char16_t* units, size_t count);
template void IAStoreStream::WriteUnits(const char* units, size_t count);
