#include <gtest/gtest.h>

#include "Storage/SampleRecords.h"
#include "api/PropertyStoreHandle.h"
#include "tests/TemporaryFolder.h"

namespace {

PropertyStoreRef CopyStore(const std::string& folder) {
  return _CopyPropertyStoreWithURL(ZvURL::fileURL(TString(folder).Held(), true).get());
}

TEST(PropertyStoreHandle, GivesTheRecordsAndNeverWrites) {
  const TemporaryFolder folder;
  TPropertyInfoList list;
  list.Set({"a", "cmmt"_4cc, TPropertyValue(TString("saved"))});
  ASSERT_EQ(TStoreFile(folder.Path()).Flush(list, TStoreFile::WhenMissing::Create),
            StoreFlush::Written);
  const std::string before = folder.Read(kStoreFileName);

  const PropertyStoreRef handle = CopyStore(folder.Path());
  ASSERT_TRUE(handle->fStore->IsOpen());
  EXPECT_EQ(Describe(handle->fStore->GetProperties().Records()), "a:cmmt");
  EXPECT_EQ(handle->fStore->RemoveProperty("a", "cmmt"_4cc), 0);
  _ReleasePropertyStore(handle);
  EXPECT_EQ(folder.Read(kStoreFileName), before);
}

TEST(PropertyStoreHandle, IsEmptyWithoutAStoreAndNullWithoutAURL) {
  const TemporaryFolder folder;
  for (const std::string& path : {folder.Path(), folder.Path("missing")}) {
    const PropertyStoreRef handle = CopyStore(path);
    ASSERT_TRUE(handle);
    EXPECT_TRUE(handle->fStore->IsEmpty());
    _ReleasePropertyStore(handle);
  }
  EXPECT_EQ(_CopyPropertyStoreWithURL(nullptr), nullptr);
  EXPECT_EQ(_CopyPropertyStoreWithURL(reinterpret_cast<QkURLRef>(kQkURLTagNamesKey)), nullptr);
  _ReleasePropertyStore(nullptr);
}

}  // namespace
