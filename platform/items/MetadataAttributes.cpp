#include "platform/items/MetadataAttributes.h"

#include "platform/files/FileAttributes.h"
#include "platform/formats/PropertyList.h"

namespace {

// Nowhere for a URL that leads to no file.
Files::AttributeItem ItemAt(QkURLRef url) {
  if (!url || !url->isFileURL()) return Files::Place("");
  return Files::Place(*url->path());
}

std::string AttributeName(const ZvObject& name) {
  return "com.corvell.metadata:" + name.description();
}

}  // namespace

TRef<ZvObject*> _PwItemCopyExAttrWithURL(QkURLRef url, QkStringRef name) {
  std::vector<uint8_t> bytes;
  if (Files::ReadAttribute(ItemAt(url), AttributeName(*name), bytes) != kNoError) return nullptr;
  return QkPropertyListRead(bytes);
}

ErrorNumber _PwItemSetAttributesWithURL(QkURLRef url, QkDictionaryRef values) {
  return SetMetadataAttributes(ItemAt(url), values);
}

ErrorNumber SetMetadataAttributes(const Files::AttributeItem& item, QkDictionaryRef values) {
  for (const auto& [name, value] : *values) {
    const TRef<ZvData*> data = QkPropertyListWrite(value.get(), QkPropertyListFormat::Binary);
    if (!data) return kEINVAL;
    if (const ErrorNumber error = Files::WriteAttribute(item, AttributeName(*name), data->bytes()))
      return error;
  }
  return kNoError;
}

ErrorNumber _PwItemRemoveAttributesWithURL(QkURLRef url, QkArrayRef names) {
  return RemoveMetadataAttributes(ItemAt(url), names);
}

ErrorNumber RemoveMetadataAttributes(const Files::AttributeItem& item, QkArrayRef names) {
  for (const TRef<ZvObject*>& name : *names) {
    const ErrorNumber error = Files::RemoveAttribute(item, AttributeName(*name));
    if (error != kNoError && error != kENOATTR) return error;
  }
  return kNoError;
}
