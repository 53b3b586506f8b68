#include "Storage/Page.h"

#include "Storage/IAException.h"
#include "foundation/FourCharCode.h"

std::unique_ptr<Page> Page::Read(uint32_t id, IAStorage& storage, IAStoreStream& stream,
                                 IAOrderedStorableReader& reader) {
  IAInputBlock block(storage, id, &stream);
  const uint64_t start = block->Position();
  const uint32_t rightChild = block->ReadUInt32();
  const uint32_t count = block->ReadUInt32();
  // Even the smallest record takes a byte.
  IAAssert(count <= block->BytesLeft(), "too many entries in page", "QLLT"_4cc);

  auto page = std::make_unique<Page>(id, rightChild == 0 ? Kind::Leaf : Kind::Internal);
  page->fRightChild = rightChild;
  Finger end;
  page->FingerStart(end);
  for (uint32_t i = 0; i < count; ++i) {
    const uint32_t child = page->IsLeaf() ? 0 : block->ReadUInt32();
    const uint64_t position = block->Position();
    IAOrderedStorableRef record = reader.Restore(block);
    const uint32_t size = static_cast<uint32_t>(block->Position() - position);
    page->fEntries.Insert({child, size, std::move(record)}, end);
  }
  page->fStoredSize = static_cast<uint32_t>(block->Position() - start);
  page->fDirty = false;
  return page;
}

void Page::Write(IAStorage& storage, IAStoreStream& stream) {
  IAOutputBlock block(storage, fId, fStoredSize, &stream);
  block->WriteUInt32(fRightChild);
  block->WriteUInt32(Count());
  for (const Node* node = First(); node; node = node->Next()) {
    const uint64_t start = block->Position();
    if (!IsLeaf()) block->WriteUInt32(node->entry.child);
    node->entry.record->Store(block);
    IAAssert(block->Position() - start == StoredSize(node->entry),
             "declaredsize not equal actual size", "QLLT"_4cc);
  }
  block.Finish();
  fDirty = false;
}

Page::Node* Page::Insert(PageEntry entry, Finger& finger) {
  fStoredSize += StoredSize(entry);
  fDirty = true;
  return fEntries.Insert(std::move(entry), finger);
}

PageEntry Page::Remove(Node* node, const Finger& finger) {
  IAAssert(node != nullptr, "entry at finger is null", "QLLT"_4cc);
  fStoredSize -= StoredSize(node->entry);
  fDirty = true;
  return fEntries.RemoveNode(node, finger);
}

IAOrderedStorableRef Page::Replace(Node& node, IAOrderedStorableRef record, uint32_t recordSize) {
  fStoredSize += recordSize - node.entry.recordSize;
  fDirty = true;
  node.entry.recordSize = recordSize;
  return std::exchange(node.entry.record, std::move(record));
}
