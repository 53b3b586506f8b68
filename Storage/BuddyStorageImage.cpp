// How a storage's own bookkeeping is kept in the image: docs/store-file.md.

#include <algorithm>

#include "Storage/BuddyStorage.h"
#include "Storage/IAException.h"

namespace {

constexpr uint32_t kRootId = 0;
constexpr uint32_t kBlocksInChunk = 256;  // the block table is stored in whole chunks
constexpr size_t kLongestName = 254;

uint64_t WordsInTable(uint64_t blocks) {
  return (blocks + kBlocksInChunk - 1) / kBlocksInChunk * kBlocksInChunk;
}

}  // namespace

void BuddyStorage::Initialize() {
  Stream().Initialize();
  Stream().Open(true);
  fFree.Lists()[31].Put(0);
  IAAssert(TakeAddress(kSmallestPower) == 0, "not able to allocate address zero", "QLLT"_4cc);
  IAAssert(Allocate() == kRootId, "not able to allocate sysblock id", "QLLT"_4cc);
  Commit();
}

void BuddyStorage::Commit() {
  AssertWritable();
  const uint32_t estimate = RootSizeEstimate();
  const uint32_t address = GetWriteAddressInternal(kRootId, estimate);
  const uint32_t size = GetBlockSize(kRootId);

  fWritten.Clear();
  fFree.Give(fPendingFrees);
  for (UInt32Set& list : fPendingFrees) list.Clear();

  IAStoreStream& stream = Stream();
  stream.SetPosition(address, size);
  WriteRoot();
  IAAssert(stream.Position() <= uint64_t{address} + estimate, "position out of range", "QLLT"_4cc);
  stream.Flush();

  // The header comes last: until then it leads to the image of the last commit.
  stream.SetPosition(0, kHeaderSize);
  stream.WriteUInt32(kType);
  stream.WriteUInt32(address);
  stream.WriteUInt32(size);
  stream.WriteUInt32(address);
  stream.Flush();
}

uint32_t BuddyStorage::RootSizeEstimate() const {
  uint64_t size = 8 + 4 * WordsInTable(fBlocks.size());

  size += 4;
  for (const auto* node = fNames.First(); node; node = node->Next()) {
    size += node->entry.name.size() + 5;
  }

  // Placing the root block itself may still split a free block, which puts an address into lists
  // that were empty: these count as if they held one.
  BuddyFreeLists free = fFree;
  free.Give(fPendingFrees);
  for (const UInt32Set& list : free.Lists()) {
    size += 4 + 4 * uint64_t{std::max<uint32_t>(list.Count(), 1)};
  }
  IAAssert(size <= uint64_t{1} << 31, "storage full", "QSDF"_4cc);
  return static_cast<uint32_t>(size);
}

void BuddyStorage::WriteRoot() {
  IAStoreStream& stream = Stream();
  stream.WriteUInt32(static_cast<uint32_t>(fBlocks.size()));
  stream.WriteUInt32(fFreeId);
  for (const BlockInfo info : fBlocks) stream.WriteUInt32(info.word);
  for (uint64_t i = fBlocks.size(); i < WordsInTable(fBlocks.size()); ++i) stream.WriteUInt32(0);

  stream.WriteUInt32(fNames.Count());
  for (const auto* node = fNames.First(); node; node = node->Next()) {
    const std::string& name = node->entry.name;
    IAAssert(name.size() <= kLongestName, "key too big", "QLLT"_4cc);
    stream.WriteUInt8(static_cast<uint8_t>(name.size()));
    stream.WriteBytes(reinterpret_cast<const uint8_t*>(name.data()), name.size());
    stream.WriteUInt32(node->entry.id);
  }

  for (const UInt32Set& list : fFree.Lists()) {
    stream.WriteUInt32(list.Count());
    for (const auto* node = list.First(); node; node = node->Next()) {
      stream.WriteUInt32(node->entry);
    }
  }
}

void BuddyStorage::Open(bool writable) {
  IAStoreStream& stream = Stream();
  stream.Open(writable);
  stream.SetPosition(0, kHeaderSize);
  IAAssert(stream.ReadUInt32() == kType, "not a storage image", "QSIV"_4cc);
  const uint32_t address = stream.ReadUInt32();
  const uint32_t size = stream.ReadUInt32();
  IAAssert(stream.ReadUInt32() == address, "invalid storage type bad root address", "QSIV"_4cc);

  stream.SetPosition(address, size);
  ReadBlockTable();
  ReadNames();
  // Whoever only reads needs no free space, and a damage there does not keep records from him.
  if (!writable) return;
  ReadFreeLists();
  CheckReleasedIds();
  CheckSpace();
}

void BuddyStorage::ReadBlockTable() {
  IAStoreStream& stream = Stream();
  const uint32_t count = stream.ReadUInt32();
  fFreeId = stream.ReadUInt32();
  const uint64_t words = WordsInTable(count);
  IAAssert(count > 0 && words <= stream.BytesLeft() / 4, "invalid block count", "QLLT"_4cc);
  fBlocks.resize(count);
  for (BlockInfo& info : fBlocks) info.word = stream.ReadUInt32();
  for (uint64_t i = count; i < words; ++i) stream.ReadUInt32();
}

void BuddyStorage::ReadNames() {
  IAStoreStream& stream = Stream();
  IAAssert(fNames.Count() == 0, "TOC not initialized", "QLLT"_4cc);
  for (uint32_t count = stream.ReadUInt32(); count > 0; --count) {
    std::string name(stream.ReadUInt8(), '\0');
    stream.ReadBytes(reinterpret_cast<uint8_t*>(name.data()), name.size());
    const uint32_t id = stream.ReadUInt32();
    fNames.Put({std::move(name), id});
  }
}

void BuddyStorage::ReadFreeLists() {
  IAStoreStream& stream = Stream();
  for (UInt32Set& list : fFree.Lists()) {
    for (uint32_t count = stream.ReadUInt32(); count > 0; --count) list.Put(stream.ReadUInt32());
  }
}

void BuddyStorage::CheckReleasedIds() const {
  size_t released = 0;
  for (uint32_t id = fFreeId; id != 0; id = fBlocks[id].word >> 5) {
    // A chain that is longer than the table runs in a circle.
    IAAssert(id < fBlocks.size() && fBlocks[id].Power() == 0 && ++released < fBlocks.size(),
             "invalid chain of released ids", "QSBI"_4cc);
  }
}

// Space that is both free and in use would be given to a new block, over the content of the old.
void BuddyStorage::CheckSpace() const {
  std::vector<BlockInfo> places{{kSmallestPower}};  // the storage's header
  for (const BlockInfo info : fBlocks) {
    if (info.Power() != 0) places.push_back(info);
  }
  for (unsigned power = 0; power < fFree.Lists().size(); ++power) {
    for (const auto* node = fFree.Lists()[power].First(); node; node = node->Next()) {
      IAAssert(power >= kSmallestPower && node->entry % 32 == 0, "invalid free list", "QLLT"_4cc);
      places.push_back({node->entry | power});
    }
  }
  std::sort(places.begin(), places.end(),
            [](BlockInfo a, BlockInfo b) { return a.Address() < b.Address(); });
  uint64_t end = 0;
  for (const BlockInfo place : places) {
    IAAssert(place.Address() == end, "blocks and free space do not fit", "QLLT"_4cc);
    end = place.End();
  }
  IAAssert(end == uint64_t{1} << 31, "blocks and free space do not fit", "QLLT"_4cc);
}
