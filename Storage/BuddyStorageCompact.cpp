// What a storage tells about its space, and how it gives some back.

#include <algorithm>
#include <cstdio>

#include "Storage/BuddyStorage.h"

namespace {

struct AddressId {
  uint32_t address;
  uint32_t id;
};
// Greater counts as less here, so that Pop in CompactInternal gives the block nearest the end of
// the image.
struct HighestAddressFirst {
  static bool LessThan(AddressId a, AddressId b) { return a.address > b.address; }
  static bool Equal(AddressId a, AddressId b) { return a.address == b.address; }
};
using AddressIdMap = SkipList<AddressId, HighestAddressFirst>;

}  // namespace

uint32_t BuddyStorage::TotalSpace() {
  return Stream().GetEOF();
}

uint32_t BuddyStorage::FreeSpace() {
  AssertOpen();
  return FreeSpaceIn(fFree.Lists()) + FreeSpaceIn(fPendingFrees);
}

// Free blocks reach far behind the end of the image, and only the part within it counts: 64 bytes
// at 992 in an image of 1024 give 32. The entries ascend, so the walk can stop at the first one
// behind the end.
uint32_t BuddyStorage::FreeSpaceIn(const AddressLists& lists) {
  const uint32_t end = TotalSpace();
  uint32_t space = 0;
  for (unsigned power = 0; power < lists.size(); ++power) {
    for (const auto* node = lists[power].First(); node && node->entry < end; node = node->Next()) {
      space += std::min(uint32_t{1} << power, end - node->entry);
    }
  }
  return space;
}

// Pending frees are left out, since the image of the last commit still needs their bytes. Cutting
// each block at the end keeps the image from growing.
void BuddyStorage::ClearFreeSpace() {
  AssertWritable();
  const uint32_t end = TotalSpace();
  for (unsigned power = 0; power < fFree.Lists().size(); ++power) {
    for (auto* node = fFree.Lists()[power].First(); node && node->entry < end;
         node = node->Next()) {
      const std::vector<uint8_t> zeros(std::min(uint32_t{1} << power, end - node->entry));
      Stream().Write(node->entry, zeros.data(), static_cast<uint32_t>(zeros.size()));
    }
  }
}

void BuddyStorage::Compact() {
  AssertOpen();
  AssertWritable();
  // The size that the image would have if its used blocks lay without gaps. Pending frees count as
  // used, and the target stays the same for all passes.
  const uint32_t target = TotalSpace() - FreeSpaceIn(fFree.Lists());
  while (CompactInternal(target)) {
  }
}

// Moves blocks from behind the limit, the highest first, into free places further down. A place
// that the last commit uses becomes free only with the commit of this pass, so another pass may be
// able to fill it.
bool BuddyStorage::CompactInternal(uint32_t limit) {
  AddressIdMap behindLimit;
  for (uint32_t id = 0; id < fBlocks.size(); ++id) {
    const BlockInfo info = fBlocks[id];
    if (info.Power() != 0 && info.Address() >= limit) behindLimit.Put({info.Address(), id});
  }

  bool moved = false;
  while (const auto last = behindLimit.Pop()) {
    BlockInfo& info = fBlocks[last->id];
    const uint32_t address = TakeAddress(info.Power());
    // There is no lower place for this size, so the one just taken goes back. It is in fWritten
    // and hence free again at once.
    if (address >= info.Address()) {
      FreeAddress({address | info.Power()});
      break;
    }
    CopyBytes(info.Address(), address, uint64_t{1} << info.Power());
    FreeAddress(info);
    info.word = address | info.Power();
    moved = true;
  }
  // The header has to lead to the new places before the old ones are cut off the end.
  if (moved) Commit();

  uint64_t end = 0;
  for (const BlockInfo info : fBlocks) {
    if (info.Power() != 0) end = std::max(end, info.End());
  }
  if (end < TotalSpace()) Stream().SetEOF(static_cast<uint32_t>(end));
  return moved;
}

// Source and target do not overlap, because the source is still in use when the target is taken.
void BuddyStorage::CopyBytes(uint32_t from, uint32_t to, uint64_t count) {
  // The image need not hold the unfilled end of its last block.
  count = std::min<uint64_t>(count, TotalSpace() - std::min(from, TotalSpace()));
  uint8_t piece[4096];
  for (uint64_t done = 0; done < count;) {
    const uint32_t length = static_cast<uint32_t>(std::min<uint64_t>(count - done, sizeof piece));
    const uint32_t read = Stream().Read(from + static_cast<uint32_t>(done), piece, length);
    if (read == 0) return;
    Stream().Write(to + static_cast<uint32_t>(done), piece, read);
    done += read;
  }
}

void BuddyStorage::PrintFreeList() {
  std::printf("free addresses by size:\n");
  // Power 31 is the whole space, which cannot be free once the header has its first 32 bytes.
  for (unsigned power = 30; power >= kSmallestPower; --power) {
    std::printf("%lu:", 1ul << power);
    for (const auto* node = fFree.Lists()[power].First(); node; node = node->Next()) {
      std::printf(" %lu", static_cast<unsigned long>(node->entry));
    }
    std::printf("\n");
  }
}
