// Tells whether the server behind a mount answers, without waiting for it for ever as every call to
// the volume would. A FUSE daemon counts as a server. Any thread may call.
#pragma once

#include <chrono>
#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

// Whether the volume, or one that its path leads through, has a server. Asks none.
bool DependsOnServer(int16_t volume);

// How long work that others queue behind waits for a server before it goes on without.
inline constexpr std::chrono::seconds kPatienceWithServers(1);

// Whether a server that the path leads through has left a question unanswered for so long. The
// question stays open until it does answer, and later callers count from the same moment: a dead
// server costs its time only once.
bool IsOnSilentServer(std::string_view path,
                      std::chrono::nanoseconds patience = kPatienceWithServers);
// The names of the folder's children on which such a server is mounted.
std::vector<std::string> SilentMountPointsIn(std::string_view folder);
