// Random changes to a small tree, as other programs make them. Up to three levels with four names
// on each, so that what changes at once meets.
#pragma once

#include <filesystem>
#include <fstream>
#include <random>
#include <string>
#include <system_error>

inline std::string AnyPathIn(const std::string& folder, std::mt19937& random) {
  std::string path = folder;
  for (auto levels = 1 + random() % 3; levels > 0; --levels)
    path += {'/', static_cast<char>('a' + random() % 4)};
  return path;
}

// What cannot be done is left undone.
inline void ChangeSomethingIn(const std::string& folder, std::mt19937& random) {
  namespace fs = std::filesystem;
  const std::string path = AnyPathIn(folder, random);
  std::error_code ignored;
  switch (random() % 8) {
    case 0:
    case 1:
    case 2:
      fs::create_directories(path, ignored);
      break;
    case 3:
    case 4:
      std::ofstream(path, std::ios::app) << "x";
      break;
    case 5:
    case 6:
      fs::rename(path, AnyPathIn(folder, random), ignored);
      break;
    default:
      fs::remove_all(path, ignored);
  }
}
