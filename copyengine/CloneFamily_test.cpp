/*
 * Puts clone attributes on a file and checks which family or which error GetPreservedCloneFamily
 * makes of them. Preserve writes a list in binary form, while SetAttribute writes the bytes as
 * given.
 */
#include "copyengine/CloneFamily.h"

#include "fsaccess/items/ItemTest.h"
#include "fsaccess/items/XattrNames.h"
#include "platform/formats/PropertyList.h"

namespace {

class CloneFamilyTest : public ItemTest {
 protected:
  void Preserve(const std::string& attribute, const TRef<ZvObject*>& list) {
    const TRef<ZvData*> data = QkPropertyListWrite(list.get(), QkPropertyListFormat::Binary);
    SetAttribute("a", attribute, {data->bytes().begin(), data->bytes().end()});
  }
  const Ptr fFile = File("a");
};

TEST_F(CloneFamilyTest, APartialFamilyNeedsItsExtents) {
  EXPECT_EQ(Unbound()->GetPreservedCloneFamily().error, -1);
  // Member 3 comes first in the records although 12 is written first, and it has no paths because
  // its value is not an array.
  Preserve(
      PreservedCloneFamilyXattrName(),
      ZvDictionary::with({{"12"_qk, ZvArray::with({"x"_qk, "y"_qk})}, {"3"_qk, kQkBooleanTrue}}));
  EXPECT_EQ(fFile->GetPreservedCloneFamily().error, -1427);
  // Whether this attribute is there decides, not what is in it.
  SetAttribute("a", PreservedCloneExtentsXattrName(), "");
  const auto [family, status] = fFile->GetPreservedCloneFamily();
  ASSERT_EQ(status, 0);
  EXPECT_EQ(family.FamilyType(), ECloneFamilyType::Partial);
  EXPECT_EQ(family.Records().at(0).identifier, 3u);
  EXPECT_THAT(family.Records().at(1).partialPaths, testing::ElementsAre("x", "y"));

  // The second x hashes to the same number as the first, so two records remain.
  Preserve(PreservedCloneFamilyXattrName(), ZvArray::with({"x"_qk, "y"_qk, "x"_qk}));
  EXPECT_EQ(fFile->GetPreservedCloneFamily().value.FamilyType(), ECloneFamilyType::PartialByPath);
  EXPECT_EQ(fFile->GetPreservedCloneFamily().value.Records().size(), 2u);
}

TEST_F(CloneFamilyTest, APerfectFamilyIsATextOrAList) {
  SetAttribute("a", PreservedPerfectCloneXattrName(), "yes");
  EXPECT_EQ(fFile->GetPreservedCloneFamily().error, 0);
  Preserve(PreservedPerfectCloneXattrName(), ZvArray::with({"x"_qk}));
  EXPECT_EQ(fFile->GetPreservedCloneFamily().value.FamilyType(), ECloneFamilyType::Perfect);
  // The byte 0xFF never occurs in UTF-8, so this is no text, and it is no property list either.
  SetAttribute("a", PreservedPerfectCloneXattrName(), "\xFF");
  EXPECT_EQ(fFile->GetPreservedCloneFamily().error, -1427);
}

}  // namespace
