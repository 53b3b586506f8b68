// What a shared file list holds, as plain values.
#pragma once

#include <cstdint>
#include <string_view>
#include <vector>

#include "platform/items/URL.h"
#include "platform/objects/Collections.h"
#include "platform/objects/ErrorNumbers.h"
#include "platform/objects/Values.h"

// A dictionary that is copied when it is changed, so that copies of it are cheap.
class ListProperties {
 public:
  ListProperties() = default;
  explicit ListProperties(QkDictionaryRef values);  // which may be null

  ZvObject* get(QkStringRef key) const { return fValues ? fValues->objectForKey(key) : nullptr; }
  void set(QkStringRef key, const TRef<ZvObject*>& value);      // null removes
  QkDictionaryRef dictionary() const { return fValues.get(); }  // null when there are none

  bool operator==(const ListProperties& other) const;

 private:
  TRef<QkDictionaryRef> fValues;
};

struct ListEntry {
  uint32_t id = 0;
  TRef<QkStringRef> name = {};  // null when the entry bears its target's
  TRef<QkDataRef> bookmark = {};
  ListProperties properties = {};
  // The machine says that it is in the list and what its target is; nobody inserted it.
  bool isDerived = false;

  // A derived entry, made without asking the disk. Its identifier follows from the key.
  static ListEntry derived(std::string_view key, QkURLRef target);

  // Makes the bookmark and notes what the target is.
  ErrorNumber setTarget(QkURLRef target);

  bool operator==(const ListEntry& other) const;
};

struct ListContents {
  std::vector<ListEntry> entries;
  ListProperties properties;
  uint32_t seed = 0;  // of the file, 0 without one

  std::vector<ListEntry>::iterator find(uint32_t id);
  bool has(uint32_t id) const;
  // Whether all but the seed is equal.
  bool holdsTheSameAs(const ListContents& other) const;
};

inline uint32_t SeedAfter(uint32_t seed) {
  return seed == UINT32_MAX ? 1 : seed + 1;
}
