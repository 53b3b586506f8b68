#include "fsinfo/types/VersionData.h"

#include "fsinfo/RecordTest.h"
#include "tests/FakeSources.h"
#include "tests/SampleFont.h"

namespace {

using namespace std::string_literals;
using namespace SampleFont;

class VersionDataTest : public RecordTest {
 protected:
  // "short|long|system|copyright"
  static std::string Texts(const TFSInfo::Ptr& record) {
    EXPECT_EQ(record->FetchVersionMetaData(kFetchSynchronously), kStatusOK);
    std::string texts = ValueOf<TString>(record, prShortVersion).Str();
    for (const Property code : {prLongVersion, prSystemVersion, prCopyrightString})
      texts += "|" + std::string(ValueOf<TString>(record, code).Str());
    return texts;
  }

  void Bundle(const std::string& name, const std::string& version) const {
    File(name + "/Contents/Info.plist",
         "<plist><dict><key>QkBundleShortVersionString</key><string>" + version +
             "</string><key>QkBundleGetInfoString</key><integer>7</integer>"
             "<key>ZvHumanReadableCopyright</key><string>We</string></dict></plist>");
  }

  void AddResource(const std::string& name, uint32_t type, int16_t identifier,
                   const std::string& bytes,
                   ResourceFile::Fork fork = ResourceFile::Fork::Resource) const {
    if (!Has(name)) File(name);
    ResourceFile::create(At(name), fork);
    std::unique_ptr<ResourceFile> file;
    ASSERT_EQ(ResourceFile::open(At(name), fork, Files::Access::ReadWrite, file), kNoError);
    const std::vector<uint8_t> data(bytes.begin(), bytes.end());
    ASSERT_EQ(file->setResource(type, identifier, ZvData::with(data).get()), kNoError);
    ASSERT_EQ(file->close(), kNoError);
  }

  const std::string kResource =
      "......\3"
      "1.0\5Ours\xA9"s;
};

TEST_F(VersionDataTest, AreGatheredOnceAndOnlyOnRequest) {
  const auto record = FileRecord("plain.txt");
  EXPECT_EQ(Get<TString>(record, prShortVersion).second, kStatusPending);
  EXPECT_FALSE(record->Has(RecordFlag::kVersionsFetched));
  EXPECT_EQ(Get<TString>(record, prShortVersion, kFetchSynchronously).second, kStatusPending);
  AddResource("plain.txt", "vers"_4cc, 1, kResource);
  EXPECT_EQ(Texts(record), "|||");
}

TEST_F(VersionDataTest, OfFoldersOnlyBundlesHaveAny) {
  for (const char* name : {"Tool.app", "Kit.framework", "plain"}) Bundle(name, "2.1");
  EXPECT_EQ(Texts(Record("Tool.app")), "2.1|||We");
  EXPECT_EQ(Texts(Record("Kit.framework")), "2.1|||We");
  EXPECT_EQ(Texts(Record("plain")), "|||");
}

TEST_F(VersionDataTest, ComeFromResources) {
  AddResource("old", "gvrs"_4cc, 1, kResource);
  AddResource("old", "vers"_4cc, 2, "......\1x\6System");
  EXPECT_EQ(Texts(Record("old")), "1.0|Ours©|System|");

  for (const char* name : {"a.dfont", "a.other"})
    AddResource(name, "vers"_4cc, 1, kResource, ResourceFile::Fork::Data);
  EXPECT_EQ(Texts(Record("a.dfont")), "1.0|Ours©||");
  EXPECT_EQ(Record("a.other")->FetchVersionMetaData(kFetchSynchronously), kStatusPending);
}

TEST_F(VersionDataTest, ALengthThatLeadsOutOfTheResourceGivesNoText) {
  for (size_t size = 1; size < kResource.size(); ++size) {
    AddResource("cut", "vers"_4cc, 1, kResource.substr(0, size));
    EXPECT_EQ(Texts(Record("cut")), size < 10 ? "|||" : "1.0|||") << size;
  }
  AddResource("cut", "vers"_4cc, 1, "......\xFF\1x");
  EXPECT_EQ(Texts(Record("cut")), "|||");
}

TEST_F(VersionDataTest, FontsTellWhatTheyAgreeOn) {
  const Font a = {{kVersion, u"3"}, {kCopyright, u"A"}};
  const Font b = {{kVersion, u"3"}, {kCopyright, u"B"}};
  EXPECT_EQ(Texts(FileRecord("one.ttf", Bytes(a))), "3|3||A");
  EXPECT_EQ(Texts(FileRecord("one.otf", "OTTO" + Bytes(a).substr(4))), "3|3||A");
  EXPECT_EQ(Texts(FileRecord("two.ttc", Collection({a, b}))), "3|3||");
  EXPECT_EQ(Texts(FileRecord("three.ttc", Collection({a, b, a}))), "3|3||A");
  EXPECT_EQ(
      FileRecord("cut.ttf", Bytes(a).substr(0, 40))->FetchVersionMetaData(kFetchSynchronously),
      kStatusPending);
}

TEST_F(VersionDataTest, ADatalessItemIsNotRead) {
  const auto font = FileRecord("away.ttf", Bytes({{kVersion, u"3"}}));
  MakeDataless(At("away.ttf"));
  EXPECT_EQ(font->FetchVersionMetaData(kFetchSynchronously), kStatusPending);
}

TEST_F(VersionDataTest, AFresherRecordsTextsAreTakenWhenVersionsWereWantedOrByForce) {
  Bundle("Tool.app", "1.0");
  const auto asked = Record("Tool.app");
  const auto neverAsked = Record("Tool.app");
  Texts(asked);
  Bundle("Tool.app", "2.0");
  const auto newer = Record("Tool.app");
  PropertySet changed;
  EXPECT_FALSE(asked->SynchronizeVersions(*newer, changed));

  Texts(newer);
  EXPECT_FALSE(neverAsked->SynchronizeVersions(*newer, changed));
  EXPECT_TRUE(asked->SynchronizeVersions(*newer, changed));
  EXPECT_EQ(changed, PropertySet{prShortVersion});
  EXPECT_EQ(Texts(asked), "2.0|||We");

  neverAsked->SynchronizeVersionsForce(*newer, changed);
  EXPECT_EQ(changed, (PropertySet{prShortVersion, prCopyrightString}));
  EXPECT_EQ(ValueOf<TString>(neverAsked, prShortVersion), "2.0");
}

}  // namespace
