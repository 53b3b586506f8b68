#include "foundation/LegacyReferences.h"

#include <cstring>

#include "foundation/Cast.h"
#include "platform/items/Bookmark.h"

namespace {

TRef<QkURLRef> URLFromText(QkDataRef data) {
  const std::span<const uint8_t> bytes = data->bytes();
  const std::string_view text(reinterpret_cast<const char*>(bytes.data()), bytes.size());
  return ZvURL::withString(ZvString::withUTF8(text).get());
}

TRef<QkURLRef> URLFromReference(QkDataRef data) {
  FSRef reference;
  if (data->length() != sizeof reference) return nullptr;
  std::memcpy(&reference, data->bytes().data(), sizeof reference);
  return CreateQkURLFromFSRef(&reference);
}

TRef<QkURLRef> URLFromBookmark(QkDataRef data) {
  TRef<ZvURL*> url;
  bool isStale = false;
  QkURLCreateByResolvingBookmarkData(data, /*relativeTo=*/nullptr, url, isStale);
  return url && QkURLResourceIsReachable(url.get()) ? url : nullptr;
}

}  // namespace

TRef<QkURLRef> CreateQkURLFromZqDesc(const ZqDesc& descriptor) {
  const auto data = qk_cast<QkDataRef>(descriptor.data);
  if (!data) return nullptr;
  switch (descriptor.descriptorType) {
    case kZqTypeFileURL:
      return URLFromText(data);
    case kZqTypeFileReference:
      return URLFromReference(data);
    case kZqTypeBookmarkData:
      return URLFromBookmark(data);
  }
  return nullptr;
}
