/*
 * Wraps a pthread mutex and aborts when a lock or unlock fails, so no caller goes on without the
 * lock that it counts on.
 */
#include "foundation/VKMutex.h"

#include <cstdlib>

TVKMutex::TVKMutex(bool recursive) {
  pthread_mutexattr_t attributes;
  pthread_mutexattr_init(&attributes);
  // Without this, taking the mutex twice on one thread is undefined.
  if (recursive) pthread_mutexattr_settype(&attributes, PTHREAD_MUTEX_RECURSIVE);
  pthread_mutex_init(&fMutex, &attributes);
  pthread_mutexattr_destroy(&attributes);
}

TVKMutex::~TVKMutex() {
  pthread_mutex_destroy(&fMutex);
}

void TVKMutex::lock() {
  if (pthread_mutex_lock(&fMutex) != 0) std::abort();
}

int TVKMutex::unlock() {
  if (pthread_mutex_unlock(&fMutex) != 0) std::abort();
  return 0;
}
