#include "Storage/PropertyInfoList.h"

bool TPropertyInfoList::IsEmpty() const {
  const std::lock_guard lock(fLock);
  return fRecords.IsEmpty();
}

TPropertyRecords TPropertyInfoList::Records() const {
  const std::lock_guard lock(fLock);
  return fRecords;
}

TPropertyInfoRef TPropertyInfoList::Find(const TPropertyInfo& key) const {
  const std::lock_guard lock(fLock);
  return fRecords.Find(key);
}

std::vector<TPropertyInfoRef> TPropertyInfoList::RecordsOf(const TString& name) const {
  const std::lock_guard lock(fLock);
  return RecordsOfLocked(name);
}

std::vector<TPropertyInfoRef> TPropertyInfoList::RecordsOfLocked(const TString& name) const {
  std::vector<TPropertyInfoRef> found;
  auto record = fRecords.LowerBound({name, Property{}});
  for (; record != fRecords.end() && record->Name() == name; ++record) found.push_back(*record);
  return found;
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

bool TPropertyInfoList::RemoveRecordsOf(const TString& name) {
  std::vector<TPropertyInfoRef> old;
  const std::lock_guard lock(fLock);
  old = RecordsOfLocked(name);
  for (const TPropertyInfoRef& record : old) {
    fRecords.Remove(*record);
    fEdits.insert(record);
  }
  return !old.empty();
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

void TPropertyInfoList::Agree(const StoreFileVersion& version) {
  const std::lock_guard lock(fLock);
  fSeen = version;
}
