/*
 * Checks the byte layout of the drag table, and that parsing stays within the bytes it is given,
 * whatever their length or the count in the header.
 */
#include "fsinfo/changes/DragTable.h"

#include <gtest/gtest.h>

#include <cstring>

namespace {

const DragTable kTable = {.entries = {{"TEXT"_4cc, 256}, {"url "_4cc, -2}}};

template <class T>
T At(const std::vector<uint8_t>& bytes, size_t offset) {
  T value;
  std::memcpy(&value, &bytes[offset], sizeof value);
  return value;
}

TEST(DragTable, HasItsFieldsWhereOtherReadersLook) {
  const std::vector<uint8_t> bytes = kTable.Bytes();
  // A header of 16 bytes and two entries of 16. The second starts at 32, with its id 6 bytes on.
  ASSERT_EQ(bytes.size(), 48u);
  EXPECT_EQ(At<uint32_t>(bytes, 0), 1u);
  EXPECT_EQ(At<int16_t>(bytes, 14), 2);
  EXPECT_EQ(At<uint32_t>(bytes, 32), kTable.entries[1].type);
  EXPECT_EQ(At<int16_t>(bytes, 38), -2);
  EXPECT_EQ(DragTable::Parse(bytes)->entries, kTable.entries);
}

TEST(DragTable, ReadsOnlyWholeEntriesWhereverItIsCut) {
  const std::vector<uint8_t> whole = kTable.Bytes();
  for (size_t size = 0; size < whole.size(); ++size) {
    const auto table = DragTable::Parse(std::vector(whole.data(), whole.data() + size));
    ASSERT_EQ(table.has_value(), size >= 16) << size;
    if (!table) continue;
    EXPECT_TRUE(table->isCutShort);
    // One 16 is the header: 47 bytes give 47 / 16 - 1 = 1 entry.
    EXPECT_EQ(table->entries.size(), size / 16 - 1);
  }
}

TEST(DragTable, TrustsNoCount) {
  // Counts below, within and beyond the two entries that are present. Only the last is cut short.
  for (const auto& [count, entries] : {std::pair<int16_t, size_t>{-1, 0}, {1, 1}, {INT16_MAX, 2}}) {
    std::vector<uint8_t> bytes = kTable.Bytes();
    std::memcpy(&bytes[14], &count, sizeof count);
    EXPECT_EQ(DragTable::Parse(bytes)->entries.size(), entries);
    EXPECT_EQ(DragTable::Parse(bytes)->isCutShort, count > 2);
  }
}

}  // namespace
