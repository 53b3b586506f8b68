/*
 * Compares pairs of real files by date, size and attributes, and checks how paths are cut at a
 * root and joined to a base. Dates are set by hand, so the expected order of two items does not
 * depend on when the test runs. Output arguments start with a leftover value where a test must
 * show that the call has overwritten it.
 */
#include "fsaccess/items/ItemTest.h"

namespace {

class URLInfoMergeTest : public ItemTest {
 protected:
  // The date is set after the text, because writing the text would change it again.
  Ptr FileOfDate(const std::string& name, QkAbsoluteTime date, const std::string& text = "") {
    File(name, text);
    Set(name, kQkURLContentModificationDateKey, ZvDate::with(date).get());
    return Item(name);
  }
};

TEST_F(URLInfoMergeTest, WholeSecondsAtTheDestinationDoNotMakeTheSourceNewer) {
  const Ptr fine = FileOfDate("a", 10.7), coarse = FileOfDate("b", 10);
  EXPECT_EQ(fine->CheckDestinationModificationDates(coarse.get(), false), 0);
  EXPECT_EQ(fine->CheckDestinationModificationDates(coarse.get(), true), 1);
  EXPECT_EQ(coarse->CheckDestinationModificationDates(fine.get(), false), -1);
  EXPECT_EQ(fine->CheckDestinationModificationDates(nullptr, false), 1);
  // An item that does not exist has no date and so ranks as the older one.
  EXPECT_EQ(Item("missing")->CheckDestinationModificationDates(fine.get(), false), -1);
  EXPECT_TRUE(TQkURLInfo::CanPreserveDatesExactly(fine, coarse));
}

TEST_F(URLInfoMergeTest, ItemsMatchByDateSizeAndAttributes) {
  const Ptr source = FileOfDate("source", 10, "ab");
  // The comparison never yields 9, so a later -1 was written by the call.
  int order = 9;
  EXPECT_FALSE(source->CompareForMerge(FileOfDate("newer", 11, "ab"), order, false, true));
  EXPECT_EQ(order, -1);
  EXPECT_FALSE(source->CompareForMerge(FileOfDate("longer", 10, "abc"), order, false, true));
  const Ptr same = FileOfDate("same", 10, "ab");
  EXPECT_TRUE(source->CompareForMerge(same, order, false, true));
  // An attribute does not touch the modification date, so date and size still agree and only the
  // attributes can make the difference.
  SetAttribute("same", "colour", "blue");
  EXPECT_FALSE(source->CompareForMerge(same, order, false, true));
}

TEST_F(URLInfoMergeTest, ARootEndsAtASlash) {
  const auto below = [&](const char* root, const char* path) {
    // A path outside the root must also empty this string, or the result would read "outsideleft
    // over".
    TString relative = "left over";
    return Item(path)->FileSystemRepresentationRelativeToSource(root, relative)
               ? relative.Str()
               : "outside" + relative.Str();
  };
  EXPECT_EQ(below("/a/b", "/a/b/c/d"), "/c/d");
  EXPECT_EQ(below("/a/b", "/a/b"), "");
  EXPECT_EQ(below("/", "/a"), "a");
  EXPECT_EQ(below("/a/b", "/a/bc"), "outside");
  EXPECT_EQ(below("/a/b", "/a"), "outside");
}

TEST_F(URLInfoMergeTest, FindsTheFileBelowABase) {
  File("base/file");
  Ptr found;
  ASSERT_EQ(
      Item()->CreateQkURLInfoWithFileSystemRepresentationRelativeToBase("/file", "base", found), 0);
  EXPECT_TRUE(found->IsRegularFile());
  // `found` still holds the file from the first call, so the null check below proves that a
  // failure clears it.
  EXPECT_EQ(Item()->CreateQkURLInfoWithFileSystemRepresentationRelativeToBase("/no", "base", found),
            -8060);
  EXPECT_EQ(found, nullptr);
}

}  // namespace
