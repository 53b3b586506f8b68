/*
 * Checks the exact text of a list with two entries, inherited and not.
 */
#include "platform/files/AccessList.h"

#include <gtest/gtest.h>

#include <string>

namespace {

TEST(AccessListTest, TheTextTellsEverythingInOrder) {
  AccessList list;
  list.insertFirst({AccessTag::Allow, UserIdentity(1000), kMayWriteData | kMayChangeOwner, true});
  list.insertFirst({AccessTag::Deny, kEveryone, kMayDelete});
  char* const text = AccessListCopyText(list);
  EXPECT_EQ(text, std::string("deny 9FAD4283-2D4E-850C-8B3A-1B0200000000 0x10\n"
                              "allow 9FAD4283-2D4E-850C-8B3A-1B00000003E8 0x2004 inherited\n"));
  AccessListFree(text);
}

}  // namespace
