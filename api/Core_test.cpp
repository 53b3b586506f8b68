/*
 * Exercises the C functions for the basic objects, from strings and URLs to icons, through the
 * handles that a client would hold. What a Create or Copy function returns comes with a reference,
 * which TAutoRef takes over and drops at the end of the scope or statement. The last test runs
 * many of the functions over null and over an object of another type, where they must answer with
 * null, 0 or false.
 */
#include "tamsket/Core.h"

#include <gtest/gtest.h>

#include <cstring>
#include <string>

#include "platform/files/FileSecurity.h"
#include "platform/objects/Error.h"
#include "tamsket/PropertyValues.h"
#include "tests/SamplePictures.h"

namespace {

// The length goes along with the bytes, so that names which are no valid UTF-8 reach the string
// unchanged.
TRef<QkStringRef> String(std::string_view bytes) {
  return TAutoRef(QkStringCreateWithBytes(bytes.data(), bytes.size()));
}

// Missing bytes become "<null>", so that a failed call differs from an empty string in a
// comparison. The length is read only when there are bytes.
std::string Bytes(QkStringRef string) {
  size_t length;
  const char* bytes = QkStringGetBytes(string, &length);
  return bytes ? std::string(bytes, length) : "<null>";
}

// The number is read from the address of the value, so T must be as wide as the type says. Callers
// therefore write Number<int8_t>: a plain -8 would arrive as an int.
template <class T>
TRef<QkNumberRef> Number(QkNumberType type, T value) {
  return TAutoRef(QkNumberCreate(type, &value));
}

TEST(Core, AnyFileNameSurvivesStringsAndURLs) {
  // In turn: characters with a meaning in URLs, with a literal %20 that must not come back as a
  // space; the UTF-8 form of U+00E4; two bytes that are no UTF-8; and the encoded lone surrogate
  // U+DC80.
  for (const std::string path : {"/a b%20#?", "/\xc3\xa4", "/\xff\xc3", "/\xed\xb2\x80"}) {
    const TAutoRef url(QkURLCreateWithFileSystemPath(String(path).get(), /*isDirectory=*/false));
    const TAutoRef text(QkURLCopyString(url.get()));
    const TAutoRef parsed(QkURLCreateWithString(text.get()));
    // The way through the text must lose nothing: the parsed URL equals the first one and still
    // gives the same path bytes.
    EXPECT_TRUE(QkEqual(url.get(), parsed.get()));
    EXPECT_EQ(Bytes(TAutoRef(QkURLCopyFileSystemPath(parsed.get())).get()), path);
  }
  EXPECT_EQ(QkURLCreateWithFileSystemPath(String("relative").get(), false), nullptr);
  // Only a URL of a file has a path in the file system; one with another scheme gives null.
  EXPECT_EQ(QkURLCopyFileSystemPath(TAutoRef(QkURLCreateWithString("smb://a/b"_qk)).get()),
            nullptr);
}

TEST(Core, NumbersAreReadWithTheWidthOfTheirType) {
  EXPECT_EQ(QkNumberGetInt64(Number<int8_t>(kQkNumberSInt8, -8).get()), -8);
  EXPECT_EQ(QkNumberGetInt64(Number<int16_t>(kQkNumberSInt16, -1600).get()), -1600);
  EXPECT_EQ(QkNumberGetDouble(Number<int32_t>(kQkNumberSInt32, -320000).get()), -320000);
  EXPECT_EQ(QkNumberGetInt64(Number(kQkNumberSInt64, INT64_MIN).get()), INT64_MIN);
  EXPECT_EQ(QkNumberGetDouble(Number(kQkNumberDouble, 2.5).get()), 2.5);
  // 5 stands for a type that the function does not accept, so no number is made.
  EXPECT_EQ(Number(static_cast<QkNumberType>(5), 0), nullptr);
  // A boolean may be passed as a number and reads as 1.
  EXPECT_EQ(QkNumberGetInt64(reinterpret_cast<QkNumberRef>(kQkBooleanTrue)), 1);
}

TEST(Core, CollectionsHoldTheirObjects) {
  // Declared outside the block, so that the dictionary outlives the references of date and data
  // and has to hold the objects itself.
  TRef<QkDictionaryRef> dictionary;
  {
    const TAutoRef date(QkDateCreate(7));
    const TAutoRef data(QkDataCreate("abc", 3));
    // "date" comes twice. The later pair wins: kQkNull gives way to the date 7, and three pairs
    // leave two keys.
    const void* const keys[] = {"date"_qk, "data"_qk, "date"_qk};
    const void* const objects[] = {kQkNull, data.get(), date.get()};
    dictionary = TAutoRef(QkDictionaryCreate(keys, objects, 3));
  }
  const auto at = [&](const char* key) {
    return QkDictionaryGetObjectForKey(dictionary.get(), String(key).get());
  };
  EXPECT_EQ(QkDateGetAbsoluteTime(static_cast<QkDateRef>(at("date"))), 7);
  ASSERT_EQ(QkDataGetLength(static_cast<QkDataRef>(at("data"))), 3u);
  EXPECT_EQ(std::memcmp(QkDataGetBytes(static_cast<QkDataRef>(at("data"))), "abc", 3), 0);
  EXPECT_EQ(at("other"), nullptr);

  const TAutoRef keys(QkDictionaryCopyKeys(dictionary.get()));
  EXPECT_EQ(QkArrayGetCount(keys.get()), 2u);
  EXPECT_EQ(QkGetTypeID(QkArrayGetObjectAtIndex(keys.get(), 1)), kQkTypeString);
  // With two keys, index 2 is the first one past the end and gives null instead of reading on.
  EXPECT_EQ(QkArrayGetObjectAtIndex(keys.get(), 2), nullptr);
}

TEST(Core, SecurityLeavesWhatIsMinusOne) {
  // -1 leaves the owner unset, while group 0 is a real group. Of the mode 0100640 the bits for a
  // regular file are dropped and 0640 remains.
  const TAutoRef security(QkFileSecurityCreate(-1, 0, 0100640));
  EXPECT_EQ(security->owner, std::nullopt);
  EXPECT_EQ(security->group, 0u);
  EXPECT_EQ(security->mode, 0640u);
  EXPECT_EQ(security->accessList, std::nullopt);
}

TEST(Core, AnIconHasItsPictureOrNamesOfTheTheme) {
  const std::string bytes = SamplePNG(16);
  const TAutoRef png(QkDataCreate(bytes.data(), bytes.size()));
  const IconRef own = VKIconCreateWithPicture(png.get());
  // A further reference taken and given back must leave the icon alive for the reads below; the
  // last release then matches its creation.
  AcquireIconRef(own);
  ReleaseIconRef(own);
  EXPECT_TRUE(QkEqual(TAutoRef(VKIconCopyPicture(own)).get(), png.get()));
  EXPECT_EQ(QkArrayGetCount(TAutoRef(VKIconCopyNames(own)).get()), 0u);
  ReleaseIconRef(own);

  const IconRef ofTheme = QkIcon::withNames({"text-x-script", "text-x-generic"});
  const TAutoRef names(VKIconCopyNames(ofTheme));
  ASSERT_EQ(QkArrayGetCount(names.get()), 2u);
  EXPECT_TRUE(QkEqual(QkArrayGetObjectAtIndex(names.get(), 0), "text-x-script"_qk));
  EXPECT_FALSE(VKIconCopyPicture(ofTheme));
  EXPECT_FALSE(VKIconCreateWithPicture(TAutoRef(QkDataCreate("no picture", 10)).get()));
}

TEST(Core, NullAndObjectsOfAnotherTypeGetEmptyAnswers) {
  // kQkNull is a real object but of none of the types asked for, so it tests the type check where
  // nullptr tests the null check.
  for (const void* wrong : std::initializer_list<const void*>{nullptr, kQkNull}) {
    size_t length = 1;
    // The length starts at 1, which shows that the call sets it to 0 even when it has no bytes to
    // give.
    EXPECT_FALSE(QkStringGetBytes(static_cast<QkStringRef>(wrong), &length) || length);
    EXPECT_FALSE(QkURLCreateWithFileSystemPath(static_cast<QkStringRef>(wrong), false));
    EXPECT_FALSE(QkURLCreateWithString(static_cast<QkStringRef>(wrong)));
    EXPECT_FALSE(QkURLCopyFileSystemPath(static_cast<QkURLRef>(wrong)));
    EXPECT_FALSE(QkURLCopyString(static_cast<QkURLRef>(wrong)));
    EXPECT_FALSE(QkNumberGetInt64(static_cast<QkNumberRef>(wrong)));
    EXPECT_FALSE(QkNumberGetDouble(static_cast<QkNumberRef>(wrong)));
    EXPECT_FALSE(QkDateGetAbsoluteTime(static_cast<QkDateRef>(wrong)));
    EXPECT_FALSE(QkDataGetBytes(static_cast<QkDataRef>(wrong)));
    EXPECT_FALSE(QkDataGetLength(static_cast<QkDataRef>(wrong)));
    EXPECT_FALSE(QkUUIDGetBytes(static_cast<QkUUIDRef>(wrong)));
    EXPECT_FALSE(QkArrayGetObjectAtIndex(static_cast<QkArrayRef>(wrong), 0));
    EXPECT_FALSE(QkDictionaryGetObjectForKey(static_cast<QkDictionaryRef>(wrong), wrong));
    EXPECT_FALSE(QkDictionaryCopyKeys(static_cast<QkDictionaryRef>(wrong)));
    EXPECT_FALSE(QkErrorGetDomain(static_cast<QkErrorRef>(wrong)));
    EXPECT_FALSE(QkErrorGetCode(static_cast<QkErrorRef>(wrong)));
    EXPECT_FALSE(QkCopyValueForKey(wrong, "key"));
    const auto noIcon = static_cast<IconRef>(const_cast<void*>(wrong));
    EXPECT_FALSE(VKIconCopyNames(noIcon));
    EXPECT_FALSE(VKIconCopyPicture(noIcon));
    EXPECT_FALSE(VKIconCreateWithPicture(static_cast<QkDataRef>(wrong)));
  }
  const void* const withNull[] = {kQkNull, nullptr};
  EXPECT_FALSE(QkArrayCreate(withNull, 2));
  EXPECT_FALSE(QkArrayCreate(nullptr, 1));
  // The one key is kQkNull and the one object, an element further on, is nullptr: a null object is
  // refused like a null in an array.
  EXPECT_FALSE(QkDictionaryCreate(withNull, withNull + 1, 1));
  EXPECT_FALSE(QkStringCreateWithBytes(nullptr, 1));
  EXPECT_FALSE(QkDataCreate(nullptr, 1));
  EXPECT_FALSE(QkNumberCreate(kQkNumberDouble, nullptr));
  EXPECT_FALSE(QkUUIDCreate(nullptr));
}

}  // namespace
