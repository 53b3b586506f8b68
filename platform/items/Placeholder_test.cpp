/*
 * Writes property lists into a folder of its own for each test and follows them in both
 * directions, from the placeholder to its item and back. The other tests cover files that are no
 * placeholders and names that must not be followed.
 */
#include "platform/items/Placeholder.h"

#include <gtest/gtest.h>
#include <stdlib.h>

#include <filesystem>

#include "platform/formats/PropertyList.h"
#include "platform/items/ResourceKeys.h"

namespace {

class Placeholder : public testing::Test {
 protected:
  Placeholder() {
    // An array and not a pointer to the literal, because mkdtemp writes the final name into it.
    char path[] = "/tmp/placeholder-XXXXXX";
    fFolder = mkdtemp(path);
  }
  ~Placeholder() override { std::filesystem::remove_all(fFolder); }

  TRef<ZvURL*> URL(const std::string& name) {
    return ZvURL::fileURL(ZvString::withFileName(fFolder + "/" + name).get(), false);
  }

  // Replaces a file of the same name, and returns its URL so that a test can go on with it.
  TRef<ZvURL*> Write(const std::string& name, QkTypeRef list) {
    const TRef<ZvURL*> url = URL(name);
    const TRef<QkWriteStream*> stream = QkWriteStream::withURL(url.get());
    EXPECT_TRUE(stream->open());
    EXPECT_GT(QkPropertyListWrite(list, stream.get(), QkPropertyListFormat::Binary), 0u);
    EXPECT_TRUE(stream->close());
    return url;
  }

  std::string fFolder;
};

TEST_F(Placeholder, StandsForTheItemThatItDescribes) {
  const auto url =
      Write(".Photos.wyrf",
            ZvDictionary::with({{kQkURLNameKey, "Photos"_qk},
                                {kQkURLTotalFileSizeKey, ZvNumber::with(int64_t{7})},
                                {kQkURLFileResourceTypeKey, kQkURLFileResourceTypeDirectory}})
                .get());
  EXPECT_TRUE(_QkURLIsItemPromiseAtURL(url.get()));
  EXPECT_EQ(_QkURLCopyLogicalNameOfPromiseAtURL(url.get())->description(), "Photos");
  // The slash at the end comes from the type: the item is a directory, so its URL is made as one.
  EXPECT_EQ(_QkURLCopyLogicalURLOfPromiseAtURL(url.get())->description(),
            "file://" + fFolder + "/Photos/");
  EXPECT_TRUE(QkEqual(_QkURLPromiseCopyPhysicalURL(URL("Photos").get()).get(), url.get()));

  const TRef<QkDictionaryRef> known = PlaceholderDictionary(url.get());
  // The file gave 7 as the total size and had no entry for the file size.
  EXPECT_TRUE(QkEqual(known->objectForKey(kQkURLFileSizeKey), ZvNumber::with(int64_t{7}).get()));
  EXPECT_EQ(known->objectForKey(kQkURLIsDirectoryKey), kQkBooleanTrue);
}

TEST_F(Placeholder, IsOrdinaryWhenItDescribesNothing) {
  // The name fits, but the list is a string and not a dictionary.
  EXPECT_FALSE(_QkURLIsItemPromiseAtURL(Write(".a.wyrf", "text"_qk).get()));
  // The other way round: a dictionary, but the name lacks the dot in front.
  EXPECT_FALSE(_QkURLIsItemPromiseAtURL(Write("a.wyrf", ZvDictionary::with({}).get()).get()));
  EXPECT_FALSE(_QkURLPromiseCopyPhysicalURL(URL("missing").get()));
}

TEST_F(Placeholder, NeverLeadsOutOfItsFolder) {
  // A parent folder, a path of two parts and an empty name: none can name an item in this folder.
  for (ZvString* name : {".."_qk, "a/b"_qk, ""_qk}) {
    const auto url = Write(".a.wyrf", ZvDictionary::with({{kQkURLNameKey, name}}).get());
    EXPECT_FALSE(_QkURLCopyLogicalURLOfPromiseAtURL(url.get())) << name->description();
  }
}

}  // namespace
