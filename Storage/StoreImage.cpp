#include "Storage/StoreImage.h"

#include <new>

#include "Storage/IAException.h"
#include "Storage/IAOrderedStorableSet.h"
#include "Storage/PropertyStream.h"
#include "Storage/RecordCollector.h"
#include "foundation/FourCharCode.h"

namespace {

constexpr char kTreeName[] = "VKDB";
constexpr size_t kSmallestImage = 4096;

std::unique_ptr<IAOrderedStorableSet> OpenTree(IAStorage& storage, bool writable) {
  storage.Open(writable);
  const uint32_t header = storage.TOC_Get(kTreeName);
  IAAssert(header != 0, "no records", "QSBI"_4cc);
  auto tree = IAMakeOrderedStorableSet(std::make_unique<TPropertyInfoReader>());
  tree->Open(storage, header, writable, StoreStream::Shared);
  return tree;
}

// The tree must order records by the names that the file will have. Of two that differ only behind
// the cut, it keeps the later one.
TPropertyInfoRef WithStoredName(const TPropertyInfoRef& record) {
  if (record->Name().Length() <= TPropertyInfo::kLongestName) return record;
  return std::make_shared<const TPropertyInfo>(
      record->Name().SubString(0, TPropertyInfo::kLongestName), record->Code(), record->Value());
}

// An image in memory that is known to be in order, so that its tree may be changed.
class OrderlyImage {
 public:
  // Throws when it is not.
  explicit OrderlyImage(std::vector<uint8_t> bytes)
      : fStorage(IAMakeStorage(std::make_unique<TPropertyStream>(std::move(bytes)))),
        fTree(OpenTree(*fStorage, true)) {
    RecordCollector collector(fRecords);
    const bool isRegular = fTree->Scan(collector) == TreeShape::Regular;
    collector.Finish();
    const uint64_t largest = 2 * collector.Length();
    IAAssert(isRegular && collector.AreOrderly() && fStorage->TotalSpace() <= largest,
             "image not in order", "QLLT"_4cc);
    Stream().SetLargestSize(largest);
  }

  const TPropertyRecords& RecordsAsRead() const { return fRecords; }

  void Edit(const TPropertySnapshot& snapshot) {
    for (const TPropertyInfoRef& edit : snapshot.edits) {
      const TPropertyInfoRef record = snapshot.records.Find(*edit);
      if (record && record->IsStorable()) {
        fTree->Put(WithStoredName(record));
      } else {
        fTree->Remove(*edit);
      }
    }
    fTree->Flush();
    fStorage->Commit();
    // What somebody has removed must not be found by whoever gets a copy of the folder.
    fStorage->ClearFreeSpace();
  }

  std::vector<uint8_t> TakeBytes() { return Stream().TakeImage(); }

 private:
  TPropertyStream& Stream() { return static_cast<TPropertyStream&>(fStorage->Stream()); }

  const std::unique_ptr<IAStorage> fStorage;
  const std::unique_ptr<IAOrderedStorableSet> fTree;
  TPropertyRecords fRecords;
};

}  // namespace

std::vector<uint8_t> EncodeStoreImage(const TPropertyRecords& records) try {
  auto stream = std::make_unique<TPropertyStream>(std::vector<uint8_t>(kSmallestImage));
  TPropertyStream& image = *stream;
  const std::unique_ptr<IAStorage> storage = IAMakeStorage(std::move(stream));
  storage->Initialize();
  const auto tree = IAMakeOrderedStorableSet(std::make_unique<TPropertyInfoReader>());
  tree->Initialize(*storage, storage->GetNamedBlock(kTreeName), StoreStream::Shared);
  for (const TPropertyInfoRef& record : records) {
    if (record->IsStorable()) tree->Put(WithStoredName(record));
  }
  tree->Flush();
  storage->Commit();
  return image.TakeImage();
} catch (const std::bad_alloc&) {
  return {};
} catch (const IAException&) {  // an image that would pass 2 GB
  return {};
}

std::vector<uint8_t> UpdateStoreImage(std::vector<uint8_t> image, const TPropertySnapshot& snapshot,
                                      TPropertyRecords& records) try {
  OrderlyImage before(std::move(image));
  before.Edit(snapshot);
  TPropertyRecords edited = snapshot.EditsOn(before.RecordsAsRead());

  // It began with the bytes of somebody else, so it is read back before anybody depends on it.
  OrderlyImage after(before.TakeBytes());
  if (after.RecordsAsRead().Count() + snapshot.UnstorableEdits().size() != edited.Count())
    return {};
  records = std::move(edited);
  return after.TakeBytes();
} catch (const std::bad_alloc&) {
  return {};
} catch (const IAException&) {
  return {};
}

StoreImageState DecodeStoreImage(std::unique_ptr<IAStoreStream> image,
                                 TPropertyRecords& records) try {
  const std::unique_ptr<IAStorage> storage = IAMakeStorage(std::move(image));
  RecordCollector collector(records);
  StoreImageState state = StoreImageState::Sound;
  try {
    OpenTree(*storage, false)->Scan(collector);
  } catch (const IAException& exception) {
    state = exception.GetCode() == IAStoreStream::kReadFailed ? StoreImageState::Unreadable
                                                              : StoreImageState::Damaged;
  }
  collector.Finish();
  return state;
} catch (const std::bad_alloc&) {
  return StoreImageState::Unreadable;
}
