/*
 * Checks that a URL written to a location file lands in both forks and is read back by the right
 * precedence: the data fork first, then the resource that the drag table names, then the one with
 * the usual ID. The fixture writes and reads through one record, and the tests damage, swap or
 * block what lies beneath it. Failed writes must leave the old URL, and a file that is not the
 * record's must stay as it was.
 */
#include <cerrno>

#include "fsinfo/changes/ChangeTest.h"
#include "tests/InterceptedCalls.h"

namespace {

class LocationFileTest : public ChangeTest {
 protected:
  int32_t Add(const TString& url) const {
    return fFile->AddURLData(ZvURL::withString(url.Held()).get());
  }
  std::string Location(int32_t expected = kStatusOK) const {
    TRef<QkURLRef> url;
    EXPECT_EQ(fFile->CopyLocationDataFromFile(url), expected);
    return url ? url->description() : "none";
  }

  TFSInfo::Ptr fFile = FileWithFork("a.webloc");
};

// The record still knows the file as empty.
TEST_F(LocationFileTest, IsWrittenToBothForksAndReadBackAtOnce) {
  // The longer URL goes first, so that remains of it would show behind the end of the second list.
  ASSERT_EQ(Add("https://example.org/a/rather/long/path"), kStatusOK);
  ASSERT_EQ(Add("https://example.org/?a&b"), kStatusOK);
  EXPECT_THAT(Read("a.webloc"),
              testing::AllOf(testing::StartsWith("<?xml"), testing::ContainsRegex("</plist>\n?$")));
  EXPECT_EQ(Resource(*fFile, "TEXT"_4cc, 256), "https://example.org/?a&b");
  EXPECT_EQ(DragTable::Parse(DataOf(Resource(*fFile, "drag"_4cc, 128))->bytes())->entries,
            (std::vector<DragTable::Entry>{{"TEXT"_4cc, 256}, {"url "_4cc, 256}}));
  // Now the forks disagree, and the data fork must win.
  AddResource(*fFile, "url "_4cc, 256, "https://in.the.fork/");
  EXPECT_EQ(Location(), "https://example.org/?a&b");
}

TEST_F(LocationFileTest, NoURLWritesNothing) {
  EXPECT_EQ(fFile->AddURLData(nullptr), kStatusOK);
  // The file reads as empty and the missing resource as "none", so the sum shows that neither fork
  // was written.
  EXPECT_EQ(Read("a.webloc") + Resource(*fFile, "drag"_4cc, 128), "none");
  EXPECT_EQ(Location(), "none");
  fFile = FileRecord("a.txt");
  EXPECT_EQ(Location(kStatusNoSuchThing), "none");
}

TEST_F(LocationFileTest, TheDragTableSaysWhichResourceCounts) {
  // The length is given because the text holds a zero: 12 characters, the zero and 4 more make 17.
  AddResource(*fFile, "url "_4cc, 256, std::string("ftp://usual/\0rest", 17));
  AddResource(*fFile, "url "_4cc, 7, "ftp://other/");
  EXPECT_EQ(Location(), "ftp://usual/");
  // The fork has no URL resource 6, so the search goes on to 7 and ends before it comes to 256.
  AddDragTable(*fFile, {{"TEXT"_4cc, 7}, {"url "_4cc, 6}, {"url "_4cc, 7}, {"url "_4cc, 256}}, 1);
  EXPECT_EQ(Location(), "ftp://other/");
  // Resource 256 still exists, but a table that yields no URL does not lead back to the usual ID.
  AddDragTable(*fFile, {{"url "_4cc, 7}}, /*missing=*/1);
  EXPECT_EQ(Location(), "none");
  AddDragTable(*fFile, {});
  EXPECT_EQ(Location(kStatusNotClipping), "none");
}

TEST_F(LocationFileTest, ADamagedDataForkGivesWayToTheResources) {
  ASSERT_EQ(Add("https://example.org/"), kStatusOK);
  const std::string whole = Read("a.webloc");
  // Tries each shorter beginning of the list, from the empty file to all but the last byte.
  for (size_t size = 0; size < whole.size(); ++size) {
    Write("a.webloc", whole.substr(0, size));
    EXPECT_EQ(Location(), "https://example.org/") << size;
  }
  // A sound list whose URL is a boolean, beside a resource fork that cannot be parsed: no URL, yet
  // no error.
  WriteList("a.webloc", ZvDictionary::with({{"URL"_qk, kQkBooleanTrue}}));
  SetAttribute("a.webloc", Files::kResourceForkName, "bplist00 and nothing sound");
  EXPECT_EQ(Location(), "none");
}

TEST_F(LocationFileTest, AWriteThatFailsLeavesBothForks) {
  ASSERT_EQ(Add("https://old/"), kStatusOK);
  // One round fails the writes by descriptor, the other the setting of the extended attribute.
  const std::vector<uint32_t> writes[] = {{SYS_pwrite64}, {SYS_fsetxattr}};
  for (const std::vector<uint32_t>& calls : writes) {
    int32_t status = kStatusOK;
    if (!InterceptCalls(
            calls, [] { return EIO; }, [&] { status = Add("https://new/"); }))
      GTEST_SKIP() << "no calls can be intercepted";
    EXPECT_EQ(status, kStatusIOError);
    EXPECT_EQ(Location(), "https://old/");
    // Location() is content with the data fork, so the resource has to be checked by itself.
    EXPECT_EQ(Resource(*fFile, "url "_4cc, 256), "https://old/");
  }
}

TEST_F(LocationFileTest, IsNotWrittenThroughASymlink) {
  File("precious", "text");
  fFile = LinkRecord("b.webloc", "precious");
  EXPECT_NE(Add("https://example.org/"), kStatusOK);
  EXPECT_EQ(Read("precious"), "text");
}

// Round N puts another file in the record's place just before the Nth openat of the write. The
// rounds end when the write makes fewer than N such calls, which shows in "other" still being
// there.
TEST_F(LocationFileTest, SparesAFileThatTakesItsPlaceAtAnyMoment) {
  for (int moment = 1;; ++moment) {
    std::filesystem::remove(At("a.webloc"));
    fFile = FileWithFork("a.webloc");
    FileWithFork("other");
    int calls = 0;
    const auto swap = [&] {
      if (++calls == moment) std::filesystem::rename(At("other"), At("a.webloc"));
      return kLetCallPass;
    };
    if (!InterceptCalls({SYS_openat}, swap, [&] { Add("news:a"); }))
      GTEST_SKIP() << "no calls can be intercepted";
    if (Has("other")) break;
    // Whatever the moment, the newcomer must have got neither a list nor a URL resource.
    EXPECT_EQ(Read("a.webloc"), "") << moment;
    EXPECT_EQ(Resource(*Record("a.webloc"), kClippingURLCode, kClippingResourceID), "none")
        << moment;
  }
}

}  // namespace
