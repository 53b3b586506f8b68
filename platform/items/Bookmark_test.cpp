/*
 * Makes bookmark data for items in a temporary folder, changes the disk and checks where the data
 * lead then. The data are kept in fData, which Resolve and Value read, so Remember or an
 * assignment has to come first. Resolve puts every outcome into one short text, so that a single
 * comparison covers path, staleness and error. The last tests write the data to an alias file and
 * read them back.
 */
#include "platform/items/Bookmark.h"

#include "platform/formats/PropertyList.h"
#include "platform/items/AliasFile.h"
#include "platform/items/ResourceValues.h"
#include "tests/TemporaryFolder.h"

namespace {

TRef<ZvURL*> URL(const std::string& path) {
  // Never marked as a folder, even where the path names one. Making the data takes the kind from
  // the disk.
  return ZvURL::fileURL(ZvString::withFileName(path).get(), false);
}

class BookmarkTest : public testing::Test {
 protected:
  void Remember(const std::string& name) {
    // A null error means success. The data are made relative to fAlias, whose file need not exist
    // for that.
    ASSERT_FALSE(QkURLCreateBookmarkData(URL(fFolder.Path(name)).get(), fAlias.get(), fData));
  }
  // Where the data lead from the folder of the test; with a star when they are stale.
  std::string Resolve() { return Resolve(fFolder.Path("alias")); }
  // Gives "file" when the item is where it was, "renamed*" when it was found in another way, and
  // "error" with the code when it was not found.
  std::string Resolve(const std::string& alias) {
    TRef<ZvURL*> url;
    bool isStale = false;
    if (const TRef<QkErrorRef> error =
            QkURLCreateByResolvingBookmarkData(fData.get(), URL(alias).get(), url, isStale))
      return "error " + std::to_string(error->code());
    std::string path(url->path()->utf8());
    // Removes the folder and the slash after it: of /tmp/x/file, with /tmp/x as the folder, "file"
    // is left. A path elsewhere stays whole.
    if (path.starts_with(fFolder.Path())) path.erase(0, fFolder.Path().size() + 1);
    return path + (isStale ? "*" : "");
  }
  std::string Value(ZvString* key) {
    const TRef<ZvObject*> value = QkURLCopyResourcePropertyForKeyFromBookmarkData(key, fData.get());
    return value ? value->description() : "none";
  }
  void Move(const std::string& from, const std::string& to) {
    std::filesystem::rename(fFolder.Path(from), fFolder.Path(to));
  }

  const TemporaryFolder fFolder;
  // Needs the path of fFolder, which must therefore be declared first.
  const TRef<ZvURL*> fAlias = URL(fFolder.Path("alias"));
  TRef<ZvData*> fData;
  const std::string kNotFound = "error " + std::to_string(kENOENT);
  const std::string kNoBookmark = "error " + std::to_string(kEINVAL);
};

TEST_F(BookmarkTest, FindsAnItemThatWasRenamed) {
  // The second name is UTF-8 beyond ASCII, the third is no UTF-8 at all. All must come back byte
  // for byte.
  for (const std::string name : {"file", "caf\xC3\xA9", "not UTF-8 \xFF"}) {
    fFolder.Write(name);
    Remember(name);
    EXPECT_EQ(Resolve(), name);
    Move(name, "renamed");
    EXPECT_EQ(Resolve(), "renamed*");
    std::filesystem::remove(fFolder.Path("renamed"));
    EXPECT_EQ(Resolve(), kNotFound);
  }
}

TEST_F(BookmarkTest, TakesTheNewFileWhenAFileWasSavedAnew) {
  fFolder.Write("text");
  Remember("text");
  Move("text", "text~");
  fFolder.Write("text", "new");
  // The old file still exists as "text~", but for a file what lies at the old path comes before a
  // search by inode.
  EXPECT_EQ(Resolve(), "text*");

  fFolder.MakeFolder("work");
  Remember("work");
  Move("work", "old work");
  fFolder.MakeFolder("work");
  // For a folder it is the other way round: the renamed one is found before the new one at its
  // path is considered.
  EXPECT_EQ(Resolve(), "old work*");
}

TEST_F(BookmarkTest, FindsAnItemThatMovedTogetherWithTheAlias) {
  fFolder.MakeFolder("disk/folder");
  fFolder.Write("disk/folder/file");
  ASSERT_FALSE(QkURLCreateBookmarkData(URL(fFolder.Path("disk/folder/file")).get(),
                                       URL(fFolder.Path("disk/alias")).get(), fData));
  Move("disk", "other");
  // The original path is gone, but "folder/file", taken from the folder of the moved alias, leads
  // to the item.
  EXPECT_EQ(Resolve(fFolder.Path("other/alias")), "other/folder/file*");
  // From an alias outside the moved folder, the same relative path names nothing, and the folders
  // that would be searched for a new name are gone too.
  EXPECT_EQ(Resolve(), kNotFound);
}

TEST_F(BookmarkTest, TellsWhatTheItemWas) {
  const std::string path = fFolder.MakeFolder("folder");
  Remember("folder");
  // With the folder gone, the answers below can come only from the data.
  std::filesystem::remove(path);
  EXPECT_EQ(Value(kQkURLNameKey), "folder");
  EXPECT_EQ(Value(kQkURLBookmarkOriginalPathKey), path);
  EXPECT_EQ(Value(kQkURLIsDirectoryKey), kQkBooleanTrue->description());
  EXPECT_EQ(Value(kQkURLIsVolumeKey), kQkBooleanFalse->description());
  EXPECT_EQ(Value(kQkURLVolumeIsLocalKey), kQkBooleanTrue->description());
  // The size is not among the values that are kept.
  EXPECT_EQ(Value(kQkURLFileSizeKey), "none");
}

TEST_F(BookmarkTest, KeepsTheURLOfAServer) {
  const TRef<ZvURL*> server = ZvURL::withString("smb://host/share"_qk);
  ASSERT_FALSE(QkURLCreateBookmarkData(server.get(), nullptr, fData));
  TRef<ZvURL*> url;
  // Starts as true, so that the check below proves that resolving sets it.
  bool isStale = true;
  ASSERT_FALSE(QkURLCreateByResolvingBookmarkData(fData.get(), nullptr, url, isStale));
  EXPECT_TRUE(QkEqual(url.get(), server.get()));
  EXPECT_FALSE(isStale);
}

TEST_F(BookmarkTest, RefusesDataOfAnotherForm) {
  const auto resolve = [&](const TRef<ZvObject*>& list) {
    fData = QkPropertyListWrite(list.get(), QkPropertyListFormat::Binary);
    return Resolve();
  };
  ZvString* const urlKey = _kQkURLBookmarkURLStringKey;
  ZvString* const pathKey = kQkURLBookmarkOriginalPathKey;
  // Neither text nor a dictionary without the URL counts as bookmark data, hence EINVAL for these
  // two.
  EXPECT_EQ(resolve("text"_qk), kNoBookmark);
  EXPECT_EQ(resolve(ZvDictionary::with({{pathKey, "/"_qk}})), kNoBookmark);
  // The URL entry is there, so these are bookmark data, but entries of the wrong type count as
  // missing. No place is left to look at, hence ENOENT.
  EXPECT_EQ(resolve(ZvDictionary::with({{urlKey, kQkBooleanTrue}, {pathKey, kQkBooleanTrue}})),
            kNotFound);
  // "etc" is relative and is dropped, so there is no place here either.
  EXPECT_EQ(resolve(ZvDictionary::with({{urlKey, "file:///"_qk}, {pathKey, "etc"_qk}})), kNotFound);
  fData = ZvData::with(std::vector<uint8_t>());
  EXPECT_EQ(Resolve(), kNoBookmark);
}

// -- Alias files

bool IsAlias(const std::string& path) {
  TRef<ZvObject*> value;
  QkURLCopyResourcePropertyForKey(URL(path).get(), kQkURLIsAliasFileKey, value);
  // A value that could not be read stays null and counts as no alias.
  return value == kQkBooleanTrue;
}

TEST_F(BookmarkTest, IsKeptInAnAliasFile) {
  fFolder.Write("alias");
  fFolder.Write("file");
  // The first round writes to an empty file, the second replaces the data of an alias, here with
  // data about the alias itself.
  for (const char* name : {"file", "alias"}) {
    Remember(name);
    ASSERT_FALSE(QkURLWriteBookmarkDataToFile(fData.get(), fAlias.get()));
    EXPECT_TRUE(IsAlias(fFolder.Path("alias")));
    EXPECT_TRUE(QkEqual(QkURLCreateBookmarkDataFromFile(fAlias.get()).get(), fData.get()));
  }
}

TEST_F(BookmarkTest, ReplacesNothingButAnAlias) {
  Remember("");
  const std::string path = fFolder.Write("alias", "somebody's text");
  TRef<QkErrorRef> error = QkURLWriteBookmarkDataToFile(fData.get(), fAlias.get());
  ASSERT_TRUE(error);
  EXPECT_EQ(error->code(), kEEXIST);
  // The refusal must come before anything is changed, both the content and the mark checked next.
  EXPECT_EQ(fFolder.Read("alias"), "somebody's text");
  EXPECT_FALSE(IsAlias(path));
  EXPECT_FALSE(QkURLCreateBookmarkDataFromFile(fAlias.get()));

  std::filesystem::remove(path);
  fFolder.MakeLink("alias", fFolder.Write("target"));
  // The target is empty and would be accepted by itself, so the error shows that the link was not
  // followed.
  EXPECT_TRUE(QkURLWriteBookmarkDataToFile(fData.get(), fAlias.get()));
  EXPECT_EQ(fFolder.Read("target"), "");
}

}  // namespace
