/*
 * Tests descriptors from their creation to the URL that is read out of them. Found does the whole
 * round for some bytes: create, convert, dispose. The tests feed it file references, bookmarks and
 * URL texts, both fitting and unfitting.
 */
#include "tamsket/Descriptor.h"

#include "foundation/LegacyReferences.h"
#include "platform/items/Bookmark.h"
#include "tests/TemporaryFolder.h"

namespace {

// The path of the item that a descriptor with these bytes leads to.
std::string Found(uint32_t type, const void* bytes, size_t length) {
  ZqDesc descriptor;
  EXPECT_EQ(ZqCreateDesc(type, bytes, length, &descriptor), kStatusOK);
  // The URL is read after the descriptor is disposed of, so it must not depend on the descriptor's
  // data.
  const TRef<QkURLRef> url = CreateQkURLFromZqDesc(descriptor);
  ZqDisposeDesc(&descriptor);
  EXPECT_EQ(descriptor.data, nullptr);
  return url ? std::string(url->path()->utf8()) : "nothing";
}

TEST(Descriptor, LeadsToItsItemAndToNothingOnceThatIsGone) {
  const TemporaryFolder folder;
  const std::string path = folder.Write("file"), renamed = folder.Path("renamed");
  const TRef<ZvURL*> url = ZvURL::fileURL(ZvString::withFileName(path).get(), false);
  FSRef reference;
  ASSERT_TRUE(FSRefFromQkURL(url.get(), &reference));
  TRef<ZvData*> bookmark;
  QkURLCreateBookmarkData(url.get(), nullptr, bookmark);
  ASSERT_TRUE(bookmark);

  const auto byReference = [&] {
    return Found(kZqTypeFileReference, &reference, sizeof reference);
  };
  const auto byBookmark = [&] {
    return Found(kZqTypeBookmarkData, bookmark->bytes().data(), bookmark->length());
  };
  // Reference and bookmark were made under the old name. They must follow the item to its new one,
  // which a stored path could not do.
  std::filesystem::rename(path, renamed);
  EXPECT_EQ(byReference(), renamed);
  EXPECT_EQ(byBookmark(), renamed);
  std::filesystem::remove(renamed);
  EXPECT_EQ(byReference(), "nothing");
  EXPECT_EQ(byBookmark(), "nothing");
}

TEST(Descriptor, IsReadAsWhatItsTypeSays) {
  // The %20 is decoded on the way to the path, giving "/a b".
  const std::string text = "file:///a%20b";
  EXPECT_EQ(Found(kZqTypeFileURL, text.data(), text.size()), "/a b");
  // The byte 0xff occurs in no UTF-8 text, so there is no URL to read.
  EXPECT_EQ(Found(kZqTypeFileURL, "\xff", 1), "nothing");
  EXPECT_EQ(Found(kZqTypeFileURL, nullptr, 0), "nothing");
  // The same 13 bytes under another type are not taken for a URL: the type alone decides how they
  // are read.
  EXPECT_EQ(Found(kZqTypeFileReference, text.data(), text.size()), "nothing");
  EXPECT_EQ(Found(kZqTypeBookmarkData, text.data(), text.size()), "nothing");
  EXPECT_EQ(Found(kZqTypeNull, text.data(), text.size()), "nothing");
}

TEST(Descriptor, NeedsItsArguments) {
  ZqDesc descriptor;
  EXPECT_EQ(ZqCreateDesc(kZqTypeFileURL, nullptr, 1, &descriptor), kStatusNoValue);
  EXPECT_EQ(ZqCreateDesc(kZqTypeFileURL, "a", 1, nullptr), kStatusNoValue);
  // The failed creation above has already made the descriptor empty; without that, this would
  // release an uninitialized pointer.
  ZqDisposeDesc(&descriptor);
  ZqDisposeDesc(nullptr);
}

}  // namespace
