// Who may do something: a user, a group or everyone, as one identifier of 16 bytes that access
// lists hold, and the names that people know them by. Any thread may call.
#pragma once

#include <sys/types.h>

#include <cstdint>

#include "platform/objects/String.h"
#include "platform/objects/Values.h"

using Identity = QkUUID::Bytes;

Identity UserIdentity(uid_t user);
Identity GroupIdentity(gid_t group);

// Every user there is. Not one of the machine's groups: those that have its number elsewhere must
// not mean everyone here.
extern const Identity kEveryone;

// -- Names. All volumes take them from the accounts of this machine, so no call asks which volume.

enum class AccountKind : uint8_t { User, Group };

// The status of a name, number or identifier that no account has; the result is then left alone.
inline constexpr int32_t kNoSuchAccount = -43;

int32_t _FSMapIDToName(AccountKind kind, uint32_t id, TRef<ZvString*>& name);
int32_t _FSMapNameToID(AccountKind kind, QkStringRef name, uint32_t& id);

// Everyone counts as a group here, under the name "everyone".
int32_t _FSMapUUIDToName(AccountKind kind, QkUUIDRef uuid, TRef<ZvString*>& name);
int32_t _FSMapNameToUUID(AccountKind kind, QkStringRef name, TRef<QkUUID*>& uuid);
