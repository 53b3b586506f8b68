/*
 * Runs resource files against real files in a temporary folder: round trips in both forks, content
 * of other programs, paths that are no regular files, lists of a wrong shape and damaged bytes.
 * The fixture keeps one path and one open file, which a successful `Open` replaces. Tests that
 * need the resource fork for their content are skipped where the file system has no attributes.
 */
#include "platform/formats/ResourceFile.h"

#include <sys/stat.h>

#include "platform/files/FileAttributes.h"
#include "platform/formats/PropertyList.h"
#include "tests/TemporaryFolder.h"

namespace {

using Fork = ResourceFile::Fork;
using Files::Access;

constexpr uint32_t kIcon = 0x69636E73;
constexpr uint32_t kText = 0x54455854;

TRef<ZvData*> Data(const std::string& text) {
  return ZvData::with(std::vector<uint8_t>(text.begin(), text.end()));
}

class ResourceFileTest : public testing::Test {
 protected:
  ErrorNumber Open(Fork fork, Access access) {
    return ResourceFile::open(fPath, fork, access, fFile);
  }
  // Tells a missing resource from an empty one, which gives "". Needs an `Open` that succeeded
  // before, since `fFile` is dereferenced.
  std::string Text(uint32_t type, int16_t identifier) const {
    const QkDataRef data = fFile->resource(type, identifier);
    return data ? std::string(data->bytes().begin(), data->bytes().end()) : "<none>";
  }
  // Puts the list into the data fork as it is, past `setResource`, so that it can have shapes
  // which the class itself does not write.
  ErrorNumber OpenList(const TRef<ZvArray*>& list) {
    const TRef<ZvData*> bytes = QkPropertyListWrite(list.get(), QkPropertyListFormat::Binary);
    fFolder.Write("file", {bytes->bytes().begin(), bytes->bytes().end()});
    return Open(Fork::Data, Access::Read);
  }

  TemporaryFolder fFolder;
  // Must stay below `fFolder`: members are initialised in the order of their declaration, and this
  // one writes into the folder.
  const std::string fPath = fFolder.Write("file");
  std::unique_ptr<ResourceFile> fFile;
};

TEST_F(ResourceFileTest, KeepsResourcesInEitherFork) {
  // The data fork comes second and must still be empty then, which shows that filling the resource
  // fork has not touched it.
  for (const Fork fork : {Fork::Resource, Fork::Data}) {
    EXPECT_EQ(Open(fork, Access::ReadWrite), kENOATTR);
    const ErrorNumber created = ResourceFile::create(fPath, fork);
    if (created == kENOTSUP) GTEST_SKIP() << "no attributes in " << fFolder.Path();
    ASSERT_EQ(created, kNoError);
    EXPECT_EQ(ResourceFile::create(fPath, fork), kEEXIST);

    ASSERT_EQ(Open(fork, Access::ReadWrite), kNoError);
    EXPECT_EQ(fFile->setResource(kIcon, -16455, Data("old icon, a long one").get()), kNoError);
    EXPECT_EQ(fFile->setResource(kText, 256, Data("text").get()), kNoError);
    // The highest type and identifier, with no bytes: the ends of both ranges and an empty value
    // have to survive the round trip.
    EXPECT_EQ(fFile->setResource(0xFFFFFFFF, 32767, Data("").get()), kNoError);
    ASSERT_EQ(fFile->close(), kNoError);

    ASSERT_EQ(Open(fork, Access::ReadWrite), kNoError);
    // Four bytes take the place of twenty, so the fork is rewritten with a shorter value.
    EXPECT_EQ(fFile->setResource(kIcon, -16455, Data("icon").get()), kNoError);
    EXPECT_EQ(fFile->removeResource(kText, 256), kNoError);
    EXPECT_EQ(fFile->removeResource(kText, 256), kENOATTR);
    ASSERT_EQ(fFile->close(), kNoError);

    ASSERT_EQ(Open(fork, Access::Read), kNoError);
    EXPECT_EQ(Text(kIcon, -16455), "icon");
    EXPECT_EQ(Text(kIcon, 0), "<none>");
    EXPECT_EQ(Text(kText, 256), "<none>");
    EXPECT_EQ(Text(0xFFFFFFFF, 32767), "");
    // Opened for reading, the file refuses both kinds of change, even the removal of a resource
    // that it holds.
    EXPECT_EQ(fFile->setResource(kText, 1, Data("text").get()), kEACCES);
    EXPECT_EQ(fFile->removeResource(kIcon, -16455), kEACCES);
  }
}

TEST_F(ResourceFileTest, LeavesTheForkOfAnotherProgramAlone) {
  const std::vector<uint8_t> foreign(300, 7);
  if (Files::WriteAttribute(fPath, Files::kResourceForkName, foreign) == kENOTSUP)
    GTEST_SKIP() << "no attributes in " << fFolder.Path();
  EXPECT_EQ(Open(Fork::Resource, Access::ReadWrite), kEINVAL);
  EXPECT_EQ(ResourceFile::create(fPath, Fork::Resource), kEEXIST);
  // The refusals above are half of the test; the other half is that the 300 bytes are still there
  // unchanged.
  std::vector<uint8_t> value;
  EXPECT_EQ(Files::ReadAttribute(fPath, Files::kResourceForkName, value), kNoError);
  EXPECT_EQ(value, foreign);
}

TEST_F(ResourceFileTest, OpensOnlyFiles) {
  std::unique_ptr<ResourceFile> file;
  const std::string pipe = fFolder.Path("pipe");
  // Opening a pipe for reading normally waits for a writer. There is none here, so a plain open
  // would hang the test.
  ASSERT_EQ(mkfifo(pipe.c_str(), 0600), 0);
  const std::string link = fFolder.MakeLink("link", fPath);
  EXPECT_EQ(ResourceFile::open(pipe, Fork::Data, Access::Read, file), kEINVAL);
  EXPECT_EQ(ResourceFile::open(link, Fork::Data, Access::Read, file), kEINVAL);
  EXPECT_EQ(ResourceFile::open(fFolder.Path(), Fork::Data, Access::Read, file), kEISDIR);
  EXPECT_EQ(ResourceFile::create(fFolder.Path("missing"), Fork::Resource), kENOENT);
}

TEST_F(ResourceFileTest, RefusesListsOfAnotherForm) {
  const TRef<ZvObject*> type = ZvNumber::with(int64_t{kIcon});
  const TRef<ZvObject*> identifier = ZvNumber::with(int64_t{1});
  const TRef<ZvObject*> data = Data("icon");
  // The sound list comes first, to show that each refusal below is due to the one thing changed.
  EXPECT_EQ(OpenList(ZvArray::with({type, identifier, data})), kNoError);
  // In turn: too few elements, a string for the bytes, an identifier one above the int16_t range,
  // a negative type, a double for the type and a boolean for the identifier.
  const std::vector<TRef<ZvObject*>> lists[] = {
      {type},
      {type, identifier, "icon"_qk},
      {type, ZvNumber::with(int64_t{32768}), data},
      {ZvNumber::with(int64_t{-1}), identifier, data},
      {ZvNumber::with(1.0), identifier, data},
      {type, kQkBooleanTrue, data},
  };
  for (const auto& list : lists) EXPECT_EQ(OpenList(ZvArray::with(list)), kEINVAL);
}

// Under the sanitizers this shows every read outside the file.
TEST_F(ResourceFileTest, SurvivesAnyDamage) {
  ASSERT_EQ(ResourceFile::create(fPath, Fork::Data), kNoError);
  ASSERT_EQ(Open(Fork::Data, Access::ReadWrite), kNoError);
  fFile->setResource(kIcon, 1, Data(std::string(20, 'i')).get());
  fFile->setResource(kText, 2, Data("text").get());
  ASSERT_EQ(fFile->close(), kNoError);
  const std::string sound = fFolder.Read("file");
  const auto openDamaged = [&](const std::string& damaged) {
    std::filesystem::remove(fPath);  // ext4 waits for the disk when a file is emptied and written
    fFolder.Write("file", damaged);
    return Open(Fork::Data, Access::Read);
  };

  for (size_t i = 0; i < sound.size(); ++i) {
    // Each byte is set to three fixed values and to its own successor. A damaged list may still
    // open; then its icon is read too, so that bytes lying outside the file would show.
    for (const char value : {'\0', '\x7F', '\xFF', static_cast<char>(sound[i] + 1)}) {
      std::string damaged = sound;
      damaged[i] = value;
      if (openDamaged(damaged) == kNoError) Text(kIcon, 1);
    }
    // No shortened file may open. At `i` = 0 the file is empty, which fails as well.
    EXPECT_NE(openDamaged(sound.substr(0, i)), kNoError) << i;
  }
}

}  // namespace
