#include "fsaccess/items/ItemLocks.h"

#include "platform/items/ItemChanges.h"
#include "platform/items/ItemReader.h"
#include "platform/items/ResourceValues.h"
#include "tamsket/Status.h"

ImmutableAndAppendFlags ImmutableAndAppendFlags::Of(const ItemFacts& facts) {
  return {.userImmutable = (facts.flags & kResourceIsUserImmutable) != 0,
          .systemImmutable = (facts.flags & kResourceIsSystemImmutable) != 0,
          .userAppend = (facts.flags & kItemIsUserAppendOnly) != 0,
          .systemAppend = (facts.flags & kItemIsSystemAppendOnly) != 0};
}

ErrorNumber ReadLocks(const Files::Place& place, ImmutableAndAppendFlags& locks) {
  ItemFacts facts;
  const ErrorNumber error = ItemReader().read(place, kStatusFacts | kAttributeFacts, facts);
  locks = error ? ImmutableAndAppendFlags() : ImmutableAndAppendFlags::Of(facts);
  return error;
}

int32_t WriteLocks(const Files::Place& place, const ImmutableAndAppendFlags& locks) {
  ItemChanges changes;
  changes.add(ResourceKey::IsUserImmutable, QkBooleanWith(locks.userImmutable));
  changes.add(ResourceKey::IsSystemImmutable, QkBooleanWith(locks.systemImmutable));
  changes.add(ResourceKey::IsUserAppend, QkBooleanWith(locks.userAppend));
  changes.add(ResourceKey::IsSystemAppend, QkBooleanWith(locks.systemAppend));
  const ErrorNumber error = changes.apply(place);
  return error == kNoError || error == kEPERM || error == kEACCES ? 0 : kStatusIOError;
}
