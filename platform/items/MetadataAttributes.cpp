/*
 * Stores each value of an item as a binary property list in an extended attribute and reads it
 * back as an object of the same kind. The calls that take a URL turn it into an attribute item
 * first and then share the helpers with those that take the item itself. Nothing is rolled back:
 * what was written or removed before an error stays so.
 */
#include "platform/items/MetadataAttributes.h"

#include <algorithm>

#include "platform/files/ItemAttributes.h"
#include "platform/files/WayfenLabel.h"
#include "platform/formats/PropertyList.h"
#include "platform/metadata/MetadataKeys.h"
#include "platform/objects/Values.h"

namespace {

// Nowhere for a URL that leads to no file.
Files::AttributeItem ItemAt(QkURLRef url) {
  if (!url || !url->isFileURL()) return Files::Place("");
  return Files::Place(*url->path());
}

std::string AttributeName(const ZvObject& name) {
  return "com.corvell.metadata:" + name.description();
}

ErrorNumber RemoveValue(const Files::AttributeItem& item, const ZvObject& name) {
  const ErrorNumber error = Files::RemoveAttribute(item, AttributeName(name));
  // An attribute that is already gone is the wanted result, so the loops over several names go on.
  return error == kENOATTR ? kNoError : error;
}

ErrorNumber WriteValue(const Files::AttributeItem& item, const ZvObject& name, QkTypeRef value) {
  if (value == kQkNull) return RemoveValue(item, name);
  const TRef<ZvData*> data = QkPropertyListWrite(value, QkPropertyListFormat::Binary);
  // A value that cannot be written as a property list gives no data, and the attribute is left as
  // it was.
  return data ? Files::WriteAttribute(item, AttributeName(name), data->bytes()) : kEINVAL;
}

ErrorNumber WriteLabel(const Files::Place& place, QkTypeRef value) {
  const auto number = dynamic_cast<QkNumberRef>(value);
  // kQkNull is no number but passes, and becomes label 0 below. A value of another kind is refused
  // before the item is touched.
  if (!number && value != kQkNull) return kEINVAL;
  const auto label = static_cast<int16_t>(number ? number->int64Value() : 0);
  return Files::ChangeWayfenInfo(place, [&](WayfenInfo& info) { SetWayfenLabel(info, label); });
}

}  // namespace

TRef<ZvObject*> _PwItemCopyExAttrWithURL(QkURLRef url, QkStringRef name) {
  std::vector<uint8_t> bytes;
  if (Files::ReadAttribute(ItemAt(url), AttributeName(*name), bytes) != kNoError) return nullptr;
  return QkPropertyListRead(bytes);
}

ErrorNumber _PwItemSetAttributesWithURL(QkURLRef url, QkDictionaryRef values) {
  const Files::AttributeItem item = ItemAt(url);
  for (const auto& [name, value] : *values) {
    // Without this the label would also be written as an attribute of its own.
    if (name->isEqual(_kPwItemWayfenLabel)) continue;
    if (const ErrorNumber error = WriteValue(item, *name, value.get())) return error;
  }
  // The label comes last: tags can be too large for the volume, and it must then stay as well.
  const QkTypeRef label = values->objectForKey(_kPwItemWayfenLabel);
  // A missing entry leaves the label alone; clearing it takes an entry with kQkNull.
  return label ? WriteLabel(item.path(), label) : kNoError;
}

ErrorNumber SetMetadataAttributes(const Files::AttributeItem& item, QkDictionaryRef values) {
  for (const auto& [name, value] : *values) {
    if (const ErrorNumber error = WriteValue(item, *name, value.get())) return error;
  }
  return kNoError;
}

ErrorNumber _PwItemRemoveAttributesWithURL(QkURLRef url, QkArrayRef names) {
  return RemoveMetadataAttributes(ItemAt(url), names);
}

ErrorNumber RemoveMetadataAttributes(const Files::AttributeItem& item, QkArrayRef names) {
  for (const TRef<ZvObject*>& name : *names) {
    if (const ErrorNumber error = RemoveValue(item, *name)) return error;
  }
  return kNoError;
}
