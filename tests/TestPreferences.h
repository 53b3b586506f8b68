// The preferences of a test: none at first, and gone with the object.
#pragma once

#include <map>
#include <string>

#include "platform/formats/PropertyList.h"
#include "platform/system/Preferences.h"
#include "tests/TemporaryFolder.h"

class TestPreferences {
 public:
  TestPreferences() { QkPreferencesSetFolder(fFolder.Path()); }

  void set(QkStringRef domain, QkStringRef key, const TRef<ZvObject*>& value) {
    TRef<ZvMutableDictionary*>& values = fDomains[domain->description()];
    if (!values) values = ZvMutableDictionary::withCapacity(1);
    values->setObject(value.get(), key);
    const TRef<ZvData*> data = QkPropertyListWrite(values.get(), QkPropertyListFormat::XML);
    const std::span<const uint8_t> bytes = data->bytes();
    setFile(domain, {reinterpret_cast<const char*>(bytes.data()), bytes.size()});
  }

  void setFile(QkStringRef domain, const std::string& text) {
    // Another file in the place of the old one: its date may be the same, its number is not.
    const std::string file = domain->description() + ".plist";
    std::filesystem::rename(fFolder.Write(file + ".new", text), fFolder.Path(file));
  }

 private:
  TemporaryFolder fFolder;
  std::map<std::string, TRef<ZvMutableDictionary*>> fDomains;
};
