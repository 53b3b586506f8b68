/*
 * Checks that the translation of machine errors merges no two of them and that the names which
 * matter keep their meaning.
 */
#include "platform/objects/ErrorNumbers.h"

#include <gtest/gtest.h>

#include <cerrno>
#include <map>

namespace {

TEST(ErrorNumbers, NoTwoMachineErrorsShareANumber) {
  std::map<int, int> machineNumbers;
  for (int number = 0; number <= EHWPOISON; ++number) {
    // The emplace fails when an earlier error already took the number; the entry then names that
    // error.
    const auto [entry, isNew] = machineNumbers.emplace(ErrorNumberFromMachine(number), number);
    EXPECT_TRUE(isNew) << number << " and " << entry->second;
  }
}

TEST(ErrorNumbers, AreTranslatedByName) {
  errno = EAGAIN;
  EXPECT_EQ(LastErrorNumber(), kEAGAIN);
  EXPECT_EQ(ErrorNumberFromMachine(ENODATA), kENOATTR);
  EXPECT_EQ(ErrorNumberFromMachine(ENOTSUP), kENOTSUP);
  EXPECT_EQ(ErrorNumberFromMachine(ELOOP), kELOOP);
}

}  // namespace
