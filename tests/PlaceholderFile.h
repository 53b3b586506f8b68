// Files that stand for items of the cloud drive.
#pragma once

#include <fstream>
#include <string>

// Makes the placeholder of the item `name` in the folder, and returns its path.
inline std::string WritePlaceholder(const std::string& folder, const std::string& name) {
  const std::string path = folder + "/." + name + ".wyrf";
  std::ofstream(path) << "<plist version=\"1.0\"><dict><key>ZvURLNameKey</key><string>" << name
                      << "</string></dict></plist>";
  return path;
}
