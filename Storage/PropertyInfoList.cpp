#include "Storage/PropertyInfoList.h"

#include <vector>

TPropertyRecords TPropertySnapshot::EditsOn(TPropertyRecords others) const {
  for (const TPropertyInfoRef& edit : edits) {
    if (TPropertyInfoRef record = records.Find(*edit)) {
      others.Put(std::move(record));
    } else {
      others.Remove(*edit);
    }
  }
  return others;
}

TPropertyRecords TPropertyInfoList::Records() const {
  const std::lock_guard lock(fLock);
  return fRecords;
}

TPropertyInfoRef TPropertyInfoList::Find(const TPropertyInfo& key) const {
  const std::lock_guard lock(fLock);
  return fRecords.Find(key);
}

bool TPropertyInfoList::Set(TPropertyInfo record) {
  const auto held = std::make_shared<const TPropertyInfo>(std::move(record));
  TPropertyInfoRef old;  // dies after the lock is gone
  const std::lock_guard lock(fLock);
  old = fRecords.Find(*held);
  if (old && old->EqualValueOnly(*held)) return false;
  fRecords.Put(held);
  fEdits.insert(held);
  return true;
}

bool TPropertyInfoList::Remove(const TPropertyInfo& key) {
  TPropertyInfoRef old;
  const std::lock_guard lock(fLock);
  old = fRecords.Find(key);
  if (!old) return false;
  fRecords.Remove(key);
  fEdits.insert(old);
  return true;
}

void TPropertyInfoList::EnumerateProperties(const EnumerateBlock& block) const {
  std::vector<uint8_t> buffer(256);
  Blob bytes{static_cast<uint32_t>(buffer.size()), 0, buffer.data()};
  const BlobGrow grow = [&](Blob& blob, uint32_t length) {
    buffer.resize(length);
    blob.capacity = length;
    blob.buffer = buffer.data();
  };
  for (const TPropertyInfoRef& record : Records()) {
    bytes.length = 0;
    const int32_t status = record->Value().AsBlob(bytes, grow);
    if (!block(record->Name().Utf8().data(), record->Code(),
               PropertyDataTypeToVKPropertyType(record->Value().DataType()), status, bytes.length,
               bytes.buffer))
      return;
  }
}

bool TPropertyInfoList::HasEdits() const {
  const std::lock_guard lock(fLock);
  return !fEdits.empty();
}

StoreFileVersion TPropertyInfoList::Seen() const {
  const std::lock_guard lock(fLock);
  return fSeen;
}

TPropertySnapshot TPropertyInfoList::TakeSnapshot() {
  const std::lock_guard lock(fLock);
  return {fRecords, std::exchange(fEdits, {}), fSeen};
}

void TPropertyInfoList::PutBack(TPropertyEdits edits) {
  const std::lock_guard lock(fLock);
  fEdits.merge(edits);
}

void TPropertyInfoList::Agree(TPropertyRecords records, const StoreFileVersion& version) {
  TPropertySnapshot before;  // dies after the lock is gone
  const std::lock_guard lock(fLock);
  before = {std::move(fRecords), std::move(fEdits), fSeen};
  fRecords = before.EditsOn(std::move(records));
  fEdits = std::move(before.edits);
  fSeen = version;
}
