#include "Storage/IAStorage.h"

#include "Storage/IAException.h"
#include "foundation/FourCharCode.h"

uint32_t IAStorage::GetNamedBlock(std::string_view name) {
  const uint32_t id = TOC_Get(name);
  return id ? id : AllocateNamedBlock(name);
}

uint32_t IAStorage::AllocateNamedBlock(std::string_view name) {
  IAAssert(TOC_Get(name) == 0, "named blocked storage allocated", "QSNT"_4cc);
  const uint32_t id = Allocate();
  TOC_Set(name, id);
  return id;
}

IAInputBlock::IAInputBlock(IAStorage& storage, uint32_t id, IAStoreStream* stream)
    : fStream(stream ? *stream : storage.Stream()) {
  fStream.SetPosition(storage.GetReadAddress(id), storage.GetBlockSize(id));
}

IAInputBlock::IAInputBlock(IAStoreStream& stream) : fStream(stream) {
  fStream.SetPosition(0, stream.GetEOF());
}

IAOutputBlock::IAOutputBlock(IAStorage& storage, uint32_t id, uint32_t size, IAStoreStream* stream)
    : fStream(stream ? *stream : storage.Stream()) {
  const uint32_t address = storage.GetWriteAddress(id, size);  // this decides on the block's size
  fStream.SetPosition(address, storage.GetBlockSize(id));
}
