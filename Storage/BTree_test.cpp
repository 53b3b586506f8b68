/*
 * Tests the ordered set through its public interface, on a storage whose image is kept in memory.
 * Records are numbers of a chosen size, so a test can work out where pages must be cut. The layout
 * is checked by flushing and then reading the header and the root back from the storage. Other
 * tests compare the set with a plain map, change it during a walk and damage its pages.
 */
#include "Storage/BTree.h"

#include <gtest/gtest.h>

#include <map>
#include <random>

#include "Storage/IAException.h"
#include "Storage/PropertyStream.h"

namespace {

// A number that takes as many bytes as it is told to.
class Number final : public IAOrderedStorable {
 public:
  // The size must be 8 at least, for the two words that Store writes; less would make the length
  // of the filling wrap around.
  explicit Number(uint32_t value, uint32_t size = 8) : fValue(value), fSize(size) {}
  uint32_t Value() const { return fValue; }

  uint32_t StoreSize() const override { return fSize; }
  void Store(IAOutputBlock& block) const override {
    block->WriteUInt32(fValue);
    block->WriteUInt32(fSize);
    const std::vector<uint8_t> filling(fSize - 8);
    block->WriteBytes(filling.data(), filling.size());
  }
  bool LessThan(const IAOrderedStorable& other) const override {
    return fValue < static_cast<const Number&>(other).fValue;
  }
  // The size plays no part here, so a number replaces an equal one of another size.
  bool Equal(const IAOrderedStorable& other) const override {
    return fValue == static_cast<const Number&>(other).fValue;
  }

 private:
  uint32_t fValue;
  uint32_t fSize;
};

class NumberReader final : public IAOrderedStorableReader {
 public:
  // Must read exactly as many bytes as Store wrote, because the next record of the page begins
  // right behind them.
  IAOrderedStorableRef Restore(IAInputBlock& block) override {
    const uint32_t value = block->ReadUInt32();
    const uint32_t size = block->ReadUInt32();
    std::vector<uint8_t> filling(size - 8);
    block->ReadBytes(filling.data(), filling.size());
    return std::make_shared<Number>(value, size);
  }
};

class BTreeTest : public testing::Test {
 protected:
  BTreeTest() { Begin(); }

  void Begin() {
    MakeStorage(std::vector<uint8_t>(4096));
    fStorage->Initialize();
    fHeader = fStorage->GetNamedBlock("tree");
    fTree->Initialize(*fStorage, fHeader, StoreStream::Shared);
  }

  // The image comes by value, so Reopen can take it from the storage that is replaced here. The
  // old tree goes first, while the storage it points to still exists.
  void MakeStorage(std::vector<uint8_t> image) {
    fTree = IAMakeOrderedStorableSet(std::make_unique<NumberReader>());
    fStorage = IAMakeStorage(std::make_unique<TPropertyStream>(std::move(image)));
  }
  void Save() {
    fTree->Flush();
    fStorage->Commit();
  }
  void Reopen() {
    Save();
    MakeStorage(static_cast<TPropertyStream&>(fStorage->Stream()).Image());
    fStorage->Open(true);
    fTree->Open(*fStorage, fHeader, true, StoreStream::Shared);
  }

  bool Put(uint32_t value, uint32_t size = 8) {
    return fTree->Put(std::make_shared<Number>(value, size));
  }
  static uint32_t ValueOf(const IAOrderedStorableRef& record) {
    return static_cast<const Number&>(*record).Value();
  }
  std::vector<uint32_t> Values(IAOrderedStorableRef from = nullptr) {
    std::vector<uint32_t> values;
    const auto iterator = fTree->MakeIterator(std::move(from));
    while (const auto record = iterator->Next()) values.push_back(ValueOf(record));
    return values;
  }
  // What the header block says, by its words.
  std::vector<uint32_t> Header() {
    IAInputBlock header(*fStorage, fHeader);
    std::vector<uint32_t> words(5);
    for (uint32_t& word : words) word = header->ReadUInt32();
    return words;
  }
  std::unique_ptr<Page> Root() {
    fTree->Flush();
    NumberReader reader;
    return Page::Read(Header()[0], *fStorage, fStorage->Stream(), reader);
  }
  // The header is up to date only after a flush, and the comma makes sure that the flush comes
  // first.
  uint32_t Depth() { return fTree->Flush(), Header()[1]; }
  uint32_t Pages() { return fTree->Flush(), Header()[3]; }

  std::unique_ptr<IAStorage> fStorage;
  std::unique_ptr<IAOrderedStorableSet> fTree;
  uint32_t fHeader = 0;
};

TEST_F(BTreeTest, BeginsWithOneEmptyLeaf) {
  const std::vector<uint32_t> header = Header();
  // The words are root, depth, records, pages and page size. The storage chooses the root's id, so
  // that word is compared with itself.
  EXPECT_EQ(header, (std::vector<uint32_t>{header[0], 0, 0, 1, 4096}));
  EXPECT_EQ(Values(), std::vector<uint32_t>());
  IAInputBlock leaf(*fStorage, header[0]);
  // Two words in one read: no right child, which marks a leaf, and no entries.
  EXPECT_EQ(leaf->ReadUInt64(), 0u);
}

TEST_F(BTreeTest, SplitsWhereThePagesAreMostEqual) {
  // Twenty records take 20 * 200 + 8 = 4008 bytes and fit into 4096; the next one makes it 4208.
  // With record 11 in between, each leaf keeps ten records, 2008 bytes.
  for (uint32_t i = 1; i <= 20; ++i) Put(i, 200);
  EXPECT_EQ(Depth(), 0u);
  Put(21, 200);
  EXPECT_EQ(Depth(), 1u);
  EXPECT_EQ(Pages(), 3u);
  const auto root = Root();
  ASSERT_EQ(root->Count(), 1u);
  EXPECT_EQ(ValueOf(root->First()->entry.record), 11u);

  // The record between the leaves gives way to the one before it, and the leaves become one.
  EXPECT_TRUE(fTree->Remove(Number(11)));
  // Record 10 moves up and leaves nine records, 1808 bytes, which is less than half a page.
  // Together with the separator and the ten on the right they take 4008 bytes and fit into one
  // page. The root is then empty and is dropped.
  EXPECT_EQ(Depth(), 0u);
  EXPECT_EQ(Pages(), 1u);
  EXPECT_EQ(fTree->Count(), 20u);
  EXPECT_EQ(Values().size(), 20u);
}

TEST_F(BTreeTest, PrefersTheShortestRecordBetweenTwoPages) {
  // The first hundred records take 99 * 40 + 20 + 8 = 3988 bytes, and the last one forces a split.
  // Cutting at 63 would be the most even, with 2468 and 2488 bytes. Cutting at 60 gives 2368 and
  // 2608, both still at least 2048, and its record is shorter.
  for (uint32_t i = 1; i <= 100; ++i) Put(i, i == 60 ? 20 : 40);
  Put(101, 1000);
  const auto root = Root();
  ASSERT_EQ(root->Count(), 1u);
  EXPECT_EQ(ValueOf(root->First()->entry.record), 60u);
}

TEST_F(BTreeTest, ReplacesEqualRecordsAndRefusesLargeOnes) {
  // 2040 bytes is the largest record allowed. Put returns false for a new record and true for one
  // that replaces another.
  EXPECT_FALSE(Put(5, 2040));
  EXPECT_TRUE(Put(5, 30));
  EXPECT_EQ(fTree->Count(), 1u);
  EXPECT_EQ(fTree->Get(Number(5))->StoreSize(), 30u);
  EXPECT_EQ(fTree->Get(Number(6)), nullptr);
  EXPECT_THROW(Put(6, 2041), IAException);
}

TEST_F(BTreeTest, EstimatesAPositionFromTheRoot) {
  for (const uint32_t value : {10, 20, 30}) Put(value);
  // Three entries make gaps of 0.25. Two of them are not greater than the key, so the result is 2
  // * 0.25 + 0.125.
  EXPECT_FLOAT_EQ(fTree->PositionEstimate(Number(20)), 0.625f);
}

TEST_F(BTreeTest, IterationSurvivesChanges) {
  for (uint32_t i = 2; i < 2000; i += 2) Put(i, 40);
  // 1001 is not in the set, so the walk begins at the next greater record.
  EXPECT_EQ(Values(std::make_shared<Number>(1001)).front(), 1002u);
  const auto iterator = fTree->MakeIterator();
  for (uint32_t i = 2; i < 2000; i += 2) {
    ASSERT_EQ(ValueOf(iterator->Next()), i);
    // Takes away the record that the iterator stands on; it must still find the one that follows.
    if (i % 3 == 0) fTree->Remove(Number(i));
    // The new record lies before the current one, so this walk must not give it.
    if (i % 5 == 0) Put(i - 1, 40);
  }
  EXPECT_EQ(iterator->Next(), nullptr);
  // Once finished, an iterator stays finished.
  EXPECT_EQ(iterator->Next(), nullptr);
}

// Records of very different sizes, put in and taken out in any order, against a plain map.
TEST_F(BTreeTest, HoldsWhatItWasGiven) {
  for (uint32_t seed = 0; seed < 12; ++seed) {
    Begin();
    std::mt19937 random(seed);
    std::map<uint32_t, uint32_t> model;
    const uint32_t range = 100 + random() % 3000;
    // Odd seeds go up to the largest record allowed, so that a page may hold as few as two; even
    // seeds make pages with many small records.
    const uint32_t largest = seed % 2 ? 2040 : 100;
    for (int phase = 0; phase < 6; ++phase) {
      // Even phases mostly put and make the tree grow; odd phases mostly remove and make it
      // shrink.
      const uint32_t removals = phase % 2 ? 3 : 1;  // of four
      for (uint32_t i = 0; i < range; ++i) {
        const uint32_t value = random() % range;
        if (random() % 4 < removals) {
          ASSERT_EQ(fTree->Remove(Number(value)), model.erase(value) == 1);
        } else {
          const uint32_t size = 8 + random() % (largest - 7);
          // insert_or_assign reports true for a new key, while Put reports true for a replaced
          // one, hence the negation.
          ASSERT_EQ(Put(value, size), !model.insert_or_assign(value, size).second);
        }
      }
      // The checks below then read pages from the saved image and not from the old caches.
      Reopen();
      ASSERT_EQ(fTree->Count(), model.size());
      const auto iterator = fTree->MakeIterator();
      for (const auto& [value, size] : model) {
        const auto record = iterator->Next();
        ASSERT_TRUE(record);
        ASSERT_EQ(ValueOf(record), value);
        ASSERT_EQ(record->StoreSize(), size);
      }
      ASSERT_EQ(iterator->Next(), nullptr);
    }
    for (const auto& [value, size] : model) ASSERT_TRUE(fTree->Remove(Number(value)));
    // Once empty, the tree must have given up every page but the root.
    ASSERT_EQ(Pages(), 1u);
  }
}

TEST_F(BTreeTest, GivesItsBlocksBack) {
  Save();
  const uint32_t before = fStorage->FreeSpace() + 4096;
  // 7919 and 5000 have no common factor, so each value from 0 to 4999 comes once, in scattered
  // order.
  for (uint32_t i = 0; i < 5000; ++i) Put(i * 7919 % 5000, 60);
  // The reopened tree has empty caches, so Destroy must find the pages through the storage.
  Reopen();
  fTree->Destroy();
  fStorage->Commit();
  EXPECT_GT(fStorage->FreeSpace(), fStorage->TotalSpace() - before);
}

TEST_F(BTreeTest, RefusesPagesThatRunInACircle) {
  for (uint32_t i = 0; i < 200; ++i) Put(i, 100);
  Save();
  ASSERT_EQ(Depth(), 1u);
  const uint32_t root = Header()[0];
  IAOutputBlock header(*fStorage, fHeader, 20);
  header->WriteUInt32(root);
  // At the true depth of 1 the level check would stop the walk. A depth of 20 leaves it to the
  // check for pages that are visited twice.
  header->WriteUInt32(20);
  header.Finish();
  // The first page below the root is the root.
  const uint32_t address = fStorage->GetReadAddress(root);
  // Skips the right child and the count; the child of the first entry follows.
  fStorage->Stream().SetPosition(address + 8, 4);
  fStorage->Stream().WriteUInt32(root);
  fStorage->Stream().Flush();

  const auto damaged = IAMakeOrderedStorableSet(std::make_unique<NumberReader>());
  damaged->Open(*fStorage, fHeader, false, StoreStream::Shared);
  const auto iterator = damaged->MakeIterator();
  EXPECT_THROW(iterator->Next(), IAException);
  // Get does not remember the pages it visited. It goes round from the root to itself until the
  // depth of 20 is used up, and then finds nothing.
  EXPECT_EQ(damaged->Get(Number(0)), nullptr);
}

}  // namespace
