#include "platform/objects/ObjectSide.h"

#include <array>
#include <unordered_map>

namespace {

// Sides are found by address, in several tables so that threads rarely meet.
struct Table {
  std::mutex lock;
  std::unordered_map<const ZvObject*, std::shared_ptr<ObjectSide>> sides;  // guarded by lock
};

Table& TableOf(const ZvObject* object) {
  // Never destroyed: objects may go while the process ends.
  static auto& tables = *new std::array<Table, 64>;
  return tables[(reinterpret_cast<uintptr_t>(object) >> 5) % tables.size()];
}

}  // namespace

std::shared_ptr<ObjectSide> ObjectSide::Of(const ZvObject* object) {
  Table& table = TableOf(object);
  std::lock_guard guard(table.lock);
  std::shared_ptr<ObjectSide>& side = table.sides[object];
  if (!side) {
    side = std::make_shared<ObjectSide>();
    side->fObject = object;
    object->fCount.fetch_or(ZvObject::kHasSide, std::memory_order_relaxed);
  }
  return side;
}

std::shared_ptr<ObjectSide> ObjectSide::Find(const ZvObject* object) {
  if (!(object->fCount.load(std::memory_order_relaxed) & ZvObject::kHasSide)) return nullptr;
  Table& table = TableOf(object);
  std::lock_guard guard(table.lock);
  const auto found = table.sides.find(object);
  return found == table.sides.end() ? nullptr : found->second;
}

TRef<ZvObject*> ObjectSide::Object() {
  // While the lock is held, the memory stays: Remove takes it before the object goes.
  std::lock_guard guard(fObjectLock);
  if (!fObject) return nullptr;
  int64_t count = fObject->fCount.load(std::memory_order_relaxed);
  while (count >= ZvObject::kOneReference) {
    if (count >= ZvObject::kGoing) return nullptr;
    if (count >= ZvObject::kEndless ||
        fObject->fCount.compare_exchange_weak(count, count + ZvObject::kOneReference))
      return TAutoRef<ZvObject*>(const_cast<ZvObject*>(fObject));
  }
  return nullptr;
}

void ObjectSide::Remove(const ZvObject* object) {
  std::shared_ptr<ObjectSide> side;
  {
    Table& table = TableOf(object);
    std::lock_guard guard(table.lock);
    const auto found = table.sides.find(object);
    side = std::move(found->second);
    table.sides.erase(found);
  }
  {
    std::lock_guard guard(side->fObjectLock);
    side->fObject = nullptr;
  }
  // An observer may hold a weak reference of the object, and with it the side.
  std::vector<Observation> observations;
  std::lock_guard guard(side->fObservationLock);
  observations.swap(side->fObservations);
}
