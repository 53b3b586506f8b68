// The preferences of a test: none at first, and gone with the object.
#pragma once

#include <gtest/gtest.h>

#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <map>
#include <string>

#include "platform/Collections.h"
#include "platform/Preferences.h"
#include "platform/PropertyList.h"

class TestPreferences {
 public:
  TestPreferences() {
    std::string folder = std::filesystem::temp_directory_path() / "preferences-XXXXXX";
    if (!mkdtemp(folder.data())) ADD_FAILURE() << "no temporary folder";
    fFolder = folder;
    QkPreferencesSetFolder(folder);
  }
  ~TestPreferences() { std::filesystem::remove_all(fFolder); }
  TestPreferences(const TestPreferences&) = delete;
  TestPreferences& operator=(const TestPreferences&) = delete;

  void set(QkStringRef domain, QkStringRef key, const TRef<ZvObject*>& value) {
    TRef<ZvMutableDictionary*>& values = fDomains[domain->description()];
    if (!values) values = ZvMutableDictionary::withCapacity(1);
    values->setObject(value.get(), key);
    const TRef<ZvData*> data = QkPropertyListWrite(values.get(), QkPropertyListFormat::XML);
    const std::span<const uint8_t> bytes = data->bytes();
    setFile(domain, {reinterpret_cast<const char*>(bytes.data()), bytes.size()});
  }

  void setFile(QkStringRef domain, std::string_view text) {
    // Another file in the place of the old one: its date may be the same, its number is not.
    const std::filesystem::path file = fFolder / (domain->description() + ".plist");
    std::ofstream(file.string() + ".new") << text;
    std::filesystem::rename(file.string() + ".new", file);
  }

 private:
  std::filesystem::path fFolder;
  std::map<std::string, TRef<ZvMutableDictionary*>> fDomains;
};
