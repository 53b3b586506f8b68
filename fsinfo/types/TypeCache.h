// Finds the type of an identifier, and asks the platform only once for each. Any thread may call.
#pragma once

#include <functional>
#include <unordered_map>

#include "foundation/String.h"
#include "platform/objects/UnfairLock.h"
#include "platform/types/Type.h"

// Through the process's cache. Null for an empty identifier, and for one that no type has.
TRef<ZbType*> TypeForZBO(const TString& identifier);

// Declared types are kept for ever. There is no end to dynamic ones, so they are kept in two
// generations, of which the older is dropped when the younger is full.
class TTypeCache {
 public:
  static constexpr size_t kGenerationSize = 2500;
  static constexpr size_t kExpectedDynamicTypes = 1000;

  // Is called under the cache's lock.
  using Source = std::function<TRef<ZbType*>(QkStringRef identifier)>;
  explicit TTypeCache(Source source) : fSource(std::move(source)) {}

  TRef<ZbType*> Find(const TString& identifier);

 private:
  using Types = std::unordered_map<TString, TRef<ZbType*>>;

  const Source fSource;
  UnfairLock fLock;  // guards all that follows
  Types fDeclared;
  Types fRecentDynamic;
  Types fOldDynamic;
  bool fHasWarned = false;
};
