// A fixture for tests of records that work on real files. Names are those in the test's folder,
// unless they begin with a slash.
#pragma once

#include <gmock/gmock.h>
#include <sys/stat.h>

#include <algorithm>
#include <string>
#include <vector>

#include "fsaccess/items/URLInfo.h"
#include "platform/files/FileAttributes.h"
#include "platform/files/FileStatus.h"
#include "tests/TemporaryFolder.h"

class ItemTest : public testing::Test, protected TemporaryFolder {
 protected:
  using Ptr = TQkURLInfo::Ptr;

  static TString Text(const std::string& bytes) { return ZvString::withFileName(bytes); }
  static Ptr Unbound() { return std::make_shared<TQkURLInfo>(); }
  static TRef<QkFileSecurityRef> Mode(mode_t mode) {
    const TRef<QkFileSecurityRef> security = QkFileSecurity::make();
    security->mode = mode;
    return security;
  }

  std::string At(const std::string& name) const { return name[0] == '/' ? name : Path(name); }

  bool Has(const std::string& name) const {
    return std::filesystem::exists(std::filesystem::symlink_status(At(name)));
  }

  // The names in a folder and below, in order: "a a/b c".
  std::string Names(const std::string& folder) const {
    std::vector<std::string> names;
    for (const auto& entry : std::filesystem::recursive_directory_iterator(At(folder)))
      names.push_back(entry.path().lexically_relative(At(folder)));
    std::ranges::sort(names);
    std::string text;
    for (const std::string& name : names) text += (text.empty() ? "" : " ") + name;
    return text;
  }

  // A fresh record, of the test's folder without a name. The item need not exist.
  Ptr Item(const std::string& name = "") const {
    const Ptr item = Unbound();
    item->Initialize(At(name).c_str());
    return item;
  }
  Ptr File(const std::string& name, const std::string& text = "") const {
    std::filesystem::create_directories(std::filesystem::path(At(name)).parent_path());
    std::ofstream(At(name), std::ios::binary) << text;
    return Item(name);
  }
  Ptr Folder(const std::string& name) const {
    std::filesystem::create_directories(At(name));
    return Item(name);
  }

  FileStatus StatusOf(const std::string& name) const {
    FileStatus status;
    EXPECT_EQ(Files::Status(At(name), status), kNoError) << name;
    return status;
  }
  mode_t ModeOf(const std::string& name) const { return StatusOf(name).permissions; }
  void SetMode(const std::string& name, mode_t mode) const {
    EXPECT_EQ(chmod(At(name).c_str(), mode), 0) << name;
  }
  void Set(const std::string& name, QkStringRef key, QkTypeRef value = kQkBooleanTrue) const {
    EXPECT_EQ(TQkURLInfo::SetResourcePropertyForKey(Item(name)->URL(), key, value), 0) << name;
  }
  void Lock(const std::string& name) const { Set(name, kQkURLIsUserImmutableKey); }
  bool IsLocked(const std::string& name) const { return Item(name)->IsUserImmutable(); }

  void SetAttribute(const std::string& name, const std::string& attribute,
                    const std::string& value) const {
    const std::vector<uint8_t> bytes(value.begin(), value.end());
    EXPECT_EQ(Files::WriteAttribute(At(name), attribute, bytes), kNoError) << attribute;
  }
  std::string Attribute(const std::string& name, const std::string& attribute) const {
    std::vector<uint8_t> bytes;
    if (Files::ReadAttribute(At(name), attribute, bytes) != kNoError) return "none";
    return {bytes.begin(), bytes.end()};
  }

  // A folder whose path has that many bytes.
  std::string FolderOfLength(size_t length) const {
    std::string path = Path();
    while (length - path.size() > 250) path += "/" + std::string(200, 'd');
    path += "/" + std::string(length - path.size() - 1, 'e');
    std::filesystem::create_directories(path);
    return path;
  }

  // None of them may lead to any item.
  static std::vector<TString> NamesThatAreNone() {
    return {"", ".", "..", "a/b", "../a", Text(std::string("a\0b", 3))};
  }
};
