#include "copyengine/clones/CloneRestorationTable.h"

#include "fsaccess/items/ItemTest.h"
#include "tamsket/Status.h"

namespace {

using Action = ECloneRestoreAction;

class CloneRestorationTableTest : public ItemTest {
 protected:
  static constexpr uint64_t kKey = 5;

  // The family's first file is restored to its old place.
  void Import(const TCloneFamily& family) {
    fTable.ImportCloneFamily(kKey, fFirst, [&] { return family; });
  }
  TString PathOf(const std::string& name) const {
    return PreservedClonePartialPathForURLInfo(Item(name));
  }
  // What the table asks for; a new item comes back.
  std::pair<Action, Ptr> Restore(const TString& partial) {
    std::pair<Action, Ptr> asked;
    const auto result =
        fTable.RestorePreservedClone(partial, kKey, [&](Action action, const Ptr& restored) {
          asked = {action, restored};
          return TCloneRestorationTable::Result(fMade = Unbound());
        });
    EXPECT_EQ(result.error, 0);
    EXPECT_EQ(result.value, fMade);
    return asked;
  }

  const Ptr fFirst = File("a1");
  Ptr fMade;
  TCloneRestorationTable fTable;
};

TEST_F(CloneRestorationTableTest, HardLinksAreLinkedAndOtherMembersCloned) {
  Import({{{1, {PathOf("a1"), PathOf("a2")}}, {2, {PathOf("b1"), PathOf("b2")}}},
          ECloneFamilyType::Perfect});
  EXPECT_EQ(Restore(PathOf("a2")), std::pair(Action::HardLink, fFirst));
  EXPECT_EQ(Restore(PathOf("b1")), std::pair(Action::Clone, fFirst));
  const Ptr b1 = fMade;
  EXPECT_EQ(Restore(PathOf("b2")), std::pair(Action::HardLink, b1));
  EXPECT_EQ(Restore("unknown"), std::pair(Action::Clone, fFirst));
}

TEST_F(CloneRestorationTableTest, AFamilyWithoutMembersClonesItsFirstFile) {
  EXPECT_EQ(fTable.CachedFamilyType(kKey), ECloneFamilyType::None);
  Import({{}, ECloneFamilyType::PerfectMarker});
  Import({{{1, {PathOf("a1"), "x"}}}, ECloneFamilyType::Perfect});
  EXPECT_EQ(fTable.CachedFamilyType(kKey), ECloneFamilyType::PerfectMarker) << "the first stays";
  EXPECT_EQ(Restore("x"), std::pair(Action::Clone, fFirst));
}

TEST_F(CloneRestorationTableTest, AFailureLeavesThePathAwaited) {
  const auto fail = [](Action, const Ptr&) {
    return TCloneRestorationTable::Result(nullptr, kStatusDiskFull);
  };
  Import({{{1, {"x"}}}, ECloneFamilyType::Perfect});
  EXPECT_EQ(fTable.RestorePreservedClone("x", kKey, fail).error, kStatusDiskFull);
  EXPECT_EQ(fTable.SourceInodeForPartialPath(kKey, "x"), 1u);
  Restore("x");
  EXPECT_FALSE(fTable.SourceInodeForPartialPath(kKey, "x"));
}

TEST_F(CloneRestorationTableTest, PartialFamiliesAreNotItsBusiness) {
  Import({{{1, {"x"}}}, ECloneFamilyType::Partial});
  EXPECT_EQ(fTable.RestorePreservedClone("x", kKey, nullptr).error, kStatusBadParameter);
  EXPECT_EQ(fTable.RestorePreservedClone("x", kKey + 1, nullptr).value, nullptr);
}

}  // namespace
