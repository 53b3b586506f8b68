// An ordered collection whose entries stay where they are in memory.
//
// The engine keeps everything ordered in one: free addresses, block names, the records of a page,
// the pages of a cache. Order says what goes where, for entries and for the keys they are looked up
// by:
//
//   struct Order {
//     static bool LessThan(const Entry& entry, const Key& key);
//     static bool Equal(const Entry& entry, const Key& key);
//   };
//
// The shape depends on the order of the calls alone: no run differs from another. A list belongs to
// one thread at a time.
#pragma once

#include <algorithm>
#include <array>
#include <cstdint>
#include <new>
#include <optional>
#include <utility>

template <class Entry, class Order>
class SkipList {
 public:
  static constexpr unsigned kMaxLevel = 16;

  class alignas(void*) Node {
   public:
    Entry entry;
    Node* Next() const { return Links()[0]; }

   private:
    friend class SkipList;
    explicit Node(Entry&& from) : entry(std::move(from)) {}
    // One pointer to the next node of each level that this one takes part in; they follow the node
    // in its piece of memory.
    Node** Links() const { return reinterpret_cast<Node**>(const_cast<Node*>(this) + 1); }
  };

  // A place between two nodes: for each level, the links that lead over it.
  using Finger = std::array<Node**, kMaxLevel>;

  SkipList() = default;
  SkipList(const SkipList& other) {
    Finger end;
    FingerStart(end);
    for (const Node* node = other.First(); node; node = node->Next()) Insert(node->entry, end);
  }
  SkipList& operator=(const SkipList&) = delete;
  ~SkipList() { Clear(); }

  uint32_t Count() const { return fCount; }
  unsigned Level() const { return fLevel; }  // 0 when empty
  Node* First() const { return fHead[0]; }
  Node* LastNode() const {
    Node* last = nullptr;
    Node* const* links = fHead.data();
    for (unsigned level = fLevel; level-- > 0;) {
      while (Node* const next = links[level]) {
        last = next;
        links = next->Links();
      }
    }
    return last;
  }

  // The first node that is not less than the key, or null. The finger then stands before it.
  template <class Key>
  Node* SetFinger(const Key& key, Finger& finger) {
    Node** links = fHead.data();
    // The levels above share most of their nodes: one that was not less is not compared again.
    Node* notLess = nullptr;
    for (unsigned level = fLevel; level-- > 0;) {
      while (Node* const next = links[level]) {
        if (next == notLess) break;
        if (!Order::LessThan(next->entry, key)) {
          notLess = next;
          break;
        }
        links = next->Links();
      }
      finger[level] = links;
    }
    return fLevel ? links[0] : nullptr;
  }
  void FingerStart(Finger& finger) { std::fill_n(finger.begin(), fLevel, fHead.data()); }
  void FingerEnd(Finger& finger) {
    Node** links = fHead.data();
    for (unsigned level = fLevel; level-- > 0;) {
      while (Node* const next = links[level]) links = next->Links();
      finger[level] = links;
    }
  }

  // Puts the entry where the finger stands and moves the finger behind it, so that several entries
  // inserted with one finger stand in the order of the calls.
  Node* Insert(Entry entry, Finger& finger) {
    const unsigned levels = DrawLevels();
    while (fLevel < levels) finger[fLevel++] = fHead.data();
    Node* const node = MakeNode(std::move(entry), levels);
    for (unsigned i = 0; i < levels; ++i) {
      node->Links()[i] = std::exchange(finger[i][i], node);
      finger[i] = node->Links();
    }
    ++fCount;
    return node;
  }

  // Inserts the entry, or puts it in the place of an equal one, which is returned.
  std::optional<Entry> Put(Entry entry) {
    Finger finger;
    if (Node* const node = SetFinger(entry, finger); node && Order::Equal(node->entry, entry)) {
      return std::exchange(node->entry, std::move(entry));
    }
    Insert(std::move(entry), finger);
    return std::nullopt;
  }

  template <class Key>
  Node* Get(const Key& key) {
    Finger finger;
    Node* const node = SetFinger(key, finger);
    return node && Order::Equal(node->entry, key) ? node : nullptr;
  }

  // The last node that is less than the key, or null.
  template <class Key>
  Node* PreviousNode(const Key& key) {
    Finger finger;
    SetFinger(key, finger);
    if (fLevel == 0 || finger[0] == fHead.data()) return nullptr;
    return reinterpret_cast<Node*>(finger[0]) - 1;
  }

  template <class Key>
  std::optional<Entry> Remove(const Key& key) {
    Finger finger;
    Node* const node = SetFinger(key, finger);
    if (!node || !Order::Equal(node->entry, key)) return std::nullopt;
    return RemoveNode(node, finger);
  }
  std::optional<Entry> Pop() {
    if (!First()) return std::nullopt;
    Finger finger;
    FingerStart(finger);
    return RemoveNode(First(), finger);
  }
  // Removes the node behind the finger.
  Entry RemoveNode(Node* node, const Finger& finger) {
    for (unsigned i = 0; i < fLevel && finger[i][i] == node; ++i) finger[i][i] = node->Links()[i];
    while (fLevel > 0 && !fHead[fLevel - 1]) --fLevel;
    --fCount;
    Entry entry = std::move(node->entry);
    FreeNode(node);
    return entry;
  }

  void Clear() {
    for (Node* node = First(); node;) FreeNode(std::exchange(node, node->Next()));
    fHead.fill(nullptr);
    fLevel = 0;
    fCount = 0;
  }

 private:
  static Node* MakeNode(Entry&& entry, unsigned levels) {
    void* const memory = ::operator new(sizeof(Node) + levels * sizeof(Node*));
    return new (memory) Node(std::move(entry));
  }
  static void FreeNode(Node* node) {
    node->~Node();
    ::operator delete(node);
  }

  // One level, and each further one with a chance of one in four.
  unsigned DrawLevels() {
    unsigned levels = 0;
    uint32_t product;
    do {
      ++levels;
      product = fSeed * 221;
      fSeed = product & 0xFFFFFF;
    } while ((product & 0xC00000) == 0xC00000);
    return std::min(levels, kMaxLevel);
  }

  std::array<Node*, kMaxLevel> fHead{};
  uint32_t fCount = 0;
  uint32_t fSeed = 0xFFF84C;
  unsigned fLevel = 0;
};
