// Makes the operations that clients start.
#pragma once

#include <atomic>

#include "operations/Operation.h"

using OperationMaker = TRef<TOperation*> (*)(OperationType type, const OperationSelector& selector,
                                             const TString& prompt, OperationOptions options);

// Set when the library opens.
inline std::atomic<OperationMaker> gOperationMaker = nullptr;

// Null for a type that has no operation.
inline TRef<TOperation*> CreateNewOperation(const OperationSelector& selector,
                                            const TString& prompt, OperationOptions options) {
  const OperationMaker make = gOperationMaker;
  const OperationRecord* const first = selector.iterator->first(selector.iterator->context);
  return make && first ? make(first->requestedOperation, selector, prompt, options) : nullptr;
}
