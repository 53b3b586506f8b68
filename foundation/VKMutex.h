// A mutex that one thread may take repeatedly when it is made so. Locking it wrongly, where the
// system can tell, ends the process.
#pragma once

#include <pthread.h>

class TVKMutex {
 public:
  explicit TVKMutex(bool recursive);
  ~TVKMutex();
  TVKMutex(const TVKMutex&) = delete;
  TVKMutex& operator=(const TVKMutex&) = delete;

  void lock();
  int unlock();  // always 0

 private:
  pthread_mutex_t fMutex;
};
