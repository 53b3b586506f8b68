#include "platform/items/URLFacts.h"

#include "platform/items/ItemReader.h"
#include "platform/volumes/Mounts.h"

ErrorNumber KnowFacts(QkURLRef url, uint8_t groups, ItemFacts& facts) {
  if (!url || !url->isFileURL()) return kEINVAL;
  KnownValues& known = url->knownValues();
  while (true) {
    const uint32_t moment = known.getFacts(facts);
    if ((facts.known & groups) == groups) return kNoError;
    const TRef<ZvString*> path = url->path();
    if (!(facts.known & kStatusFacts)) url->noteStatusReadAt(*path);
    ItemReader reader;
    if (const ErrorNumber error = reader.read(*path, groups, facts)) return error;
    if (groups & kParentFacts && path->length() > 1) {
      const ErrorNumber error = reader.readFolder(*path->deletingLastPathComponent(), facts);
      if (error) return error;
    }
    facts.known |= groups;
    if (known.keepFacts(facts, moment)) return kNoError;
  }
}

TRef<QkErrorRef> ErrorAbout(QkURLRef url, ErrorNumber error) {
  if (error == kNoError) return nullptr;
  return ZvError::withPOSIX(error, url ? url->path().get() : nullptr);
}

std::optional<QkFileIdentity> QkURLGetFileIdentity(QkURLRef url) {
  ItemFacts facts;
  if (KnowFacts(url, kStatusFacts, facts) != kNoError) return std::nullopt;
  return QkFileIdentity{MountTable::current()->deviceOf(facts.volume), facts.identifier};
}
