// One page of a B-tree: records in their order and, in an internal page, the pages between them.
#pragma once

#include "Storage/IAStorable.h"
#include "Storage/SkipList.h"

struct PageEntry {
  // The page of the records between the previous entry's and this one's; 0 in a leaf.
  uint32_t child = 0;
  uint32_t recordSize = 0;
  IAOrderedStorableRef record;
};

struct PageOrder {
  static bool LessThan(const PageEntry& entry, const IAOrderedStorable& key) {
    return entry.record->LessThan(key);
  }
  static bool Equal(const PageEntry& entry, const IAOrderedStorable& key) {
    return entry.record->Equal(key);
  }
};

class Page {
 public:
  using Entries = SkipList<PageEntry, PageOrder>;
  using Node = Entries::Node;
  using Finger = Entries::Finger;
  enum class Kind : uint8_t { Leaf, Internal };

  Page(uint32_t id, Kind kind) : fId(id), fKind(kind) {}
  static std::unique_ptr<Page> Read(uint32_t id, IAStorage& storage, IAStoreStream& stream,
                                    IAOrderedStorableReader& reader);
  void Write(IAStorage& storage, IAStoreStream& stream);

  uint32_t Id() const { return fId; }
  Kind GetKind() const { return fKind; }
  bool IsLeaf() const { return fKind == Kind::Leaf; }
  bool IsDirty() const { return fDirty; }
  uint32_t StoredSize() const { return fStoredSize; }  // of the whole page
  uint32_t StoredSize(const PageEntry& entry) const {
    return entry.recordSize + (IsLeaf() ? 0 : 4);
  }

  // The page of the records after the last entry's; 0 in a leaf.
  uint32_t RightChild() const { return fRightChild; }
  void SetRightChild(uint32_t id) {
    fRightChild = id;
    fDirty = true;
  }

  uint32_t Count() const { return fEntries.Count(); }
  Node* First() const { return fEntries.First(); }
  Node* Last() const { return fEntries.LastNode(); }
  Node* Previous(const Node& node) { return fEntries.PreviousNode(*node.entry.record); }
  // The first entry that is not less than the key, or null; the finger then stands before it.
  Node* Find(const IAOrderedStorable& key, Finger& finger) {
    return fEntries.SetFinger(key, finger);
  }
  void FingerStart(Finger& finger) { fEntries.FingerStart(finger); }
  void FingerEnd(Finger& finger) { fEntries.FingerEnd(finger); }

  // Everything that changes a page keeps its stored size and marks it as dirty.
  Node* Insert(PageEntry entry, Finger& finger);
  PageEntry Remove(Node* node, const Finger& finger);  // the node behind the finger
  // Puts another record into an entry and returns the old one.
  IAOrderedStorableRef Replace(Node& node, IAOrderedStorableRef record, uint32_t recordSize);

 private:
  Entries fEntries;
  uint32_t fId;
  uint32_t fRightChild = 0;
  uint32_t fStoredSize = 8;
  Kind fKind;
  bool fDirty = true;
};
