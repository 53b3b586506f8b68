/*
 * Drives a storage over an image in memory and checks both its answers and the words it leaves in
 * the image. The fixture starts with a storage that is not set up yet, so each test calls
 * Initialize first. Reopen puts a new storage on a copy of the image, which knows nothing but what
 * that image holds.
 */
#include "Storage/BuddyStorage.h"

#include <gtest/gtest.h>

#include <random>

#include "Storage/IAException.h"
#include "Storage/PropertyStream.h"

namespace {

class BuddyStorageTest : public testing::Test {
 protected:
  BuddyStorageTest() { Use(std::vector<uint8_t>(4096)); }

  // The storage owns the stream and fStream only points to it, so both are replaced together. The
  // image comes by value, since Reopen passes one from the stream that is about to go.
  void Use(std::vector<uint8_t> image) {
    auto stream = std::make_unique<TPropertyStream>(std::move(image));
    fStream = stream.get();
    fStorage = std::make_unique<BuddyStorage>(std::move(stream));
  }
  void Reopen(bool writable) {
    Use(fStream->Image());
    fStorage->Open(writable);
  }
  uint32_t Word(uint32_t address) {
    fStream->SetPosition(address, 4);
    return fStream->ReadUInt32();
  }
  // This goes past the storage, whose tables in memory do not change; the image has to be opened
  // again for the word to count.
  void SetWord(uint32_t address, uint32_t word) {
    fStream->SetPosition(address, 4);
    fStream->WriteUInt32(word);
    fStream->Flush();
  }
  void Write(uint32_t id, uint32_t size, uint8_t content) {
    IAOutputBlock block(*fStorage, id, size);
    for (uint32_t i = 0; i < size; ++i) block->WriteUInt8(content);
    block.Finish();
  }
  bool Holds(uint32_t id, uint32_t size, uint8_t content) {
    IAInputBlock block(*fStorage, id);
    for (uint32_t i = 0; i < size; ++i) {
      if (block->ReadUInt8() != content) return false;
    }
    return true;
  }

  TPropertyStream* fStream = nullptr;
  std::unique_ptr<BuddyStorage> fStorage;
};

TEST_F(BuddyStorageTest, NewImageHoldsItsRootBlockAlone) {
  fStorage->Initialize();
  EXPECT_EQ(Word(0), BuddyStorage::kType);
  // The root block needs 8 + 4 * 256 bytes for the block table, 4 for the names and 32 * 8 for the
  // free lists, together 1292, and so gets 2048. Splitting off the header left the free block of
  // that size at 2048.
  EXPECT_EQ(Word(4), 2048u);
  EXPECT_EQ(Word(8), 2048u);
  EXPECT_EQ(Word(12), 2048u);
  EXPECT_EQ(Word(2048), 1u);
}

TEST_F(BuddyStorageTest, LeavesWhatWasCommittedAloneUntilTheNextCommit) {
  fStorage->Initialize();
  const uint32_t id = fStorage->Allocate();
  const uint32_t first = fStorage->GetWriteAddress(id, 33);
  EXPECT_EQ(fStorage->GetBlockSize(id), 64u);
  EXPECT_EQ(fStorage->GetWriteAddress(id, 40), first);

  fStorage->Commit();
  // The places are 64 at first, then 128, as 64 holds committed content, and 192 for the other id.
  // The next commit makes 64 free again.
  const uint32_t second = fStorage->GetWriteAddress(id, 40);
  EXPECT_NE(second, first);
  EXPECT_NE(fStorage->GetWriteAddress(fStorage->Allocate(), 64), first);
  fStorage->Commit();
  EXPECT_EQ(fStorage->GetWriteAddress(fStorage->Allocate(), 64), first);
}

TEST_F(BuddyStorageTest, NamesLeadToBlocks) {
  fStorage->Initialize();
  const std::string longest(254, 'n');
  const uint32_t id = fStorage->GetNamedBlock("VKDB");
  EXPECT_EQ(fStorage->GetNamedBlock("VKDB"), id);
  fStorage->TOC_Set(longest, 7);
  // The second call replaces the first. Neither id has a block, which TOC_Set does not check.
  fStorage->TOC_Set(longest, 9);
  fStorage->Commit();
  Reopen(false);
  EXPECT_EQ(fStorage->TOC_Get("VKDB"), id);
  EXPECT_EQ(fStorage->TOC_Get(longest), 9u);
  EXPECT_EQ(fStorage->TOC_Get("other"), 0u);

  Reopen(true);
  EXPECT_TRUE(fStorage->TOC_Remove(longest));
  // A name of 255 bytes is accepted here and refused only when the commit writes the root block.
  fStorage->TOC_Set(longest + "n", 7);
  EXPECT_THROW(fStorage->Commit(), IAException);
}

TEST_F(BuddyStorageTest, KeepsEveryBlockThroughCommitsAndCompaction) {
  fStorage->Initialize();
  std::mt19937 random(3);
  std::map<uint32_t, std::pair<uint32_t, uint8_t>> blocks;
  const auto check = [&] {
    for (const auto& [id, block] : blocks) ASSERT_TRUE(Holds(id, block.first, block.second));
  };
  for (int round = 0; round < 60; ++round) {
    for (int i = 0; i < 40; ++i) {
      // About one block in eight may have up to 5000 bytes, more than CopyBytes moves in one
      // piece; the others stay within 200.
      const uint32_t size = 1 + random() % (random() % 8 ? 200 : 5000);
      const uint8_t content = static_cast<uint8_t>(random());
      if (blocks.size() < 100 || random() % 2) {
        // Above 300 blocks an old one is written again, which gives it a new place if it was
        // committed or its power changes.
        const uint32_t id = blocks.size() > 300 ? std::next(blocks.begin(), random() % 300)->first
                                                : fStorage->Allocate();
        Write(id, size, content);
        blocks[id] = {size, content};
      } else {
        const auto old = std::next(blocks.begin(), random() % blocks.size());
        fStorage->Deallocate(old->first);
        blocks.erase(old);
      }
    }
    fStorage->Commit();
    if (round % 20 == 19) fStorage->Compact();
    // Opening it to write also proves that blocks and free space still fit together.
    Reopen(true);
    // A failed ASSERT_TRUE leaves just the lambda; this is what ends the test.
    ASSERT_NO_FATAL_FAILURE(check());
  }
  const uint32_t before = fStorage->FreeSpace();
  EXPECT_LT(before, fStorage->TotalSpace());
}

TEST_F(BuddyStorageTest, RefusesDamagedBookkeeping) {
  fStorage->Initialize();
  // This moves the root block from 2048 to 4096, which is why its address is read from the header
  // below.
  fStorage->Commit();
  const std::vector<uint8_t> sound = fStream->Image();
  const uint32_t root = Word(4);
  // The lists follow two words, one chunk of 256 table entries and the count of names. Those of
  // powers 0 to 4 are empty and take a word each, so the first entry of power 5 is 5 * 4 + 4 bytes
  // further on.
  const uint32_t freeLists = root + 8 + 1024 + 4;

  struct Damage {
    const char* what;
    uint32_t address, word;
    bool readable;  // all the same, as long as nobody writes
  };
  for (const Damage& damage : {
           Damage{"another magic number", 0, "Bud2"_4cc, false},
           Damage{"root addresses that differ", 12, 0, false},
           Damage{"a root block outside the image", 4, 0x7FFFF000, false},
           Damage{"no blocks", root, 0, false},
           Damage{"more blocks than the image has room for", root, 0xFFFFFFFF, false},
           Damage{"a released id that does not exist", root + 4, 5, true},
           Damage{"free space that is in use", freeLists + 5 * 4 + 4, root, true},
       }) {
    Use(sound);
    SetWord(damage.address, damage.word);
    // Opening to read stops before the free lists and the check of released ids, so damage there
    // shows only when opening to write.
    if (damage.readable) {
      EXPECT_NO_THROW(Reopen(false)) << damage.what;
    } else {
      EXPECT_THROW(Reopen(false), IAException) << damage.what;
    }
    EXPECT_THROW(Reopen(true), IAException) << damage.what;
  }
}

}  // namespace
