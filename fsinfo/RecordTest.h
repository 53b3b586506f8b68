// A fixture for tests of records. Names are those in the test's folder, as in ItemTest.
#pragma once

#include "fsaccess/items/ItemTest.h"
#include "fsinfo/FSInfo.h"
#include "platform/files/FolderReader.h"

class RecordTest : public ItemTest {
 protected:
  TRef<QkURLRef> URL(const std::string& name = "") const {
    return ZvURL::fileURL(Text(At(name)).Held(), /*isDirectory=*/false);
  }

  // A fresh record with its launch properties, of the test's folder without a name.
  TFSInfo::Ptr Record(const std::string& name = "") const {
    const auto record = std::make_shared<TFSInfo>();
    EXPECT_EQ(record->Initialize(At(name).c_str()), kStatusOK) << name;
    return record;
  }
  TFSInfo::Ptr FileRecord(const std::string& name, const std::string& text = "") const {
    File(name, text);
    return Record(name);
  }
  TFSInfo::Ptr FolderRecord(const std::string& name) const {
    Folder(name);
    return Record(name);
  }
  TFSInfo::Ptr LinkRecord(const std::string& name, const std::string& target) const {
    std::filesystem::create_symlink(target, At(name));
    return Record(name);
  }
  // As a listing makes it: without a file reference and without launch properties.
  TFSInfo::Ptr Listed(const std::string& name) const {
    const auto record = std::make_shared<TFSInfo>();
    EXPECT_EQ(record->initialize(URL(name).get(), XjProperties::Skip, TFSInfo::Reference::kAsGiven),
              kStatusOK);
    return record;
  }
  // As a directory read makes it, of an item directly in the test's folder.
  TFSInfo::Ptr NeverFetched(const std::string& name) const {
    FolderEntry entry;
    entry.name = name;
    entry.kind = StatusOf(name).kind;
    return std::make_shared<TFSInfo>(URL().get(), entry);
  }

  // A property as a T (TString, int64_t, TRef<QkArrayRef> ...), with its status.
  template <class T>
  static std::pair<T, int32_t> Get(const TFSInfo::Ptr& record, Property code,
                                   NodeRequestOptions options = kNoOptions,
                                   const TFSInfo::Volume& volume = nullptr) {
    T value = {};
    TPropertyReference reference(&value);
    bool changed = false;
    const int32_t status = record->GetProperty(code, reference, volume, options, changed);
    return {value, status};
  }
  // The same where the status is to be 0.
  template <class T>
  static T ValueOf(const TFSInfo::Ptr& record, Property code) {
    const auto [value, status] = Get<T>(record, code);
    EXPECT_EQ(status, kStatusOK) << TQkURLInfo::PropertyToString(code).Str();
    return value;
  }
  template <class T>
  static int32_t Put(const TFSInfo::Ptr& record, Property code, T value,
                     NodeRequestOptions options = kNoOptions) {
    return record->SetProperty(code, TPropertyReference(&value), nullptr, options);
  }
};
