#include <map>

#include "api/ClientTest.h"
#include "fsinfo/changes/ClippingFormat.h"
#include "platform/formats/PropertyList.h"
#include "tamsket/Legacy.h"

namespace {

class ClippingIteratorTest : public ClientTest {
 protected:
  using Flavors = std::map<uint32_t, std::string>;

  TRef<NodeRef> Clipping(const TRef<ZvDictionary*>& flavors) const {
    const TRef<ZvDictionary*> list = ZvDictionary::with({{"OSType-Data"_qk, flavors}});
    return FileHandle(
        "a.clipping",
        std::string(TextOf(*QkPropertyListWrite(list.get(), QkPropertyListFormat::Binary))));
  }
  static Flavors Walk(TypedDataIterator& iterator) {
    const TAutoRef data(QkDataCreateMutable());
    TypedDataRecord record = {0, data.get()};
    Flavors flavors;
    for (bool has = iterator.first(&iterator, &record); has;
         has = iterator.next(&iterator, &record))
      flavors[record.type] = TextOf(*record.data);
    return flavors;
  }
};

TEST_F(ClippingIteratorTest, GivesEachTypeThatTheFileNamesProperly) {
  const TRef<NodeRef> clipping = Clipping(ZvDictionary::with({{"TEXT"_qk, "a longer text"_qk},
                                                              {"RTF "_qk, "short"_qk},
                                                              {"abc"_qk, "no type"_qk},
                                                              {"bool"_qk, kQkBooleanTrue}}));
  TypedDataIterator iterator;
  ASSERT_EQ(GetNodeDataAsClipping(clipping.get(), &iterator), kStatusOK);
  const Flavors flavors = {{"TEXT"_4cc, "a longer text"}, {"RTF "_4cc, "short"}};
  EXPECT_EQ(Walk(iterator), flavors);
  EXPECT_EQ(Walk(iterator), flavors);
  EXPECT_FALSE(iterator.first(&iterator, nullptr));
  TypedDataRecord withoutData = {};
  EXPECT_TRUE(iterator.first(&iterator, &withoutData));
  iterator.dispose(&iterator);
  EXPECT_EQ(Walk(iterator), Flavors());
}

TEST_F(ClippingIteratorTest, GivesMoreThanSixteenBitsCanCount) {
  const TRef<ZvMutableDictionary*> flavors = ZvMutableDictionary::withCapacity(0);
  for (int i = 0; i < 70'000; ++i) {
    const std::string code = {static_cast<char>('a' + i % 20), static_cast<char>('a' + i / 20 % 20),
                              static_cast<char>('a' + i / 400 % 20),
                              static_cast<char>('a' + i / 8000)};
    flavors->setObject("x"_qk, Text(code).Held());
  }
  TypedDataIterator iterator;
  ASSERT_EQ(GetNodeDataAsClipping(Clipping(flavors).get(), &iterator), kStatusOK);
  EXPECT_EQ(Walk(iterator).size(), 70'000u);
  iterator.dispose(&iterator);
}

TEST_F(ClippingIteratorTest, OtherItemsGiveAnIteratorOverNothing) {
  TypedDataIterator iterator;
  EXPECT_EQ(GetNodeDataAsClipping(FileHandle("file").get(), &iterator), kStatusNotClipping);
  EXPECT_EQ(Walk(iterator), Flavors());
  EXPECT_EQ(GetNodeDataAsClipping(FileHandle("empty.clipping").get(), &iterator), kStatusOK);
  EXPECT_EQ(Walk(iterator), Flavors());
  iterator.dispose(&iterator);
  EXPECT_EQ(GetNodeDataAsClipping(RemovedHandle().get(), &iterator), kStatusNoItem);
  EXPECT_EQ(GetNodeDataAsClipping(Handle().get(), nullptr), kStatusNotClipping);
}

}  // namespace
