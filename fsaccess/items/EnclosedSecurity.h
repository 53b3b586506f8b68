// Giving the items in a folder what is meant for all that it holds.
#pragma once

#include <cstdint>

#include "platform/files/FileSecurity.h"
#include "platform/files/Files.h"

// Gives an item what the security has. Files keep their rights to execute, and get none to run as
// their owner or group. Locks are lifted for that time. Returns a status; what is mounted there
// stays as it is.
int32_t GiveEnclosedSecurity(const Files::Place& place, const QkFileSecurity& ofFolder);
