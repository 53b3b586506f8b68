/*
 * Keeps ids apart from places: an id is handed out without a place, gets one with its first write
 * address, and may get another with a later one. Places handed out since the last commit are in
 * fWritten and can be reused as soon as they are freed. Older ones wait in fPendingFrees until the
 * next commit, because the image of the last commit still uses them.
 */
#include "Storage/BuddyStorage.h"

#include <algorithm>
#include <bit>

#include "Storage/IAException.h"

std::unique_ptr<IAStorage> IAMakeStorage(std::unique_ptr<IAStoreStream> stream) {
  return std::make_unique<BuddyStorage>(std::move(stream));
}

void BuddyStorage::AssertOpen() {
  IAAssert(Stream().IsOpen(), "storage not open", "QSNO"_4cc);
}

void BuddyStorage::AssertWritable() {
  IAAssert(Stream().IsWritable(), "storage not writable", "QSNW"_4cc);
}

// -- Ids

uint32_t BuddyStorage::Allocate() {
  AssertOpen();
  // Released ids form a chain through their own table entries: releasing 3 and then 7 leaves 3 <<
  // 5 = 96 in entry 7, so 7 is handed out first and 3 next.
  if (const uint32_t id = fFreeId) {
    IAAssert(id < fBlocks.size(), "released id out of range", "QSBI"_4cc);
    fFreeId = fBlocks[id].word >> 5;
    fBlocks[id] = {};
    return id;
  }
  fBlocks.emplace_back();
  return static_cast<uint32_t>(fBlocks.size() - 1);
}

void BuddyStorage::Deallocate(uint32_t id) {
  AssertOpen();
  IAAssert(id != 0 && id < fBlocks.size(), "invalid storage blockID", "QSBI"_4cc);
  // The place has to be freed before the link to the next released id overwrites its address.
  FreeAddress(fBlocks[id]);
  fBlocks[id].word = fFreeId << 5;
  fFreeId = id;
}

void BuddyStorage::TOC_Set(std::string_view name, uint32_t id) {
  AssertOpen();
  fNames.Put({std::string(name), id});
}

uint32_t BuddyStorage::TOC_Get(std::string_view name) {
  AssertOpen();
  const auto* const found = fNames.Get(name);
  return found ? found->entry.id : 0;
}

bool BuddyStorage::TOC_Remove(std::string_view name) {
  AssertOpen();
  return fNames.Remove(name).has_value();
}

// -- Places

uint32_t BuddyStorage::GetReadAddress(uint32_t id) {
  AssertOpen();
  IAAssert(id != 0 && id < fBlocks.size(), "id out of range", "QSBI"_4cc);
  IAAssert(fBlocks[id].Power() != 0, "unallocated or unwritten block", "QSBI"_4cc);
  return fBlocks[id].Address();
}

// An id without a place has power 0 and so gives 1, less than any size that is handed out here.
uint32_t BuddyStorage::GetBlockSize(uint32_t id) {
  IAAssert(id < fBlocks.size(), "id out of range", "QSBI"_4cc);
  return uint32_t{1} << fBlocks[id].Power();
}

uint32_t BuddyStorage::GetWriteAddress(uint32_t id, uint32_t size) {
  IAAssert(id != 0, "null id", "QSBI"_4cc);
  return GetWriteAddressInternal(id, size);
}

uint32_t BuddyStorage::GetWriteAddressInternal(uint32_t id, uint32_t size) {
  AssertOpen();
  AssertWritable();
  IAAssert(id < fBlocks.size(), "out-of-range id", "QSBI"_4cc);
  // Taking one off before the bit width keeps exact powers as they are: 64 gives 6, 65 gives 7,
  // and anything up to 32 gives 5.
  const unsigned power =
      std::max<unsigned>(kSmallestPower, static_cast<unsigned>(std::bit_width(size - (size > 0))));
  BlockInfo& info = fBlocks[id];
  IAAssert(info.Address() == 0 || info.Power() != 0, "unallocated block id", "QSBI"_4cc);

  if (info.Address() != 0) {
    if (info.Power() == power && fWritten.Get(info.Address())) return info.Address();
    // A block that the last commit knows moves even when its size stays the same. Its content does
    // not come along, so the caller has to write again whatever is to be kept.
    FreeAddress(info);
  }
  const uint32_t address = TakeAddress(power);
  info.word = address | power;
  return address;
}

uint32_t BuddyStorage::TakeAddress(unsigned power) {
  const uint32_t address = fFree.Take(power);
  fWritten.Put(address);
  return address;
}

void BuddyStorage::FreeAddress(BlockInfo info) {
  if (info.Address() == 0) {
    IAAssert(info.Power() == 0, "size not 0 for null address", "QLLT"_4cc);
    return;
  }
  IAAssert(info.Power() >= kSmallestPower, "address out of range", "QLLT"_4cc);
  if (fWritten.Remove(info.Address())) {
    fFree.Give(info.Address(), info.Power());
  } else {
    fPendingFrees[info.Power()].Put(info.Address());
  }
}
