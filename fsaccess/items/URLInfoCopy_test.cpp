/*
 * Checks that copying and extent listing tell data from holes. One test copies a file repeatedly
 * while a thread still fills its holes, and compares each copy with the marks known to be written
 * before it began. The others take an item's extents, first as read from the file and then as
 * stored in its attributes, where a stored list is used only if both attributes exist and no
 * extent overflows.
 */
#include <atomic>
#include <thread>

#include "fsaccess/items/ItemTest.h"
#include "fsaccess/items/XattrNames.h"
#include "platform/files/FileCopy.h"

namespace {

using URLInfoCopyTest = ItemTest;

TEST_F(URLInfoCopyTest, WhatWasJustWrittenIntoAHoleIsNoHole) {
  constexpr size_t kMarks = 200, kDistance = 16 * 1024;
  std::filesystem::resize_file(Write("a"), kMarks * kDistance);
  std::atomic<size_t> written = 0;
  const std::jthread writer([&] {
    std::fstream file(Path("a"));
    for (; written < kMarks; ++written) {
      file.seekp(static_cast<std::streamoff>(written * kDistance)).put('x').flush();
      std::this_thread::yield();
    }
  });
  // The last round starts with all marks written, so it checks a complete copy.
  for (size_t before = 0; before < kMarks; std::filesystem::remove(Path("copy"))) {
    // The writer raises the count only after flushing a mark, so marks below this count must be in
    // the copy. Later ones may be missing.
    before = written;
    ASSERT_EQ(Files::CopyFile(Path("a"), Path("copy"), Files::Ownership::Keep), kNoError);
    const std::string copy = Read("copy");
    ASSERT_EQ(copy.size(), kMarks * kDistance);
    for (size_t i = 0; i < before; ++i) ASSERT_EQ(copy[i * kDistance], 'x') << i;
  }
}

TEST_F(URLInfoCopyTest, ExtentsCoverTheFileWithDataAndHoles) {
  EXPECT_TRUE(File("empty")->GetExtentsList().empty());
  const Ptr file = File("a", "data");
  std::filesystem::resize_file(Path("a"), 1 << 20);
  const std::vector<TExtent> extents = file->GetExtentsList();
  ASSERT_EQ(extents.size(), 2u);
  EXPECT_EQ(extents[1], (TExtent{extents[0].length, ~uint64_t{0}, (1 << 20) - extents[0].length}));
}

TEST_F(URLInfoCopyTest, PreservedExtentsAreNotBelievedWhenTheyOverflow) {
  const auto preserve = [&](std::vector<TExtent> extents) {
    const auto* const bytes = reinterpret_cast<const char*>(extents.data());
    SetAttribute("a", PreservedCloneExtentsXattrName(),
                 std::string(bytes, extents.size() * sizeof(TExtent)) + "..");
    return Item("a")->GetPreservedCloneExtentsList();
  };
  const std::vector<TExtent> good = {{0, 4096, 10}, {10, ~uint64_t{0}, 20}};
  File("a");
  EXPECT_TRUE(preserve(good).empty());
  SetAttribute("a", PreservedCloneFamilyXattrName(), "family");
  EXPECT_EQ(preserve(good), good);
  // An offset 5 below the maximum plus a length of 10 wraps round to 4. One such extent empties
  // the whole list, including the good one.
  EXPECT_TRUE(preserve({good[0], {~uint64_t{0} - 5, 0, 10}}).empty());
}

}  // namespace
