#include "Storage/StoreImage.h"

#include <new>

#include "Storage/IAException.h"
#include "Storage/IAOrderedStorableSet.h"
#include "Storage/PropertyStream.h"
#include "foundation/FourCharCode.h"

namespace {

constexpr char kTreeName[] = "VKDB";
constexpr size_t kSmallestImage = 4096;

}  // namespace

std::vector<uint8_t> EncodeStoreImage(const TPropertyRecords& records) try {
  auto stream = std::make_unique<TPropertyStream>(std::vector<uint8_t>(kSmallestImage));
  TPropertyStream& image = *stream;
  const std::unique_ptr<IAStorage> storage = IAMakeStorage(std::move(stream));
  storage->Initialize();
  const auto tree = IAMakeOrderedStorableSet(std::make_unique<TPropertyInfoReader>());
  tree->Initialize(*storage, storage->GetNamedBlock(kTreeName), StoreStream::Shared);
  for (const TPropertyInfoRef& record : records) {
    if (record->IsStorable()) tree->Put(record);
  }
  tree->Flush();
  storage->Commit();
  return image.TakeImage();
} catch (const std::bad_alloc&) {
  return {};
} catch (const IAException&) {  // an image that would pass 2 GB
  return {};
}

StoreImageState DecodeStoreImage(std::unique_ptr<IAStoreStream> image,
                                 TPropertyRecords& records) try {
  const std::unique_ptr<IAStorage> storage = IAMakeStorage(std::move(image));
  storage->Open(false);
  const uint32_t header = storage->TOC_Get(kTreeName);
  IAAssert(header != 0, "no records", "QSBI"_4cc);
  const auto tree = IAMakeOrderedStorableSet(std::make_unique<TPropertyInfoReader>());
  tree->Open(*storage, header, false, StoreStream::Shared);
  const auto iterator = tree->MakeIterator();
  while (IAOrderedStorableRef record = iterator->Next()) {
    records.Put(std::static_pointer_cast<const TPropertyInfo>(std::move(record)));
  }
  return StoreImageState::Sound;
} catch (const IAException& exception) {
  return exception.GetCode() == IAStoreStream::kReadFailed ? StoreImageState::Unreadable
                                                           : StoreImageState::Damaged;
} catch (const std::bad_alloc&) {
  return StoreImageState::Unreadable;
}
