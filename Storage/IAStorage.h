// Numbered blocks in the byte space of a stream, and names for the few that others start from.
//
// A block has no place until it is written, and gets another one when it is written again after a
// commit: until the next commit the image can be read as it was at the last one.
//
// A storage belongs to one thread at a time. After an exception it may only be deleted.
#pragma once

#include <cstdint>
#include <memory>
#include <string_view>

#include "Storage/IAStoreStream.h"

class IAStorage {
 public:
  IAStorage(std::unique_ptr<IAStoreStream> stream, uint32_t type)
      : fStream(std::move(stream)), fType(type) {}
  IAStorage(const IAStorage&) = delete;
  IAStorage& operator=(const IAStorage&) = delete;
  virtual ~IAStorage() = default;

  IAStoreStream& Stream() const { return *fStream; }
  uint32_t Type() const { return fType; }  // a four-character code

  // One of the two comes before everything else: a new, empty image, or the one in the stream. An
  // image that was opened to be read needs no sound free space; it has none.
  virtual void Initialize() = 0;
  virtual void Open(bool writable) = 0;
  virtual void Commit() = 0;

  virtual uint32_t Allocate() = 0;
  virtual void Deallocate(uint32_t id) = 0;

  virtual void TOC_Set(std::string_view name, uint32_t id) = 0;
  virtual uint32_t TOC_Get(std::string_view name) = 0;  // 0 when absent
  virtual bool TOC_Remove(std::string_view name) = 0;

  virtual uint32_t TotalSpace() = 0;
  virtual uint32_t FreeSpace() = 0;  // of the image as long as it is
  // Moves the last blocks into free space before them.
  virtual void Compact() = 0;
  // Puts zeros in the place of what released blocks held.
  virtual void ClearFreeSpace() = 0;
  virtual void PrintFreeList() {}

  virtual uint32_t GetReadAddress(uint32_t id) = 0;
  // Where a new content of that size is to be written.
  virtual uint32_t GetWriteAddress(uint32_t id, uint32_t size) = 0;
  virtual uint32_t GetBlockSize(uint32_t id) = 0;  // 1 for a block without a place

  // The block of a name, and a new one where there is none.
  uint32_t GetNamedBlock(std::string_view name);
  uint32_t AllocateNamedBlock(std::string_view name);

 private:
  std::unique_ptr<IAStoreStream> fStream;
  uint32_t fType;
};

std::unique_ptr<IAStorage> IAMakeStorage(std::unique_ptr<IAStoreStream> stream);

// The content of one block, from its first byte. A stream works on one block at a time: its own,
// or the storage's where none is given.
class IAInputBlock {
 public:
  IAInputBlock(IAStorage& storage, uint32_t id, IAStoreStream* stream = nullptr);
  explicit IAInputBlock(IAStoreStream& stream);  // all of it as one block
  IAStoreStream* operator->() const { return &fStream; }

 private:
  IAStoreStream& fStream;
};

class IAOutputBlock {
 public:
  IAOutputBlock(IAStorage& storage, uint32_t id, uint32_t size, IAStoreStream* stream = nullptr);
  IAStoreStream* operator->() const { return &fStream; }
  // Ends the block. Not done by a destructor, because it may fail.
  void Finish() { fStream.MaybeFlushBuffer(); }

 private:
  IAStoreStream& fStream;
};
