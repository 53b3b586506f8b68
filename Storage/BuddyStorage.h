// A storage whose blocks are powers of two from 32 bytes up, placed by buddy allocation. What the
// image looks like is described in docs/store-file.md.
#pragma once

#include <string>
#include <vector>

#include "Storage/BuddyFreeLists.h"
#include "Storage/IAStorage.h"
#include "Storage/SkipList.h"
#include "foundation/FourCharCode.h"

// The names of blocks, in the order of their bytes.
struct NamedBlock {
  std::string name;
  uint32_t id;
};
struct NamedBlockOrder {
  static bool LessThan(const NamedBlock& a, std::string_view name) { return a.name < name; }
  static bool LessThan(const NamedBlock& a, const NamedBlock& b) { return a.name < b.name; }
  static bool Equal(const NamedBlock& a, std::string_view name) { return a.name == name; }
  static bool Equal(const NamedBlock& a, const NamedBlock& b) { return a.name == b.name; }
};
using StringUInt32Map = SkipList<NamedBlock, NamedBlockOrder>;

class BuddyStorage final : public IAStorage {
 public:
  static constexpr uint32_t kType = "Bud1"_4cc;

  explicit BuddyStorage(std::unique_ptr<IAStoreStream> stream)
      : IAStorage(std::move(stream), kType) {}

  void Initialize() override;
  void Open(bool writable) override;
  void Commit() override;

  uint32_t Allocate() override;
  void Deallocate(uint32_t id) override;

  void TOC_Set(std::string_view name, uint32_t id) override;
  uint32_t TOC_Get(std::string_view name) override;
  bool TOC_Remove(std::string_view name) override;

  uint32_t TotalSpace() override;
  uint32_t FreeSpace() override;
  void Compact() override;
  void ClearFreeSpace() override;
  void PrintFreeList() override;

  uint32_t GetReadAddress(uint32_t id) override;
  uint32_t GetWriteAddress(uint32_t id, uint32_t size) override;
  uint32_t GetBlockSize(uint32_t id) override;

 private:
  static constexpr unsigned kSmallestPower = 5;
  static constexpr uint32_t kHeaderSize = 1u << kSmallestPower;

  // The place of a block as the image stores it: the address with the power of two of its size in
  // the five bits that are always free. Power 0 means that it has no place; a released id then
  // holds the next released one where the address would be.
  struct BlockInfo {
    uint32_t word = 0;
    uint32_t Address() const { return word & ~31u; }
    unsigned Power() const { return word & 31; }
    uint64_t End() const { return uint64_t{Address()} + (uint64_t{1} << Power()); }
  };

  void AssertOpen();
  void AssertWritable();
  uint32_t GetWriteAddressInternal(uint32_t id, uint32_t size);
  uint32_t TakeAddress(unsigned power);
  void FreeAddress(BlockInfo info);

  // The root block, which holds all of the fields below but the last two.
  uint32_t RootSizeEstimate() const;
  void WriteRoot();
  void ReadBlockTable();
  void ReadNames();
  void ReadFreeLists();
  void CheckReleasedIds() const;
  void CheckSpace() const;

  uint32_t FreeSpaceIn(const AddressLists& lists);
  bool CompactInternal(uint32_t limit);
  void CopyBytes(uint32_t from, uint32_t to, uint64_t count);

  std::vector<BlockInfo> fBlocks;  // by id; id 0 is the root block
  uint32_t fFreeId = 0;            // the released id that was released last, 0 for none
  StringUInt32Map fNames;
  BuddyFreeLists fFree;
  AddressLists fPendingFrees;  // released, but in use by the image as it was at the last commit
  UInt32Set fWritten;          // handed out since the last commit
};
