// A disk that is full for the time of a scope: no file can be written beyond a size.
#pragma once

#include <signal.h>
#include <sys/resource.h>

class FileSizeLimit {
 public:
  explicit FileSizeLimit(rlim_t size) : fHandler(signal(SIGXFSZ, SIG_IGN)) {
    getrlimit(RLIMIT_FSIZE, &fBefore);
    const rlimit limit{size, fBefore.rlim_max};
    setrlimit(RLIMIT_FSIZE, &limit);
  }
  ~FileSizeLimit() {
    setrlimit(RLIMIT_FSIZE, &fBefore);
    signal(SIGXFSZ, fHandler);
  }

 private:
  const sighandler_t fHandler;
  rlimit fBefore;
};
