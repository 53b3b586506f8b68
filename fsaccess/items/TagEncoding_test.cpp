/*
 * Encodes tags, decodes them again and compares, then feeds in broken strings, lists of tags and
 * the dictionaries of clients. The helpers build colour data and string arrays from plain
 * literals, so that the expected values can be written as they stand on disk.
 */
#include "fsaccess/items/TagEncoding.h"

#include <gtest/gtest.h>

namespace {

TRef<QkDataRef> Colour(std::vector<uint16_t> components) {
  const auto* const bytes = reinterpret_cast<const uint8_t*>(components.data());
  // Lays the components out in the machine's byte order, as the encoder expects them.
  return ZvData::with(std::span(bytes, components.size() * sizeof(uint16_t)));
}

TRef<ZvArray*> Strings(std::initializer_list<const char*> texts) {
  std::vector<TRef<ZvObject*>> objects;
  for (const char* text : texts) objects.push_back(ZvString::withUTF8(text));
  return ZvArray::with(std::move(objects));
}

TEST(TagEncoding, EncodesAndDecodesNamesWithColours) {
  const struct {
    std::vector<uint16_t> colour;
    const char* encoded;
  } cases[] = {
      {{}, "Work"},
      {{0}, "Work\n0"},
      {{6}, "Work\n6"},
      {{65535, 0, 0, 65535}, "Work\n65535.0.0.65535"},
  };
  for (const auto& [components, encoded] : cases) {
    const TRef<QkDataRef> colour = Colour(components);
    const auto text = TagEncoding::CreateEncodedTagString("Work"_qk, colour.get());
    EXPECT_EQ(text->description(), encoded);

    const auto [name, decoded] = TagEncoding::DecodeEncodedTagString(text.get());
    EXPECT_TRUE(QkEqual(name.get(), "Work"_qk));
    // An empty colour is not written at all, so decoding gives null there and not empty data.
    EXPECT_TRUE(components.empty() ? !decoded : QkEqual(decoded.get(), colour.get())) << encoded;
  }
}

TEST(TagEncoding, KeepsTheNameWhenTheColourIsBroken) {
  // Three bytes are one and a half components.
  const TRef<QkDataRef> odd = ZvData::with(std::vector<uint8_t>{1, 2, 3});
  EXPECT_TRUE(QkEqual(TagEncoding::CreateEncodedTagString("Work"_qk, odd.get()).get(), "Work"_qk));

  // Nothing stands before the newline, so there is no name and hence no tag.
  EXPECT_FALSE(TagEncoding::DecodeEncodedTagString("\n6"_qk).first);
  // Covers an empty piece, letters after a number and a second newline at once; 1 and 2 are what
  // remains.
  const auto gap = TagEncoding::DecodeEncodedTagString("Work\n1..2x\n9"_qk).second;
  EXPECT_TRUE(QkEqual(gap.get(), Colour({1, 2}).get()));
  const auto none = TagEncoding::DecodeEncodedTagString("Work\n"_qk).second;
  // The newline alone tells that a colour was begun, so the data exists but is empty.
  ASSERT_TRUE(none);
  EXPECT_EQ(none->length(), 0u);
}

TEST(TagEncoding, ShowsTheLastColourAsLabel) {
  // The second tag is the later one and is asked first. Without a valid number it yields to the 2
  // of the first tag, while white yields to nothing and gives 0. The red of four components is
  // matched to the nearest label, 6.
  const struct {
    std::initializer_list<const char*> tags;
    int16_t label;
  } cases[] = {
      {{}, 0},
      {{"a\n2", "b"}, 2},
      {{"a\n2", "b\n0"}, 2},
      {{"a\n2", "b\n65535.65535.65535.0"}, 0},
      {{"a\n2", "b\n65535.0.0.65535"}, 6},
      {{"a\n2", "b\n8"}, 2},      // no label has this number
      {{"a\n2", "b\n65534"}, 2},  // nor this one
  };
  for (const auto& [tags, label] : cases)
    EXPECT_EQ(TagEncoding::ComputeEffectiveLabel(Strings(tags).get()), label);
}

TEST(TagEncoding, ReadsTheDictionariesOfClients) {
  const TRef<QkDictionaryRef> tag = TagEncoding::CreateTagDictionary("Work"_qk, Colour({3}).get());
  TRef<QkStringRef> name;
  int16_t colour = 0;
  // Both start as the opposite of what is expected, so the test shows that the call sets them.
  bool visible = false, pinned = true;
  EXPECT_EQ(TagEncoding::DecodeTagDictionary(tag.get(), name, colour, visible, pinned), 0);
  EXPECT_TRUE(QkEqual(name.get(), "Work"_qk));
  EXPECT_EQ(colour, 3);
  EXPECT_TRUE(visible);
  EXPECT_FALSE(pinned);

  const TRef<ZvArray*> tags = ZvArray::with({tag->copy(), tag->copy()});
  TRef<QkArrayRef> encoded;
  EXPECT_EQ(TagEncoding::EncodedTags(tags.get(), encoded), 0);
  EXPECT_TRUE(QkEqual(encoded.get(), Strings({"Work\n3", "Work\n3"}).get()));
  // The same tag twice counts as one name.
  EXPECT_EQ(TagEncoding::TagsFromAttributes(tags.get()).size(), 1u);

  // The key is there, but its value is no string, which is treated like a missing name.
  const TRef<ZvDictionary*> nameless = ZvDictionary::with({{kWayfenTagNameKey, kQkNull}});
  EXPECT_EQ(TagEncoding::DecodeTagDictionary(nameless.get(), name, colour, visible, pinned), -8050);
  const TRef<ZvArray*> broken = ZvArray::with({tag->copy(), nameless});
  // Emptied so that the last check can tell that the failed call assigned nothing, though its
  // first entry was good.
  encoded = nullptr;
  EXPECT_EQ(TagEncoding::EncodedTags(broken.get(), encoded), -8050);
  EXPECT_FALSE(encoded);
}

}  // namespace
