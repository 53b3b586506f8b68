// The bytes of one storage image, read and written as big-endian numbers.
//
// A stream looks at the image through a window over one block at a time. What was written reaches
// the image when the window moves on, and always as a whole window: bytes of it that nobody wrote
// are zero.
//
// A stream belongs to one storage and to one thread at a time.
#pragma once

#include <array>
#include <cstdint>
#include <memory>

#include "platform/formats/BigEndian.h"

class IAStoreStream {
 public:
  // What the code of an exception tells: that the image ends before the bytes asked for, or that
  // nobody knows what is there.
  static constexpr int32_t kPastEndOfImage = -19;
  static constexpr int32_t kReadFailed = -36;

  IAStoreStream() = default;
  IAStoreStream(const IAStoreStream&) = delete;
  IAStoreStream& operator=(const IAStoreStream&) = delete;
  virtual ~IAStoreStream() = default;

  virtual std::unique_ptr<IAStoreStream> Clone() const = 0;
  virtual bool IsOpen() const = 0;
  virtual bool IsWritable() const = 0;
  virtual void Initialize() = 0;
  virtual void Open(bool writable) = 0;
  virtual void Flush() = 0;
  virtual uint32_t GetEOF() const = 0;
  virtual void SetEOF(uint32_t length) = 0;

  // Both answer how many bytes they moved.
  virtual uint32_t Write(uint32_t address, const uint8_t* bytes, uint32_t length) = 0;
  virtual uint32_t Read(uint32_t address, uint8_t* bytes, uint32_t length) = 0;

  // Ends the window and begins the block [address, address + length).
  void SetPosition(uint32_t address, uint32_t length);
  // Hands what was written in this window to the image.
  void MaybeFlushBuffer();

  // The image address of the next byte.
  uint64_t Position() const { return fWindowStart + static_cast<uint64_t>(fCursor - Start()); }
  // How many bytes can still be read: whatever a length or count from the image promises, no more
  // than this is there.
  uint64_t BytesLeft() const;

  uint8_t ReadUInt8() { return fCursor < fWindowEnd ? *fCursor++ : ReadPastEndOfBuffer(); }
  uint16_t ReadUInt16() { return ReadNumber<uint16_t>(); }
  uint32_t ReadUInt32() { return ReadNumber<uint32_t>(); }
  uint64_t ReadUInt64() { return ReadNumber<uint64_t>(); }
  void ReadBytes(uint8_t* bytes, size_t count);
  void ReadBufferOfUInt16(char16_t* units, size_t count);

  void WriteUInt8(uint8_t value) {
    if (fCursor == fWindowEnd) NextWindowForWriting();
    *fCursor++ = value;
    fDirty = true;
  }
  void WriteUInt16(uint16_t value) { WriteNumber(value); }
  void WriteUInt32(uint32_t value) { WriteNumber(value); }
  void WriteUInt64(uint64_t value) { WriteNumber(value); }
  void WriteBytes(const uint8_t* bytes, size_t count);
  void WriteBufferOfUInt16(const char16_t* units, size_t count) { WriteUnits(units, count); }
  void WriteBufferOfUInt16(const char* asciiText, size_t count) { WriteUnits(asciiText, count); }

 private:
  // Numbers seldom lie across the end of a window.
  template <class T>
  T ReadNumber() {
    T value = 0;
    if (Room() >= sizeof(T)) [[likely]] {
      value = LoadBigEndian<T>(fCursor);
      fCursor += sizeof(T);
    } else {
      for (size_t i = 0; i < sizeof(T); ++i) value = static_cast<T>(value << 8 | ReadUInt8());
    }
    return value;
  }
  template <class T>
  void WriteNumber(T value) {
    if (Room() >= sizeof(T)) [[likely]] {
      StoreBigEndian(fCursor, value);
      fCursor += sizeof(T);
      fDirty = true;
    } else {
      for (int shift = 8 * (sizeof(T) - 1); shift >= 0; shift -= 8) {
        WriteUInt8(static_cast<uint8_t>(value >> shift));
      }
    }
  }
  template <class Unit>
  void WriteUnits(const Unit* units, size_t count);

  uint8_t ReadPastEndOfBuffer();
  void NextWindowForWriting();

  const uint8_t* Start() const { return fBuffer.data(); }
  size_t Room() const { return static_cast<size_t>(fWindowEnd - fCursor); }

  std::array<uint8_t, 4096> fBuffer{};
  uint8_t* fCursor = fBuffer.data();
  uint8_t* fWindowEnd = fBuffer.data();
  uint32_t fWindowSize = 0;
  // Blocks may end at 2^32.
  uint64_t fWindowStart = 0;
  uint64_t fBlockEnd = 0;
  bool fDirty = false;
};
