// The small texts in which the machine tells about itself, in /proc, /sys and /run.
#pragma once

#include <string>
#include <string_view>

namespace Files {

// All of it, whatever size the file claims to have. Empty when it cannot be read.
std::string ReadMachineText(int descriptor);
std::string ReadMachineText(const std::string& path);

}  // namespace Files

// Lists of mounts write the spaces of a name as "\040", the names of devices as "\x20".
std::string Unescaped(std::string_view text);
