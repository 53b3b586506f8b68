/*
 * Implements the three kinds of collection over a vector, a hash map and a hash set. The base
 * classes hold the reading side, and the mutable classes add changes and override copy(), because
 * the base version returns the object itself. Copies in either direction are shallow: the new
 * collection shares its elements with the old one. Equality goes by type identifier and contents,
 * so a mutable collection can equal an immutable one.
 */
#include "platform/objects/Collections.h"

#include <algorithm>

namespace {

// Elements a and b between parentheses give "(a, b)", and an empty collection gives "()".
template <class Objects>
std::string Describe(const Objects& objects, char open, char close) {
  std::string text(1, open);
  for (const auto& object : objects) {
    if (text.size() > 1) text += ", ";
    text += object->description();
  }
  return text + close;
}

}  // namespace

// -- Arrays

bool QkArray::containsObject(QkTypeRef object) const {
  return std::any_of(begin(), end(), [&](const auto& held) { return QkEqual(held.get(), object); });
}

QkTypeID QkArray::typeID() const {
  return kTypeID;
}

bool QkArray::isEqual(QkTypeRef other) const {
  if (this == other) return true;
  // The type identifier is what makes the cast below valid. Mutable arrays report the same one.
  if (!other || other->typeID() != kTypeID) return false;
  const auto& array = *static_cast<QkArrayRef>(other);
  // Arrays of different lengths are unequal, as both ends are given. The order of elements counts.
  return std::equal(begin(), end(), array.begin(), array.end(), ObjectEqual());
}

// Equal arrays have equal counts, which is all that a hash must promise. Arrays of one length
// collide, and isEqual then decides.
size_t QkArray::hash() const {
  return count();
}
std::string QkArray::description() const {
  return Describe(fObjects, '(', ')');
}
// Returning itself is right only for an array that cannot change, so ZvMutableArray must override
// this.
TRef<ZvObject*> QkArray::copy() const {
  return const_cast<QkArray*>(this);
}

TRef<ZvObject*> QkArray::mutableCopy() const {
  TRef<ZvMutableArray*> array = ZvMutableArray::withCapacity(count());
  for (const auto& object : *this) array->addObject(object.get());
  return array;
}

TRef<ZvArray*> ZvArray::with(std::vector<TRef<ZvObject*>> objects) {
  return TAutoRef<ZvArray*>(new ZvArray(std::move(objects)));
}

TRef<ZvMutableArray*> ZvMutableArray::withCapacity(size_t capacity) {
  std::vector<TRef<ZvObject*>> objects;
  objects.reserve(capacity);
  return TAutoRef<ZvMutableArray*>(new ZvMutableArray(std::move(objects)));
}

// Every change to the array raises fMutations, even one that leaves the count alone, so that
// whoever remembers the number can notice it.
void ZvMutableArray::addObject(ZvObject* object) {
  fObjects.emplace_back(object);
  ++fMutations;
}
// The index may equal count(), which appends. It is not checked.
void ZvMutableArray::insertObject(ZvObject* object, size_t index) {
  fObjects.emplace(fObjects.begin() + static_cast<ptrdiff_t>(index), object);
  ++fMutations;
}
// The index must be below count(), and the same holds for removal.
void ZvMutableArray::replaceObjectAtIndex(size_t index, ZvObject* object) {
  fObjects[index] = object;
  ++fMutations;
}
void ZvMutableArray::removeObjectAtIndex(size_t index) {
  fObjects.erase(fObjects.begin() + static_cast<ptrdiff_t>(index));
  ++fMutations;
}
void ZvMutableArray::removeAllObjects() {
  fObjects.clear();
  ++fMutations;
}
TRef<ZvObject*> ZvMutableArray::copy() const {
  return ZvArray::with(fObjects);
}

// -- Dictionaries

ZvObject* QkDictionary::objectForKey(QkTypeRef key) const {
  const auto found = fEntries.find(key);
  return found == fEntries.end() ? nullptr : found->second.get();
}

QkTypeID QkDictionary::typeID() const {
  return kTypeID;
}

bool QkDictionary::isEqual(QkTypeRef other) const {
  if (this == other) return true;
  if (!other || other->typeID() != kTypeID) return false;
  const auto& dictionary = *static_cast<QkDictionaryRef>(other);
  // With equal counts it is enough to look up the entries of one side in the other. An absent key
  // gives null, which equals no held value.
  return count() == dictionary.count() && std::all_of(begin(), end(), [&](const auto& entry) {
           return QkEqual(entry.second.get(), dictionary.objectForKey(entry.first.get()));
         });
}

size_t QkDictionary::hash() const {
  return count();
}

// One entry gives "{ key = object; }" and none gives "{ }". The order is that of the hash map, so
// it is not fixed.
std::string QkDictionary::description() const {
  std::string text = "{";
  for (const auto& [key, object] : *this) {
    text += ' ' + key->description() + " = " + object->description() + ';';
  }
  return text + " }";
}

TRef<ZvObject*> QkDictionary::copy() const {
  return const_cast<QkDictionary*>(this);
}

TRef<ZvObject*> QkDictionary::mutableCopy() const {
  TRef<ZvMutableDictionary*> dictionary = ZvMutableDictionary::withCapacity(count());
  for (const auto& [key, object] : *this) dictionary->setObject(object.get(), key.get());
  return dictionary;
}

TRef<ZvDictionary*> ZvDictionary::with(Map entries) {
  return TAutoRef<ZvDictionary*>(new ZvDictionary(std::move(entries)));
}

TRef<ZvDictionary*> ZvDictionary::with(
    std::initializer_list<std::pair<QkStringRef, TRef<ZvObject*>>> entries) {
  Map map;
  for (const auto& [key, object] : entries) {
    // Of two equal keys the later object wins. The key is copied so that a mutable string cannot
    // change inside the map.
    if (object) map.insert_or_assign(key->copy(), object);
  }
  return with(std::move(map));
}

TRef<ZvMutableDictionary*> ZvMutableDictionary::withCapacity(size_t capacity) {
  Map entries;
  entries.reserve(capacity);
  return TAutoRef<ZvMutableDictionary*>(new ZvMutableDictionary(std::move(entries)));
}

void ZvMutableDictionary::setObject(ZvObject* object, QkTypeRef key) {
  // A key that changed later would be lost.
  TRef<ZvObject*> fixed = key->copy();
  // An object without a copy serves as the key itself. It must then not change while it is in the
  // map.
  if (!fixed) fixed = const_cast<ZvObject*>(key);
  // If an equal key is present, that key object stays and only its value is replaced.
  fEntries.insert_or_assign(std::move(fixed), object);
}
// Removing an absent key does nothing.
void ZvMutableDictionary::removeObjectForKey(QkTypeRef key) {
  const auto found = fEntries.find(key);
  if (found == fEntries.end()) return;
  fEntries.erase(found);
}
void ZvMutableDictionary::removeAllObjects() {
  fEntries.clear();
}
TRef<ZvObject*> ZvMutableDictionary::copy() const {
  return ZvDictionary::with(fEntries);
}

// -- Sets

bool QkSet::containsObject(QkTypeRef object) const {
  return fObjects.find(object) != end();
}
QkTypeID QkSet::typeID() const {
  return kTypeID;
}

bool QkSet::isEqual(QkTypeRef other) const {
  if (this == other) return true;
  if (!other || other->typeID() != kTypeID) return false;
  const auto& set = *static_cast<QkSetRef>(other);
  // Sets hold no duplicates, so equal counts and one-way containment prove equality.
  return count() == set.count() && std::all_of(begin(), end(), [&](const auto& object) {
           return set.containsObject(object.get());
         });
}

size_t QkSet::hash() const {
  return count();
}
std::string QkSet::description() const {
  return Describe(fObjects, '{', '}');
}
TRef<ZvObject*> QkSet::copy() const {
  return const_cast<QkSet*>(this);
}

TRef<ZvObject*> QkSet::mutableCopy() const {
  TRef<ZvMutableSet*> set = ZvMutableSet::withCapacity(count());
  for (const auto& object : *this) set->addObject(object.get());
  return set;
}

TRef<ZvSet*> ZvSet::with(Set objects) {
  return TAutoRef<ZvSet*>(new ZvSet(std::move(objects)));
}

TRef<ZvMutableSet*> ZvMutableSet::withCapacity(size_t capacity) {
  Set objects;
  objects.reserve(capacity);
  return TAutoRef<ZvMutableSet*>(new ZvMutableSet(std::move(objects)));
}

// An equal object that is already in the set stays, and the new one is not taken. Unlike a
// dictionary key, the object is not copied, so its hash must not change while the set holds it.
void ZvMutableSet::addObject(ZvObject* object) {
  fObjects.emplace(object);
}
void ZvMutableSet::removeObject(QkTypeRef object) {
  const auto found = fObjects.find(object);
  if (found == fObjects.end()) return;
  fObjects.erase(found);
}
// The copy has its own table, so later additions and removals here do not reach it.
TRef<ZvObject*> ZvMutableSet::copy() const {
  return ZvSet::with(fObjects);
}
