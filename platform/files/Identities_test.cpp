#include "platform/files/Identities.h"

#include <gtest/gtest.h>

namespace {

TEST(IdentitiesTest, AccountsHaveNamesNumbersAndIdentifiers) {
  TRef<ZvString*> name;
  ASSERT_EQ(_FSMapIDToName(AccountKind::User, 0, name), 0);
  EXPECT_EQ(name->utf8(), "root");
  uint32_t id = 1;
  ASSERT_EQ(_FSMapNameToID(AccountKind::User, name.get(), id), 0);
  EXPECT_EQ(id, 0u);

  for (const AccountKind kind : {AccountKind::User, AccountKind::Group}) {
    TRef<QkUUID*> uuid;
    ASSERT_EQ(_FSMapNameToUUID(kind, "daemon"_qk, uuid), 0);
    ASSERT_EQ(_FSMapUUIDToName(kind, uuid.get(), name), 0);
    EXPECT_EQ(name->utf8(), "daemon");
    const AccountKind other = kind == AccountKind::User ? AccountKind::Group : AccountKind::User;
    EXPECT_EQ(_FSMapUUIDToName(other, uuid.get(), name), kNoSuchAccount);
  }
}

TEST(IdentitiesTest, EveryoneIsNoneOfTheMachinesGroups) {
  TRef<QkUUID*> uuid;
  ASSERT_EQ(_FSMapNameToUUID(AccountKind::Group, "everyone"_qk, uuid), 0);
  EXPECT_EQ(uuid->bytes(), kEveryone);
  TRef<ZvString*> name;
  ASSERT_EQ(_FSMapUUIDToName(AccountKind::Group, uuid.get(), name), 0);
  EXPECT_EQ(name->utf8(), "everyone");

  // The group that elsewhere is everyone.
  EXPECT_NE(GroupIdentity(12), kEveryone);
}

TEST(IdentitiesTest, WhatNoAccountHasIsNotFound) {
  TRef<ZvString*> name = "unchanged"_qk;
  EXPECT_EQ(_FSMapIDToName(AccountKind::Group, 0x7ffffff0, name), kNoSuchAccount);
  EXPECT_EQ(_FSMapUUIDToName(AccountKind::User, QkUUID::random().get(), name), kNoSuchAccount);
  EXPECT_EQ(name->utf8(), "unchanged");
  uint32_t id = 0;
  EXPECT_EQ(_FSMapNameToID(AccountKind::User, ZvString::withCharacters({u"root\0x", 6}).get(), id),
            kNoSuchAccount);
}

}  // namespace
