// Reading and writing the URL of a location file. See docs/clipping-files.md.
#include "foundation/Cast.h"
#include "fsinfo/FSInfo.h"
#include "fsinfo/RecordAdapters.h"
#include "fsinfo/changes/ClippingFormat.h"
#include "fsinfo/changes/ClippingWriter.h"
#include "fsinfo/changes/DragTable.h"
#include "platform/formats/PropertyList.h"

namespace {

// An unreadable list, a missing key and a value that is no string all end as null, which sends the
// caller on to the resource fork.
TRef<QkURLRef> URLInDataFork(const TFSInfo& record) {
  const TRef<QkDictionaryRef> list = QkPropertyListReadDictionary(record.QkURL().get());
  const auto text = list ? qk_cast<QkStringRef>(list->objectForKey(kClippingURLKey)) : nullptr;
  return text ? ZvURL::withString(text) : nullptr;
}

TRef<QkURLRef> URLInResource(QkDataRef resource) {
  if (!resource) return nullptr;
  const std::string_view bytes = TextOf(*resource);
  return ZvURL::withString(ZvString::withRomanText(bytes.substr(0, bytes.find('\0'))).get());
}

// Where there is a drag table it alone decides, and the usual ID counts only without one. OK can
// come with a null URL, when no resource gave one.
int32_t CopyURLFromResourceFork(const TFSInfo& record, TRef<QkURLRef>& url) {
  const StOpenResourceForkReadOnly fork(ForkOwner(record), ResourceFile::Fork::Resource);
  const QkDataRef table = fork.GetResource(DragTable::kResourceType, DragTable::kResourceID);
  if (!table) {
    url = URLInResource(fork.GetResource(kClippingURLCode, kClippingResourceID));
    return kStatusOK;
  }
  if (table->length() <= DragTable::kHeaderSize) return kStatusNotClipping;

  const std::optional<DragTable> parsed = DragTable::Parse(table->bytes());
  for (const auto& [type, id] : parsed->entries) {
    // Entries of other types and entries without a resource are passed over. The first URL
    // resource that exists ends the search.
    const QkDataRef resource = type == kClippingURLCode ? fork.GetResource(type, id) : nullptr;
    if (!resource) continue;
    url = URLInResource(resource);
    break;
  }
  return kStatusOK;
}

}  // namespace

int32_t TFSInfo::CopyLocationDataFromFile(TRef<QkURLRef>& url) const {
  url = nullptr;
  if (!IsLocation()) return kStatusNoSuchThing;
  url = URLInDataFork(*this);
  return url ? kStatusOK : CopyURLFromResourceFork(*this, url);
}

int32_t TFSInfo::AddURLData(QkURLRef url) const {
  const TString text = url ? url->absoluteString() : nullptr;
  // No URL counts as done, and the file is not even opened.
  if (text.IsEmpty()) return kStatusOK;

  ClippingWriter::Resources resources;
  // Text that has no Roman form goes into the property list alone, and `resources` stays empty.
  if (const std::optional<std::string> roman = text.Held()->romanText())
    resources[kClippingTextCode] = resources[kClippingURLCode] = DataOf(*roman);
  const TRef<ZvData*> list = QkPropertyListWrite(
      ZvDictionary::with({{kClippingURLKey, text.Held()}}).get(), QkPropertyListFormat::XML);

  ClippingWriter writer;
  if (const int32_t status = writer.Open(*this)) return status;
  return writer.Write(list.get(), resources, /*failure=*/kStatusIOError);
}
