#include "copyengine/clones/CloneFamily.h"

#include "fsaccess/items/ItemTest.h"
#include "fsaccess/items/XattrNames.h"
#include "platform/formats/PropertyList.h"
#include "tamsket/Status.h"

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
  Preserve(
      PreservedCloneFamilyXattrName(),
      ZvDictionary::with({{"12"_qk, ZvArray::with({"x"_qk, "y"_qk})}, {"3"_qk, kQkBooleanTrue}}));
  EXPECT_EQ(fFile->GetPreservedCloneFamily().error, -1427);
  SetAttribute("a", PreservedCloneExtentsXattrName(), "");
  const auto [family, status] = fFile->GetPreservedCloneFamily();
  ASSERT_EQ(status, 0);
  EXPECT_EQ(family.FamilyType(), ECloneFamilyType::Partial);
  EXPECT_EQ(family.Records().at(0).identifier, 3u);
  EXPECT_THAT(family.Records().at(1).partialPaths, testing::ElementsAre("x", "y"));

  Preserve(PreservedCloneFamilyXattrName(), ZvArray::with({"x"_qk, "y"_qk, "x"_qk}));
  EXPECT_EQ(fFile->GetPreservedCloneFamily().value.FamilyType(), ECloneFamilyType::PartialByPath);
  EXPECT_EQ(fFile->GetPreservedCloneFamily().value.Records().size(), 2u);
}

TEST_F(CloneFamilyTest, APerfectFamilyIsATextOrAList) {
  SetAttribute("a", PreservedPerfectCloneXattrName(), "yes");
  EXPECT_EQ(fFile->GetPreservedCloneFamily().error, 0);
  Preserve(PreservedPerfectCloneXattrName(), ZvArray::with({"x"_qk}));
  EXPECT_EQ(fFile->GetPreservedCloneFamily().value.FamilyType(), ECloneFamilyType::Perfect);
  SetAttribute("a", PreservedPerfectCloneXattrName(), "\xFF");
  EXPECT_EQ(fFile->GetPreservedCloneFamily().error, -1427);
}

TEST_F(CloneFamilyTest, AKeyIsANumber) {
  SetAttribute("a", PreservedCloneExtentsXattrName(), "x");
  Preserve(PreservedCloneFamilyXattrName(),
           ZvDictionary::with({{"7x"_qk, ZvArray::with({"x"_qk})}}));
  EXPECT_EQ(fFile->GetPreservedCloneFamily().error, kStatusNoAttribute);
}

TEST_F(CloneFamilyTest, OnlyPathsInsideTheFolderAreKept) {
  const std::vector<TString> paths = {"vol",    "vol/x",          "vol/d/y", "volume/x",
                                      "/vol/x", "vol/../../../x", "vol//x",  "vol/x/."};
  TCloneFamily family({{1, paths}, {2, {"other"}}}, ECloneFamilyType::Partial);
  EXPECT_EQ(family.SourceInodeForPartialPath("other"), 2u);
  family.PrunePartialPathsOutsideOfPath("/B", "/B/vol");
  EXPECT_EQ(family, TCloneFamily({{1, {"vol/x", "vol/d/y"}}}, ECloneFamilyType::Partial));
  EXPECT_FALSE(family.ReferencesPartialPath("other"));
}

TEST_F(CloneFamilyTest, AMemberKeepsTheCopiesThatNameItBack) {
  File("b");
  SetAttribute("a", PreservedCloneExtentsXattrName(), "x");
  Preserve(PreservedCloneFamilyXattrName(),
           ZvDictionary::with({{"1"_qk, ZvArray::with({"a"_qk})}}));
  TCloneFamily family({{1, {"a", "b"}}, {2, {"a"}}}, ECloneFamilyType::Partial);
  family.PruneUnidirectionalPartialPaths(Path());
  EXPECT_EQ(family, TCloneFamily({{1, {"a"}}}, ECloneFamilyType::Partial));
}

TEST_F(CloneFamilyTest, ABlockMapIsInTheOrderOfTheFile) {
  const auto mapOf = [&](const std::vector<TExtent>& extents) {
    const auto* const bytes = reinterpret_cast<const char*>(extents.data());
    SetAttribute("a", PreservedCloneExtentsXattrName(), {bytes, extents.size() * sizeof(TExtent)});
    return TCloneFamily({{1, {"a"}}, {2, {"none"}}}, ECloneFamilyType::Partial)
        .GetBlockMaps(Path());
  };
  SetAttribute("a", PreservedCloneFamilyXattrName(), "x");
  const TExtent first = {0, 8192, 10};
  const TExtent second = {10, 4096, 10};
  const auto maps = mapOf({second, first, second});
  ASSERT_EQ(maps.size(), 1u);
  EXPECT_THAT(maps.at(1), testing::ElementsAre(first, second));
  EXPECT_TRUE(mapOf({first, {5, 4096, 10}}).empty()) << "one piece of a file in two places";
}

}  // namespace
