#include "nodes/sync/ChildrenMatch.h"

#include <filesystem>

#include "fsinfo/RecordTest.h"

namespace {

namespace fs = std::filesystem;

class ChildrenMatch : public RecordTest {
 protected:
  using Records = std::vector<TFSInfo::Ptr>;

  // As "old>new", "+new" and "-old".
  static std::string Told(const Records& children, const Records& listed) {
    const TMatch match = MatchItems(children, listed, Renames::kOfAllItems);
    std::string text;
    for (const TMatch::Pair& pair : match.pairs)
      text += children[pair.child]->Name().Str() + ">" + listed[pair.listed]->Name().Str() + " ";
    for (const size_t i : match.added) text += "+" + listed[i]->Name().Str() + " ";
    for (const size_t i : match.vanished) text += "-" + children[i]->Name().Str() + " ";
    return text;
  }

  static TFSInfo::Ptr AsPlaceholder(TFSInfo::Ptr record, const std::string& item) {
    record->Set(RecordFlag::kPlaceholder);
    record->Store(&CloudPart::promisedName, Text(item));
    return record;
  }
};

TEST_F(ChildrenMatch, NamesComeBeforeIdentities) {
  const Records children = {FileRecord("a"), FileRecord("b")};
  fs::rename(At("a"), At("c"));
  fs::rename(At("b"), At("a"));
  EXPECT_EQ(Told(children, {Listed("c"), Listed("a")}), "a>a +c -b ");
}

TEST_F(ChildrenMatch, EachOfTwoRenamedHardLinksKeepsANode) {
  File("a");
  fs::create_hard_link(At("a"), At("b"));
  const Records children = {Listed("a"), Listed("b")};
  for (const char* name : {"c", "d", "e"}) fs::create_hard_link(At("a"), At(name));
  EXPECT_EQ(Told(children, {Listed("c"), Listed("d"), Listed("e")}), "a>c b>d +e ");
}

TEST_F(ChildrenMatch, OfTwoChildrenWithOneNameOneStays) {
  File("a");
  EXPECT_EQ(Told({Listed("a"), Listed("a")}, {Listed("a")}), "a>a -a ");
}

TEST_F(ChildrenMatch, RecordsThatWereNeverFetchedGoByNameAndKind) {
  File("a");
  File("b");
  const Records children = {NeverFetched("a"), NeverFetched("b")};
  fs::remove(At("b"));
  Folder("b");
  EXPECT_EQ(Told(children, {NeverFetched("a"), NeverFetched("b")}), "a>a +b -b ");
}

TEST_F(ChildrenMatch, AnItemAndItsPlaceholderAreOneChild) {
  const TFSInfo::Ptr item = FileRecord("a");
  const TFSInfo::Ptr placeholder = AsPlaceholder(FileRecord("p"), "a");
  EXPECT_EQ(Told({item}, {placeholder}), "a>p ");
  EXPECT_EQ(Told({placeholder}, {item}), "p>a ");
  EXPECT_EQ(Told({item}, {placeholder, Listed("a")}), "a>a +p ");
}

}  // namespace
