/*
 * Resolves a path with the standard library and leaves the result string untouched when that
 * fails.
 */
#include "platform/files/RealPath.h"

#include <filesystem>

ErrorNumber Files::RealPath(const std::string& path, std::string& real) {
  std::error_code error;
  const std::filesystem::path found = std::filesystem::canonical(path, error);
  if (error) return ErrorNumberFromMachine(error.value());
  real = found.native();
  return kNoError;
}
