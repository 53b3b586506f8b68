/*
 * Answers requests for several values or flags of an item at once, with bit masks in and a plain
 * struct or flags out. A request is first turned into the groups of facts that it needs, KnowFacts
 * supplies those in one go, and the values and flags are then taken from the same facts. Volume
 * flags go on from the item's facts to the mount table.
 */
#include <cmath>

#include "platform/items/ResourceValues.h"
#include "platform/items/URLFacts.h"
#include "platform/items/ValueSources.h"
#include "platform/volumes/Mounts.h"
#include "platform/volumes/VolumeValues.h"

namespace {

// These need the attribute facts on top of the status facts.
constexpr uint64_t kFromAttributes = kResourceValueCreationDate | kResourceValueForkSize |
                                     kResourceValueForkAllocatedSize | kResourceValueWayfenInfo;
constexpr uint64_t kSizes = kResourceValueDataSize | kResourceValueDataAllocatedSize |
                            kResourceValueForkSize | kResourceValueForkAllocatedSize;
// Thirteen bits, one for each value that Fill can supply.
constexpr uint64_t kAll = 0x1FFF;

// Status facts are part of each request, even of an empty one. Asking for the security adds two
// more groups, as it is put together from both.
uint8_t FactsForValues(uint64_t requested) {
  uint8_t groups = kStatusFacts;
  if (requested & kFromAttributes) groups |= kAttributeFacts;
  if (requested & kResourceValueSecurity) groups |= kAttributeFacts | kSecurityFacts;
  return groups;
}

// Folders have no sizes, and not every volume knows when an item was made.
uint64_t ValuesOf(const ItemFacts& facts) {
  uint64_t values = kAll;
  if (facts.kind == ItemKind::Folder) values &= ~kSizes;
  // A creation date that is not a number means that the volume gave none.
  if (std::isnan(facts.created)) values &= ~uint64_t{kResourceValueCreationDate};
  return values;
}

// Fields outside wanted keep what they held, so callers must go by the returned mask before they
// use a field.
void Fill(QkURLRef url, const ItemFacts& facts, uint64_t wanted, _QkURLFilePropertyValues& values) {
  // The reading is passed as a function so that it runs only for a wanted value. The volume, for
  // one, costs a look into the mount table.
  const auto fill = [&](uint64_t value, auto& field, auto read) {
    if (wanted & value) field = read();
  };
  fill(kResourceValueName, values.name, [&] { return url->lastPathComponent(); });
  fill(kResourceValueLinkCount, values.linkCount, [&] { return facts.links; });
  fill(kResourceValueVolume, values.volume,
       [&] { return MountTable::current()->deviceOf(facts.volume); });
  fill(kResourceValueFile, values.file, [&] { return facts.identifier; });
  fill(kResourceValueCreationDate, values.creationDate, [&] { return facts.created; });
  fill(kResourceValueContentModificationDate, values.contentModificationDate,
       [&] { return facts.modified; });
  fill(kResourceValueAttributeModificationDate, values.attributeModificationDate,
       [&] { return facts.changed; });
  fill(kResourceValueDataSize, values.dataSize, [&] { return facts.size; });
  fill(kResourceValueDataAllocatedSize, values.dataAllocatedSize,
       [&] { return facts.allocatedSize; });
  fill(kResourceValueForkSize, values.forkSize, [&] { return facts.forkSize; });
  fill(kResourceValueForkAllocatedSize, values.forkAllocatedSize, [&] { return facts.forkSize; });
  fill(kResourceValueWayfenInfo, values.wayfenInfo, [&] { return facts.wayfenInfo; });
  fill(kResourceValueSecurity, values.security, [&] { return SecurityFromFacts(facts); });
}

}  // namespace

TRef<QkErrorRef> _QkURLGetResourcePropertyFlags(QkURLRef url, uint32_t mask, uint32_t& flags) {
  // No values are requested and no struct is given, so this stays 0 and just the flags are worked
  // out.
  uint64_t returned = 0;
  return _QkURLCopyResourcePropertyValuesAndFlags(url, 0, returned, nullptr, mask, flags);
}

TRef<QkErrorRef> _QkURLCopyResourcePropertyValuesAndFlags(QkURLRef url, uint64_t requested,
                                                          uint64_t& returned,
                                                          _QkURLFilePropertyValues* values,
                                                          uint32_t flagMask, uint32_t& flags) {
  ItemFacts facts;
  const uint8_t groups = FactsForValues(requested) | FactsForFlags(flagMask);
  // On an error neither returned nor flags has been set.
  if (const ErrorNumber error = KnowFacts(url, groups, facts)) return ErrorAbout(url, error);
  // A folder that is asked for its name and data size returns the bit of the name alone. Without a
  // struct no value counts as returned.
  returned = values ? requested & ValuesOf(facts) : 0;
  if (values) Fill(url, facts, returned, *values);
  flags = FlagsFromFacts(flagMask, url, facts);
  return nullptr;
}

TRef<QkErrorRef> _QkURLGetVolumePropertyFlags(QkURLRef url, uint64_t mask, uint64_t& flags) {
  ItemFacts facts;
  if (const ErrorNumber error = KnowFacts(url, kStatusFacts, facts)) return ErrorAbout(url, error);
  // Holds the table while the volume, which points into it, is in use.
  const std::shared_ptr<const MountTable> mounts = MountTable::current();
  const Mount* const volume = mounts->volume(facts.volume);
  // The item's volume may be missing from the table even though its facts are known.
  if (!volume) return ErrorAbout(url, kENODEV);
  flags = VolumeFlagsOf(*volume, mask);
  return nullptr;
}
