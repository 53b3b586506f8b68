#include "Storage/IAException.h"

#include <cstdio>
#include <cstring>

IAException::IAException(const char* message, const char* location, int32_t code) : fCode(code) {
  std::snprintf(fMessage, sizeof fMessage, "%s", message);
  std::snprintf(fLocation, sizeof fLocation, "%s", location);
}

void _IAAssertionFunc(const char* file, unsigned line, const char* message, uint32_t code) {
  // The folders of the build machine would push the name out of the short text.
  const char* const slash = std::strrchr(file, '/');
  char location[50];
  std::snprintf(location, sizeof location, "%s : %u", slash ? slash + 1 : file, line);
  throw IAException(message, location, static_cast<int32_t>(code));
}
