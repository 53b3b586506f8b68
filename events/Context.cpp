/*
 * Provides the context's mutex, which is never destroyed and so can be locked even during exit.
 */
#include "events/Context.h"

std::recursive_mutex& TContext::ContextMutex() {
  static auto& mutex = *new std::recursive_mutex;
  return mutex;
}
