// The quick way through a whole B-tree: no page enters a cache and no record is made.

#include <algorithm>

#include "Storage/BTree.h"
#include "Storage/ClaimedSpace.h"
#include "Storage/IAException.h"
#include "foundation/FourCharCode.h"

// Walks depth first and hands the bytes of each record to the visitor in order. Pages come
// straight from the stream, so changes that were not flushed are not seen. Damage that stops the
// walk throws, while a mere oddity clears fIsRegular and the walk goes on.
class BTree::Scanner {
 public:
  // One buffer for each level, the root included. The vector keeps its length during the walk, so
  // references to a level stay valid through the recursion.
  Scanner(BTree& tree, IAStoredRecordVisitor& visitor)
      : fTree(tree), fVisitor(visitor), fLevels(tree.fCaches.size() + 1) {}

  TreeShape Run() {
    Visit(fTree.fRoot->Id(), 0);
    const bool isAsTold = fRecords == fTree.fRecordCount && fPages == fTree.fPageCount;
    return fIsRegular && isAsTold && fTree.fPageSize == kPageSize ? TreeShape::Regular
                                                                  : TreeShape::Irregular;
  }

 private:
  // Other writers may give a page a larger block than it needs.
  static constexpr uint32_t kMostOfABlock = 16 * kPageSize;

  struct Entry {
    uint32_t child;
    std::span<const uint8_t> record;
  };
  // The page that the walk is at, on one level.
  struct Level {
    std::vector<uint8_t> bytes;
    std::vector<Entry> entries;
    uint32_t rightChild = 0;
  };

  static uint32_t TakeWord(std::span<const uint8_t>& bytes) {
    IAAssert(bytes.size() >= 4, "buffer position passed blockEnd", "QSPB"_4cc);
    // The exchange moves the span past the word and returns the old span, which still begins with
    // it.
    return LoadBigEndian<uint32_t>(std::exchange(bytes, bytes.subspan(4)).data());
  }

  void Visit(uint32_t id, size_t level) {
    IAAssert(level < fLevels.size(), "level greater than the depth", "QLLT"_4cc);
    Level& page = fLevels[level];
    Read(id, page);
    const bool isLeaf = page.rightChild == 0;
    IAAssert(isLeaf || !page.entries.empty(), "empty internal page", "QLLT"_4cc);
    // A leaf above the lowest level means that the leaves are not all equally deep.
    if (isLeaf && level + 1 < fLevels.size()) fIsRegular = false;
    // Only the root may be an empty leaf, as in a new tree.
    if (page.entries.empty() && level > 0) fIsRegular = false;
    ++fPages;
    fRecords += page.entries.size();

    for (const Entry& entry : page.entries) {
      if (!isLeaf) Visit(entry.child, level + 1);
      fVisitor.Take(entry.record);
    }
    if (!isLeaf) Visit(page.rightChild, level + 1);
  }

  void Read(uint32_t id, Level& page) {
    IAStorage& storage = *fTree.fStorage;
    fClaimed.Claim(storage, id);
    const uint32_t address = storage.GetReadAddress(id);
    // At most 16 * 4096 = 65536 bytes are read, whatever size the block has.
    const uint32_t size = std::min(storage.GetBlockSize(id), kMostOfABlock);
    page.bytes.resize(size);
    // The span covers what the stream delivered, so TakeWord notices a page that was cut short.
    std::span<const uint8_t> rest(page.bytes.data(),
                                  fTree.fStream->Read(address, page.bytes.data(), size));

    page.rightChild = TakeWord(rest);
    page.entries.clear();
    for (uint32_t count = TakeWord(rest); count > 0; --count) {
      // Entries of a leaf are stored without a child word.
      const uint32_t child = page.rightChild == 0 ? 0 : TakeWord(rest);
      const size_t length = fVisitor.LengthOfFirst(rest);
      if (length > kLargestRecord) fIsRegular = false;
      // The entry points into page.bytes and is valid until this level is read again.
      // LengthOfFirst must not return more than rest holds, as first and subspan require.
      page.entries.push_back({child, rest.first(length)});
      rest = rest.subspan(length);
    }
    // Counts the bytes that were used and not the block, which may be larger than its page.
    if (size - rest.size() > kPageSize) fIsRegular = false;
  }

  BTree& fTree;
  IAStoredRecordVisitor& fVisitor;
  std::vector<Level> fLevels;  // from the root down
  ClaimedSpace fClaimed;
  uint64_t fRecords = 0;
  uint64_t fPages = 0;
  bool fIsRegular = true;
};

TreeShape BTree::Scan(IAStoredRecordVisitor& visitor) {
  return Scanner(*this, visitor).Run();
}
