/*
 * Finds processes through /proc and compares the files they run with a given application.
 * ReadRealPath opens an item and reads back the link of its descriptor, so both sides of the
 * comparison are spelled by the machine.
 */
#include "platform/files/Processes.h"

#include <algorithm>

#include "platform/files/FolderChanges.h"
#include "platform/files/FolderReader.h"

namespace Files {

std::vector<std::string> ProcessFolders() {
  std::vector<std::string> folders;
  OpenFile all;
  std::vector<FolderEntry> entries;
  if (OpenFolder("/proc", Links::Follow, all) != kNoError ||
      ReadFolder(all.descriptor(), entries) != kNoError)
    return folders;
  for (const FolderEntry& entry : entries) {
    // Process folders are named by number, without a leading zero: "123" is taken, "self" is not.
    if (entry.name[0] >= '1' && entry.name[0] <= '9') folders.push_back("/proc/" + entry.name);
  }
  return folders;
}

std::string TargetOf(const std::string& link) {
  std::string target;
  ReadLink(link, target);
  return target;
}

ErrorNumber ReadRealPath(const Place& place, std::string& path) {
  OpenFile item;
  if (const ErrorNumber error = Open(place, {.access = Access::Watch}, item)) return error;
  return ReadLink(DescriptorPath(item.descriptor()), path);
}

}  // namespace Files

bool IsApplicationRunning(const Files::Place& application) {
  std::string path;
  if (Files::ReadRealPath(application, path) != kNoError) return false;
  const std::vector<std::string> processes = Files::ProcessFolders();
  return std::ranges::any_of(processes, [&](const std::string& process) {
    const std::string program = Files::TargetOf(process + "/exe");
    // For "/opt/App" the slash lets "/opt/App/bin/run" match but not "/opt/Apple/run". An
    // unreadable exe link is empty and matches nothing.
    return program == path || program.starts_with(path + "/");
  });
}
