/*
 * Writes bookmark files into the test's home folder and checks what comes out, both as dates of
 * paths and as a list of one program's documents. Record wraps bookmarks in a sound root element,
 * while Write takes any text, so that damaged files can be tried as well.
 */
#include "platform/lists/RecentFiles.h"

#include <filesystem>

#include "platform/lists/ListTest.h"

namespace {

// Dates count in seconds from the start of 2001 in UTC, so 2001-01-02 is one kDay.
constexpr QkAbsoluteTime kDay = 24 * 60 * 60;

class RecentFilesTest : public ListTest {
 protected:
  static std::string Program(const std::string& name, const std::string& date) {
    return "<bookmark:application name='" + name + "' exec='run %u' modified='" + date + "'/>";
  }
  static std::string Bookmark(const std::string& url, const std::string& dates,
                              const std::string& programs = "") {
    return "<bookmark href='" + url + "' " + dates +
           "><info><metadata owner='http://freedesktop.org'><bookmark:applications>" + programs +
           "</bookmark:applications></metadata></info></bookmark>";
  }
  void Record(const std::string& bookmarks) {
    Write(
        "<xbel version='1.0' "
        "xmlns:bookmark='http://www.freedesktop.org/standards/desktop-bookmarks'>" +
        bookmarks + "</xbel>");
  }
  void Write(const std::string& text) {
    // The draft exists beside the old file before it takes its place, so the two are different
    // items and a kept reading of the old one is not used for the new.
    std::filesystem::rename(fHome.Write("draft", text),
                            fHome.MakeFolder(".local/share") + "/recently-used.xbel");
  }
};

TEST_F(RecentFilesTest, TellsTheLatestDateOfAPath) {
  EXPECT_EQ(LastUsedDateOfPath("/a b\xE9"), std::nullopt);
  // The first case has its latest date in the middle attribute. In the third, 02:00 at +02:00 is
  // midnight UTC, one day after the start. The last has a month 13, a word, and a stray character
  // after the seconds, and none of them may count.
  const std::pair<const char*, std::optional<QkAbsoluteTime>> cases[] = {
      {"added='2001-01-02T00:00:00Z' modified='2001-01-04T00:00:00Z' "
       "visited='2001-01-03T00:00:00Z'",
       3 * kDay},
      {"visited='2001-01-01T00:00:01.500000Z'", 1.5},
      {"modified='2001-01-02T02:00:00+02:00'", kDay},
      {"visited='1969-12-31T23:59:59Z'", std::nullopt},
      {"modified='2001-13-01T00:00:00Z' added='soon' visited='2001-01-01T00:00:00?'", std::nullopt},
  };
  for (const auto& [dates, expected] : cases) {
    // The escape %E9 stands for a single byte that is not valid UTF-8, so this also checks that
    // paths are compared as bytes.
    Record(Bookmark("file:///a%20b%E9", dates));
    EXPECT_EQ(LastUsedDateOfPath("/a b\xE9"), expected) << dates;
  }
}

TEST_F(RecentFilesTest, ListsWhatOneProgramUsedTheLatestFirst) {
  const std::string other = Program("org.viewer", "2020-01-09T00:00:00Z");
  // The other program used "first" later than anything else here, which must not move it up in the
  // editor's list. The bookmark without a URL would come first if it were let in.
  Record(Bookmark("file:///first", "", Program("org.editor", "2020-01-01T00:00:00Z") + other) +
         Bookmark("file:///other", "", other) +
         Bookmark("no URL", "", Program("org.editor", "2020-01-03T00:00:00Z")) +
         Bookmark("file:///second", "", Program("org.editor", "2020-01-02T00:00:00Z")));
  // This type of list needs the name of a program.
  EXPECT_FALSE(XjSharedFileListCreate(kXjSharedFileListApplicationRecentDocuments));
  fList =
      XjSharedFileListCreate(kXjSharedFileListApplicationRecentDocuments, "org.editor"_qk).get();
  EXPECT_EQ(Names(), "second first");

  // The list has been read above, so observing it brings no notice by itself, and the wait below
  // is for the new record.
  Observe();
  const std::string path = fHome.Write("third");
  Record(Bookmark("file://" + path, "", Program("org.editor", "2020-01-04T00:00:00Z")));
  AwaitNotice();
  EXPECT_EQ(TargetOf(Item("third")), path);
}

TEST_F(RecentFilesTest, ADamagedFileGivesNoListAndNoDates) {
  // The texts are XML that breaks off, sound XML with another root, and bytes that are no XML.
  for (const char* const text : {"<xbel><bookmark href='file:///a'", "<html/>", "\xFF\xFE"}) {
    Write(text);
    EXPECT_FALSE(XjSharedFileListCreate(kXjSharedFileListApplicationRecentDocuments, "a"_qk));
    EXPECT_EQ(LastUsedDateOfPath("/a"), std::nullopt);
  }
}

}  // namespace
