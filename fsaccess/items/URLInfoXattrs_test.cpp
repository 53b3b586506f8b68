#include "fsaccess/items/ItemTest.h"
#include "fsaccess/items/XattrNames.h"
#include "fsaccess/items/Xattrs.h"

using testing::UnorderedElementsAre;

namespace {

class URLInfoXattrsTest : public ItemTest {
 protected:
  bool Collect(const std::string& name, CopyOperationKind kind = CopyOperationKind::Plain) {
    return Item(name)->CopyExtendedAttributes(fNames, fValues, kind, true, true, false);
  }
  std::vector<std::string> fNames;
  std::vector<TRef<QkDataRef>> fValues;
};

TEST_F(URLInfoXattrsTest, CollectsWhatACopyTakesAlong) {
  File("a");
  Lock("a");
  EXPECT_FALSE(Collect("a"));
  SetAttribute("a", Files::kQuarantineName, "q");
  EXPECT_TRUE(Collect("a"));
  EXPECT_TRUE(fNames.empty());

  SetAttribute("a", "plain \xFF", "1");
  SetAttribute("a", PreservedPerfectCloneXattrName(), "2");
  SetAttribute("a", "com.corvell.metadata:kPwItemResumableCopy", "3");
  Collect("a", CopyOperationKind::BackupSet);
  EXPECT_THAT(fNames, UnorderedElementsAre("plain \xFF", PreservedPerfectCloneXattrName()));
  Collect("a");
  ASSERT_EQ(File("b")->SetExtendedAttributes(fNames, fValues, true), 0);
  EXPECT_THAT(ListXattrs(Path("b")), UnorderedElementsAre("plain \xFF"));
  EXPECT_EQ(Attribute("b", "plain \xFF"), "1");
}

TEST_F(URLInfoXattrsTest, OnlyALostForkIsAFailure) {
  const Ptr file = File("a");
  const TRef<QkDataRef> tooLarge = ZvData::with(std::vector<uint8_t>(1 << 20));
  EXPECT_EQ(file->SetExtendedAttributes({"other"}, {tooLarge}, false), 0);
  EXPECT_NE(file->SetExtendedAttributes({Files::kResourceForkName}, {tooLarge}, false), 0);
  ASSERT_EQ(file->Open(OpenFlags::Write, Symlinks::RefuseLast, nullptr, false, false, false), 0);
  EXPECT_NE(
      TQkURLInfo::SetExtendedAttributes(file->File(), {Files::kResourceForkName}, {tooLarge}, true),
      0);
}

TEST_F(URLInfoXattrsTest, StrippingLeavesMarksAndTheTargetsOfLinks) {
  File("a");
  Set("a", kQkURLIsHiddenKey);
  SetAttribute("a", "kept", "1");
  SetAttribute("a", "stripped", "2");
  MakeLink("link", "a");
  Item("link")->StripXAttrsNotInSet({});
  Item("a")->StripXAttrsNotInSet({"kept"});
  EXPECT_EQ(Attribute("a", "kept") + Attribute("a", "stripped"), "1none");
  EXPECT_FALSE(Item("a")->IsVisible());
}

TEST_F(URLInfoXattrsTest, ComparesNamesAndValuesButNotTheQuarantine) {
  const Ptr a = File("a"), b = File("b");
  SetAttribute("a", Files::kQuarantineName, "q");
  EXPECT_TRUE(a->XattrsEqual(*b, false));
  SetAttribute("a", "name", "1");
  EXPECT_FALSE(a->XattrsEqual(*b, false) || b->XattrsEqual(*a, false));
  SetAttribute("b", "name", "2");
  EXPECT_FALSE(a->XattrsEqual(*b, false));
  SetAttribute("b", "name", "1");
  EXPECT_TRUE(a->XattrsEqual(*b, false));
}

TEST_F(URLInfoXattrsTest, TheQuarantineTravelsWithItsFlag) {
  TRef<QkQuarantineRef> quarantine;
  bool changed = true;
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
  EXPECT_EQ(Attribute("a", ProtectionClassXattrName()), std::string("\2\0\0\0", 4));
  EXPECT_EQ(file->GetPreservedProtectionClass(), EProtectionClass::CompleteUnlessOpen);
  SetAttribute("a", ProtectionClassXattrName(), "\1");
  EXPECT_EQ(file->GetPreservedProtectionClass(), EProtectionClass::Unknown);
}

}  // namespace
