/*
 * Checks how records compare, carry and store extended attributes. The tests set attributes on the
 * file itself, then ask its record, or change it through the record and read the attribute back.
 */
#include "fsaccess/items/ItemTest.h"
#include "fsaccess/items/XattrNames.h"

namespace {

using URLInfoXattrsTest = ItemTest;

TEST_F(URLInfoXattrsTest, ComparesNamesAndValuesButNotTheQuarantine) {
  const Ptr a = File("a"), b = File("b");
  SetAttribute("a", Files::kQuarantineName, "q");
  EXPECT_TRUE(a->XattrsEqual(*b, false));
  SetAttribute("a", "name", "1");
  // Asked both ways, since only one of the two has the attribute and a walk over one item's names
  // alone could miss it.
  EXPECT_FALSE(a->XattrsEqual(*b, false) || b->XattrsEqual(*a, false));
  SetAttribute("b", "name", "2");
  EXPECT_FALSE(a->XattrsEqual(*b, false));
  SetAttribute("b", "name", "1");
  EXPECT_TRUE(a->XattrsEqual(*b, false));
}

TEST_F(URLInfoXattrsTest, TheQuarantineTravelsWithItsFlag) {
  TRef<QkQuarantineRef> quarantine;
  bool changed = true;
  // All calls share `quarantine` and `changed`, so each one is judged against what the call before
  // it left.
  const auto read = [&](const char* name, bool set, bool clear) {
    return TQkURLInfo::CopyQuarantineData(quarantine, Path(name).c_str(), set, clear, changed);
  };
  File("a");
  EXPECT_EQ(read("a", true, false), 0);
  EXPECT_FALSE(quarantine || changed);
  EXPECT_EQ(read("missing", true, false), -43);

  SetAttribute("a", Files::kQuarantineName, "from the net");
  ASSERT_EQ(read("a", true, false), 0);
  EXPECT_TRUE(changed);
  ASSERT_EQ(File("b")->SetQuarantineData(quarantine.get()), 0);
  EXPECT_EQ(Attribute("b", Files::kQuarantineName), "from the net");
  // The data now on "b" equal those already held, so this read reports no change.
  ASSERT_EQ(read("b", true, false), 0);
  EXPECT_FALSE(changed);
  ASSERT_EQ(read("b", false, true), 0);
  EXPECT_TRUE(changed && quarantine->flags == 0);
}

TEST_F(URLInfoXattrsTest, AProtectionClassCanOnlyBePreserved) {
  const Ptr file = File("a");
  EXPECT_EQ(file->SetProtectionClass(EProtectionClass::Complete), -1426);
  file->SetPreservedProtectionClass(EProtectionClass::Unknown);
  EXPECT_EQ(Attribute("a", ProtectionClassXattrName()), "none");
  file->SetPreservedProtectionClass(EProtectionClass::CompleteUnlessOpen);
  // The class is kept as a four-byte number, 2 with its low byte first. The length is given
  // because the zeros would otherwise end the string.
  EXPECT_EQ(Attribute("a", ProtectionClassXattrName()), std::string("\2\0\0\0", 4));
  EXPECT_EQ(file->GetPreservedProtectionClass(), EProtectionClass::CompleteUnlessOpen);
  // One byte is not the size of the number, so it counts as no class.
  SetAttribute("a", ProtectionClassXattrName(), "\1");
  EXPECT_EQ(file->GetPreservedProtectionClass(), EProtectionClass::Unknown);
}

}  // namespace
