/*
 * Keeps what was read of one item in two layers: common numbers directly in Values, and uncommon
 * facts and objects in a Rare that is made on demand. A reader takes the moment together with what
 * is known, reads the rest without the lock, and hands the moment back when it keeps the result.
 * Each successful keep and each forget moves the moment on.
 */
#include "platform/items/KnownValues.h"

#include <algorithm>
#include <mutex>
#include <vector>

#include "platform/items/ItemFacts.h"
#include "platform/items/ResourceKeys.h"

struct KnownValues::Rare {
  UncommonFacts facts;
  // Searched from the front. An entry whose value is null still counts as known.
  std::vector<std::pair<ResourceKey, TRef<ZvObject*>>> objects;
};

struct KnownValues::Values : ItemNumbers {
  std::unique_ptr<Rare> rare;

  // The caller holds fLock and has made sure that fValues is there.
  Rare& Uncommon() {
    if (!rare) rare = std::make_unique<Rare>();
    return *rare;
  }
};

KnownValues::KnownValues() = default;
// Defined here because deleting fValues needs the complete Values, which the header only declares.
KnownValues::~KnownValues() = default;

uint32_t KnownValues::getFacts(ItemFacts& facts) const {
  std::lock_guard guard(fLock);
  facts = ItemFacts();
  if (fValues) {
    static_cast<ItemNumbers&>(facts) = *fValues;
    if (fValues->rare) static_cast<UncommonFacts&>(facts) = fValues->rare->facts;
  }
  return fMoment;
}

bool KnownValues::keepFacts(const ItemFacts& facts, uint32_t moment) {
  // Before the lock is taken: allocating may take long.
  auto made = std::make_unique<Values>();
  std::lock_guard guard(fLock);
  // Two threads read at moment 5: the first keeps its facts and makes it 6, the second gets false.
  if (fMoment != moment) return false;
  ++fMoment;
  if (!fValues) fValues = std::move(made);
  static_cast<ItemNumbers&>(*fValues) = facts;
  const UncommonFacts& uncommon = facts;
  // A Rare that exists is overwritten even with default facts, or the old ones would stay.
  if (fValues->rare || uncommon != UncommonFacts()) fValues->Uncommon().facts = uncommon;
  return true;
}

void KnownValues::forgetFacts() {
  std::lock_guard guard(fLock);
  // Moves on even when nothing is known, so that a read already under way cannot keep outdated
  // facts.
  ++fMoment;
  if (!fValues) return;
  static_cast<ItemNumbers&>(*fValues) = {};
  if (fValues->rare) fValues->rare->facts = {};
}

// Objects go after the lock: their destructors may do anything.

bool KnownValues::getObject(ResourceKey key, TRef<ZvObject*>& object, uint32_t& moment) const {
  TRef<ZvObject*> found;
  bool isKnown = false;
  {
    std::lock_guard guard(fLock);
    // Set before the early return: after false the caller needs it for keepObject.
    moment = fMoment;
    if (!fValues || !fValues->rare) return false;
    for (const auto& [known, value] : fValues->rare->objects) {
      if (known != key) continue;
      found = value;
      isKnown = true;
    }
  }
  if (isKnown) object = std::move(found);
  return isKnown;
}

bool KnownValues::keepObject(ResourceKey key, const TRef<ZvObject*>& object, uint32_t moment) {
  std::lock_guard guard(fLock);
  if (fMoment != moment) return false;
  ++fMoment;
  if (!fValues) fValues = std::make_unique<Values>();
  // No search for the key: an unchanged moment means that nobody added it since the caller's
  // getObject found nothing.
  fValues->Uncommon().objects.emplace_back(key, object);
  return true;
}

void KnownValues::forgetObject(ResourceKey key) {
  // Declared before the guard and so destroyed after it, when the lock is free again.
  TRef<ZvObject*> forgotten;
  std::lock_guard guard(fLock);
  ++fMoment;
  if (!fValues || !fValues->rare) return;
  auto& objects = fValues->rare->objects;
  const auto found = std::ranges::find(objects, key, [](const auto& known) { return known.first; });
  if (found == objects.end()) return;
  forgotten = std::move(found->second);
  objects.erase(found);
}

void KnownValues::forgetAll() {
  std::unique_ptr<Values> forgotten;
  std::lock_guard guard(fLock);
  ++fMoment;
  forgotten = std::move(fValues);
}
