#include "fsinfo/metadata/AttributesValues.h"

#include <algorithm>

namespace {

auto PlaceOf(auto& entries, const TString& name) {
  return std::ranges::partition_point(
      entries, [&](const auto& entry) { return entry.name.StringCompare(name) < 0; });
}

// The number 1 equals the Boolean true, but the typed getters tell them apart.
bool AreSameValue(QkTypeRef a, QkTypeRef b) {
  return a == b || (a && b && a->typeID() == b->typeID() && a->isEqual(b));
}

}  // namespace

const TAttributesValues::TPwAttributeValue* TAttributesValues::Find(const TString& name) const {
  const auto place = PlaceOf(fEntries, name);
  return place != fEntries.end() && place->name == name ? &*place : nullptr;
}

void TAttributesValues::AddValue(const TString& name, TRef<ZvObject*> value) {
  const auto place = PlaceOf(fEntries, name);
  if (place != fEntries.end() && place->name == name) {
    place->value = std::move(value);
  } else {
    fEntries.insert(place, {name, std::move(value)});
  }
}

bool TAttributesValues::RemoveValueForKey(const TString& name) {
  return std::erase_if(fEntries, [&](const auto& entry) { return entry.name == name; }) > 0;
}

std::vector<TString> TAttributesValues::NamesThatDifferFrom(const TAttributesValues& other) const {
  std::vector<TString> names;
  for (const auto& [name, value] : fEntries) {
    const TPwAttributeValue* const counterpart = other.Find(name);
    if (!counterpart || !AreSameValue(value.get(), counterpart->value.get())) names.push_back(name);
  }
  for (const TPwAttributeValue& entry : other) {
    if (!Find(entry.name)) names.push_back(entry.name);
  }
  return names;
}
