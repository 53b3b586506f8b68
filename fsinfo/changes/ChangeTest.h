// A fixture for tests of what records change on the disk.
#pragma once

#include "fsaccess/items/NameSource.h"
#include "fsinfo/RecordAdapters.h"
#include "fsinfo/RecordTest.h"
#include "fsinfo/changes/ClippingFormat.h"
#include "fsinfo/changes/DragTable.h"
#include "platform/formats/PropertyList.h"

// "name 2" and "name 3"; then it gives up.
class NumberedNames final : public INameSource {
 public:
  void SetSeed(const TString& seed, const TString&) override { fSeed = seed; }
  // The number goes up before it is tested: from 1, the first two calls give 2 and 3 and succeed.
  // The third still writes "name 4" into the argument but returns kStatusCancelled. A new seed
  // does not reset the count, so use one object for each attempt.
  int32_t NextUniqueName(TString& name) override {
    name = fSeed + " " + std::to_string(++fNumber);
    return fNumber <= 3 ? kStatusOK : kStatusCancelled;
  }

 private:
  TString fSeed;
  int fNumber = 1;
};

class ChangeTest : public RecordTest {
 protected:
  // The item gets the name "old", and a new one of its kind takes its place.
  void Replace(const std::string& name) const {
    // The kind must be read before the rename, while the name still leads to the item.
    const bool isFolder = StatusOf(name).kind == ItemKind::Folder;
    std::filesystem::rename(At(name), At("old"));
    isFolder ? Folder(name) : File(name, "new");
  }

  void WriteList(const std::string& name, const TRef<ZvDictionary*>& list) const {
    // The view from TextOf points into the written data, which lives until the end of this
    // statement, so it is copied into a string here.
    File(name, std::string(TextOf(*QkPropertyListWrite(list.get(), QkPropertyListFormat::Binary))));
  }

  TFSInfo::Ptr FileWithFork(const std::string& name, uint32_t type = "    "_4cc) const {
    TFSInfo::Ptr file;
    EXPECT_EQ(
        Record()->CreateFile(Text(name), nullptr, {.type = type, .withResourceFork = true}, file),
        kStatusOK);
    return file;
  }
  static void AddResource(const TFSInfo& file, uint32_t type, int16_t id, std::string_view bytes) {
    StOpenResourceFork fork(ForkOwner(file), Files::Access::ReadWrite);
    EXPECT_EQ(fork.AddResource(type, id, DataOf(bytes).get()), kStatusOK);
    EXPECT_EQ(fork.Close(), kStatusOK);
  }
  // Without its last so many bytes.
  static void AddDragTable(const TFSInfo& file, std::vector<DragTable::Entry> entries,
                           size_t missing = 0) {
    // The cut is made at the end, so that a table with missing = 1 lacks just its last byte. The
    // number must not exceed the size of the table.
    const std::vector<uint8_t> bytes = DragTable{.entries = std::move(entries)}.Bytes();
    AddResource(file, DragTable::kResourceType, DragTable::kResourceID,
                std::string(bytes.begin(), bytes.end() - static_cast<ptrdiff_t>(missing)));
  }
  // A missing resource reads as "none", so give no test resource that text.
  static std::string Resource(const TFSInfo& file, uint32_t type, int16_t id) {
    const StOpenResourceForkReadOnly fork(ForkOwner(file), ResourceFile::Fork::Resource);
    const QkDataRef data = fork.GetResource(type, id);
    return data ? std::string(TextOf(*data)) : "none";
  }

  // Starts as null, so a test can also check that a failed call left it alone.
  TFSInfo::Ptr fOut;
};
