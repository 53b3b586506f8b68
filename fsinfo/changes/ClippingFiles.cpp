// Reading and writing the data of a clipping file. See docs/clipping-files.md.
#include <cstring>

#include "foundation/Cast.h"
#include "fsinfo/FSInfo.h"
#include "fsinfo/RecordAdapters.h"
#include "fsinfo/changes/ClippingFormat.h"
#include "fsinfo/changes/ClippingWriter.h"
#include "fsinfo/changes/DragTable.h"
#include "platform/formats/PropertyList.h"
#include "platform/types/Type.h"
#include "platform/types/TypeCodes.h"

namespace {

ZvString* const kByIdentifierKey = "ZBO-Data"_qk;
ZvString* const kByCodeKey = "OSType-Data"_qk;

// -- Reading

TRef<ZvData*> InMemoryKey(uint32_t code) {
  // The key is the code's four bytes in the machine's own order, just as ClippingContents::Add
  // copies them back. Such keys are for use in memory; the property list names its values by text
  // instead.
  return DataOf({reinterpret_cast<const char*>(&code), sizeof code});
}

// Null when the text is no code's.
TRef<ZvData*> InMemoryKeyFromOSTypeString(QkStringRef text) {
  // Zero is what a text that is no code turns into, but it is also a code of its own. It therefore
  // counts only if the text is the very one that stands for zero.
  const uint32_t code = ZbGetOSTypeFromString(text);
  const bool isCode = code != 0 || QkEqual(text, ZbCreateStringForOSType(0).get());
  return isCode ? InMemoryKey(code) : nullptr;
}

// Null unless it is a string or data.
TRef<ZvObject*> InMemoryDataForObject(ZvObject* object) {
  if (const auto text = qk_cast<QkStringRef>(object)) return DataOf(text->utf8());
  return qk_cast<QkDataRef>(object) ? object : nullptr;
}

// The sections are read in the order URL, by identifier, by code, and a later value replaces an
// earlier one with the same code. A URL "news:a" fills both "url " and "TEXT"; a "text/plain"
// value then replaces the second of them. The result is never null, though it may be empty.
TRef<QkDictionaryRef> ClippingInPropertyList(const QkDictionary& list) {
  const TRef<ZvMutableDictionary*> clipping = ZvMutableDictionary::withCapacity(0);
  // Entries without a usable key or value are dropped here, so the sections below can pass on
  // whatever they find.
  const auto add = [&](const TRef<ZvData*>& key, ZvObject* value) {
    const TRef<ZvObject*> data = InMemoryDataForObject(value);
    if (key && data) clipping->setObject(data.get(), key.get());
  };

  if (ZvObject* const url = list.objectForKey(kClippingURLKey); qk_cast<QkStringRef>(url)) {
    add(InMemoryKey(kClippingURLCode), url);
    add(InMemoryKey(kClippingTextCode), url);
  }
  if (const auto values = qk_cast<QkDictionaryRef>(list.objectForKey(kByIdentifierKey))) {
    for (const auto& [key, value] : *values) {
      const auto identifier = qk_cast<QkStringRef>(key.get());
      const TRef<ZvString*> code = ZbTypeCopyPreferredTagWithClass(identifier, kZbTagClassOSType);
      add(InMemoryKeyFromOSTypeString(code.get()), value.get());
    }
  }
  if (const auto values = qk_cast<QkDictionaryRef>(list.objectForKey(kByCodeKey))) {
    for (const auto& [key, value] : *values)
      add(InMemoryKeyFromOSTypeString(qk_cast<QkStringRef>(key.get())), value.get());
  }
  return clipping;
}

// Null without a sound drag table.
TRef<QkDictionaryRef> ClippingInResourceFork(const TFSInfo& record) {
  const StOpenResourceForkReadOnly fork(ForkOwner(record), ResourceFile::Fork::Resource);
  const QkDataRef stored = fork.GetResource(DragTable::kResourceType, DragTable::kResourceID);
  const std::optional<DragTable> table = stored ? DragTable::Parse(stored->bytes()) : std::nullopt;
  // A table that is cut short makes the whole clipping null, so that no part of it is taken for
  // all of it.
  if (!table || table->isCutShort) return nullptr;

  const TRef<ZvMutableDictionary*> clipping = ZvMutableDictionary::withCapacity(0);
  for (const auto& [type, id] : table->entries) {
    const TRef<ZvData*> key = InMemoryKey(type);
    const QkDataRef resource = fork.GetResource(type, id);
    // Here the first entry of a type wins, unlike in the property list. An entry whose resource is
    // missing is passed over without spoiling the others. The copy keeps the clipping apart from
    // the fork, which goes out of scope on return.
    if (resource && !clipping->objectForKey(key.get()))
      clipping->setObject(resource->copy().get(), key.get());
  }
  return clipping;
}

// -- Writing

// Null when no declared type has the code.
TRef<ZvString*> IdentifierOf(QkStringRef code) {
  // For a code that no type declares, the answer can be a dynamic identifier. It counts as none,
  // so that the value is stored under its code instead.
  const TRef<ZvString*> identifier =
      ZbTypeCreatePreferredIdentifierForTag(kZbTagClassOSType, code, kZbTypeData);
  return identifier && !ZbTypeIsDynamic(identifier.get()) ? identifier : nullptr;
}

// Text is stored as a string. Text that is not UTF-8 stays data, which every reader takes too.
TRef<ZvObject*> StoredForm(const QkData& data, QkStringRef identifier) {
  const TRef<ZbType*> type = ZbType::typeWithIdentifier(identifier);
  if (type && (type->conformsToType(ZbTypeUTF8PlainText()) || type->conformsToType(ZbTypeRTF()))) {
    // The conversion gives null for bytes that are not UTF-8, such as RTF text with a single 0xFC
    // for "ü". These fall through to the copy below.
    if (TRef<ZvString*> text = ZvString::withUTF8(TextOf(data))) return text;
  }
  return data.copy();
}

// Collects the values in both forms that a clipping file holds. Each accepted value becomes a
// resource, and most also enter one of the two sections of the property list: by identifier if a
// type declares the code, otherwise by the code.
class ClippingContents {
 public:
  void Add(QkDataRef key, QkDataRef value) {
    uint32_t code;
    // Keys under four bytes hold no code and are skipped, as are empty values. Of a longer key the
    // first four bytes count.
    if (!key || key->length() < sizeof code || !value || value->length() == 0) return;
    std::memcpy(&code, key->bytes().data(), sizeof code);
    fResources[code] = value;

    const TRef<ZvString*> text = ZbCreateStringForOSType(code);
    if (const TRef<ZvString*> identifier = IdentifierOf(text.get())) {
      // A longer key is taken here if its first four bytes have an identifier. If they have none,
      // the value goes to the resources alone.
      fByIdentifier->setObject(StoredForm(*value, identifier.get()).get(), identifier.get());
    } else if (key->length() == sizeof code) {
      fByCode->setObject(value->copy().get(), text.get());
    }
  }

  TRef<ZvData*> PropertyList() const {
    const TRef<ZvDictionary*> list = ZvDictionary::with({
        {kByIdentifierKey, fByIdentifier->count() > 0 ? fByIdentifier : nullptr},
        {kByCodeKey, fByCode->count() > 0 ? fByCode : nullptr},
    });
    return QkPropertyListWrite(list.get(), QkPropertyListFormat::Binary);
  }
  const ClippingWriter::Resources& Resources() const { return fResources; }

 private:
  const TRef<ZvMutableDictionary*> fByIdentifier = ZvMutableDictionary::withCapacity(0);
  const TRef<ZvMutableDictionary*> fByCode = ZvMutableDictionary::withCapacity(0);
  ClippingWriter::Resources fResources;
};

}  // namespace

int32_t TFSInfo::CopyClippingDataFromFile(TRef<QkDictionaryRef>& clipping) const {
  // The resource fork is read only when the data fork holds no dictionary. A property list without
  // any usable value therefore gives an empty clipping and kStatusOK, not the values of the fork.
  const TRef<QkDictionaryRef> list = QkPropertyListReadDictionary(QkURL().get());
  clipping = list ? ClippingInPropertyList(*list) : ClippingInResourceFork(*this);
  return clipping ? kStatusOK : kStatusNoSuchThing;
}

int32_t TFSInfo::AddClippingData(QkDictionaryRef clipping) const {
  if (!clipping) return kStatusNoValue;
  ClippingContents contents;
  // A key or value that is not data becomes null in the cast, and Add passes it over.
  for (const auto& [key, value] : *clipping)
    contents.Add(qk_cast<QkDataRef>(key.get()), qk_cast<QkDataRef>(value.get()));

  ClippingWriter writer;
  // Whatever the reason, a file that cannot be opened gives this one status. The other failure,
  // kStatusReadOnlyVolume, means that the file was open but its data could not be written.
  if (writer.Open(*this) != kStatusOK) return kStatusFileNotOpened;
  return writer.Write(contents.PropertyList().get(), contents.Resources(),
                      /*failure=*/kStatusReadOnlyVolume);
}
