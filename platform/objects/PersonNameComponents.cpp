/*
 * Implements an immutable set of name parts that compares and hashes by content. Equality, hash
 * and lookup by key all go through All, so a new part must be added there and at the same place in
 * the list of keys.
 */
#include "platform/objects/PersonNameComponents.h"

#include <algorithm>
#include <array>

namespace {

// The pointers hold no references and are good only as long as the Parts are.
auto All(const ZvPersonNameComponents::Parts& parts) {
  const auto& [given, family, middle, prefix, suffix, nickname] = parts;
  return std::array{given.get(),  family.get(), middle.get(),
                    prefix.get(), suffix.get(), nickname.get()};
}

}  // namespace

TRef<ZvPersonNameComponents*> ZvPersonNameComponents::with(Parts parts) {
  return TAutoRef<ZvPersonNameComponents*>(new ZvPersonNameComponents(std::move(parts)));
}

bool ZvPersonNameComponents::isEqual(QkTypeRef other) const {
  if (this == other) return true;
  const auto* name = dynamic_cast<const ZvPersonNameComponents*>(other);
  if (!name) return false;
  const auto mine = All(fParts), others = All(name->fParts);
  // Two missing parts are equal, but a missing part differs from an empty string.
  return std::equal(mine.begin(), mine.end(), others.begin(), ObjectEqual());
}

size_t ZvPersonNameComponents::hash() const {
  size_t hash = 0;
  for (const QkStringRef part : All(fParts)) hash = hash * 31 + ObjectHash()(part);
  return hash;
}

TRef<ZvObject*> ZvPersonNameComponents::copy() const {
  return const_cast<ZvPersonNameComponents*>(this);
}

TRef<ZvObject*> ZvPersonNameComponents::valueForKey(std::string_view key) const {
  constexpr std::string_view kKeys[] = {"givenName",  "familyName", "middleName",
                                        "namePrefix", "nameSuffix", "nickname"};
  const auto found = std::ranges::find(kKeys, key);
  // The key's place selects the part: "middleName" is at 2, the third in All.
  const QkStringRef part = found != std::end(kKeys) ? All(fParts)[found - kKeys] : nullptr;
  return part ? part->copy() : nullptr;
}
