/*
 * Translates between the machine's user and group numbers, their names, and 16-byte identities
 * that carry such a number. Numbers and names are looked up in the account databases through
 * WithAccount. Identities need no table: MakeIdentity packs a kind and a number into fixed bytes,
 * and NumberIn takes them out again. A group called "everyone" is answered here without asking the
 * databases.
 */
#include "platform/files/Identities.h"

#include <grp.h>
#include <pwd.h>

#include <cerrno>
#include <optional>

namespace {

enum class Kind : uint8_t { User, Group, Everyone };

// Eleven fixed bytes, the kind, then the number with its highest byte first. Group 1000 (0x3E8)
// ends in 01 00 00 03 E8. Changing any of this changes the identity of every account.
constexpr Identity MakeIdentity(Kind kind, uint32_t number) {
  return {0x9F,
          0xAD,
          0x42,
          0x83,
          0x2D,
          0x4E,
          0x85,
          0x0C,
          0x8B,
          0x3A,
          0x1B,
          static_cast<uint8_t>(kind),
          static_cast<uint8_t>(number >> 24),
          static_cast<uint8_t>(number >> 16),
          static_cast<uint8_t>(number >> 8),
          static_cast<uint8_t>(number)};
}

// Reads the last four bytes as a number and builds the identity anew from it. Any difference, in
// the fixed bytes or the kind, means that it is not one of ours or is of another kind.
std::optional<uint32_t> NumberIn(const Identity& identity, Kind kind) {
  uint32_t number = 0;
  for (size_t at = identity.size() - 4; at < identity.size(); ++at)
    number = number << 8 | identity[at];
  if (identity != MakeIdentity(kind, number)) return std::nullopt;
  return number;
}

Kind KindOf(AccountKind kind) {
  return kind == AccountKind::Group ? Kind::Group : Kind::User;
}

// Hands the account to a block if there is one. Its texts stand in a buffer that grows until they
// fit: a group may have thousands of members.
template <class Account, class Key, class Block>
int32_t WithAccount(int (*find)(Key, Account*, char*, size_t, Account**), Key key, Block block) {
  std::string buffer(1024, '\0');
  Account account;
  Account* found = nullptr;
  int error;
  // Only ERANGE says that the buffer was too small: 1024 bytes become 4096, and so on.
  while ((error = find(key, &account, buffer.data(), buffer.size(), &found)) == ERANGE)
    buffer.resize(buffer.size() * 4);
  // An account that is not there is no error to these calls, they just leave the pointer null.
  // Real failures get the same answer.
  if (error != 0 || !found) return kNoSuchAccount;
  // The account's texts point into the buffer, which ends with this call, so the block must copy
  // what it keeps.
  block(*found);
  return 0;
}

}  // namespace

// Computed by the compiler, so it can be used while other globals are still being set up.
constinit const Identity kEveryone = MakeIdentity(Kind::Everyone, 0);

Identity UserIdentity(uid_t user) {
  return MakeIdentity(Kind::User, user);
}

Identity GroupIdentity(gid_t group) {
  return MakeIdentity(Kind::Group, group);
}

int32_t _FSMapIDToName(AccountKind kind, uint32_t id, TRef<ZvString*>& name) {
  if (kind == AccountKind::Group)
    return WithAccount(getgrgid_r, id,
                       [&](const group& found) { name = ZvString::withFileName(found.gr_name); });
  return WithAccount(getpwuid_r, id,
                     [&](const passwd& found) { name = ZvString::withFileName(found.pw_name); });
}

int32_t _FSMapNameToID(AccountKind kind, QkStringRef name, uint32_t& id) {
  // The databases would read no further than a NUL, and find another account.
  if (!name || name->utf8().find('\0') != std::string_view::npos) return kNoSuchAccount;
  const char* const text = name->utf8().data();
  if (kind == AccountKind::Group)
    return WithAccount(getgrnam_r, text, [&](const group& found) { id = found.gr_gid; });
  return WithAccount(getpwnam_r, text, [&](const passwd& found) { id = found.pw_uid; });
}

int32_t _FSMapUUIDToName(AccountKind kind, QkUUIDRef uuid, TRef<ZvString*>& name) {
  if (!uuid) return kNoSuchAccount;
  // Only a group can be everyone. Asked for as a user, the same identity fails in NumberIn,
  // because its kind differs.
  if (kind == AccountKind::Group && uuid->bytes() == kEveryone) {
    name = "everyone"_qk;
    return 0;
  }
  const std::optional<uint32_t> id = NumberIn(uuid->bytes(), KindOf(kind));
  return id ? _FSMapIDToName(kind, *id, name) : kNoSuchAccount;
}

int32_t _FSMapNameToUUID(AccountKind kind, QkStringRef name, TRef<QkUUID*>& uuid) {
  if (kind == AccountKind::Group && QkEqual(name, "everyone"_qk)) {
    uuid = QkUUID::with(kEveryone);
    return 0;
  }
  uint32_t id = 0;
  // On failure the caller's identity stays untouched.
  if (const int32_t status = _FSMapNameToID(kind, name, id)) return status;
  uuid = QkUUID::with(MakeIdentity(KindOf(kind), id));
  return 0;
}
