/*
 * Looks an identifier up in three maps and asks the source only if none has it. The lock is held
 * from the search to the insertion, so two threads cannot ask for the same type at once.
 */
#include "fsinfo/types/TypeCache.h"

#include <mutex>
#include <utility>

#include "foundation/Log.h"

namespace {

void LogError(const char* text) {
  if (LogWithVantlogEnabled()) LogMessage(TLogCategory::General, QkLogLevel::Error, text);
}

TTypeCache* MakeSharedCache() {
  ZbTypeItem();  // reads the MIME database, which must not happen under the cache's lock
  return new TTypeCache(ZbType::typeWithIdentifier);
}

}  // namespace

TRef<ZbType*> TypeForZBO(const TString& identifier) {
  // Never destroyed, so it can still be used while the process exits.
  static TTypeCache& cache = *MakeSharedCache();
  return cache.Find(identifier);
}

TRef<ZbType*> TTypeCache::Find(const TString& identifier) {
  if (identifier.IsEmpty()) return nullptr;
  std::unique_lock guard(fLock);
  for (const Types* const types : {&fDeclared, &fRecentDynamic, &fOldDynamic}) {
    if (const auto found = types->find(identifier); found != types->end()) return found->second;
  }

  TRef<ZbType*> type = fSource(identifier.Held());
  // A failure is not stored, so the next search asks again.
  if (!type) return nullptr;
  if (!type->isDynamic()) return fDeclared[identifier] = type;

  const bool warns =
      fRecentDynamic.size() >= kExpectedDynamicTypes && !std::exchange(fHasWarned, true);
  const bool swaps = fRecentDynamic.size() >= kGenerationSize;
  Types dropped;
  // At the 2501st type the younger map becomes the older. The former older one moves to dropped,
  // which is freed only after the unlock.
  if (swaps) dropped = std::exchange(fOldDynamic, std::exchange(fRecentDynamic, {}));
  fRecentDynamic.emplace(identifier, type);
  guard.unlock();

  if (warns) LogError("Dynamic ZbType cache is larger then expected.");
  if (swaps) LogError("Swapping Dynamic ZbType caches.");
  return type;
}
