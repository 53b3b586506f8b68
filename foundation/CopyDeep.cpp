/*
 * Copies arrays, dictionaries and sets together with what they contain. The public functions call
 * the CopyElements for their collection, which fills a new mutable one with the result of
 * CopyElement for each element. For a nested collection CopyElement calls the public functions
 * again, so the recursion follows the nesting. CopyDeep finally makes an immutable collection of
 * the result, while MutableCopyDeep returns it as built. A null collection gives null.
 */
#include "foundation/CopyDeep.h"

#include "foundation/Cast.h"

namespace {

enum class Copy { Fixed, Mutable };

TRef<ZvObject*> CopyElement(ZvObject* element, Copy kind) {
  const auto collection = [&](auto* object) -> TRef<ZvObject*> {
    // The kind is passed down, so a mutable copy has mutable collections at every level, and a
    // fixed one has none.
    if (kind == Copy::Mutable) return MutableCopyDeep(object);
    return CopyDeep(object);
  };
  if (const auto array = qk_cast<QkArrayRef>(element)) return collection(array);
  if (const auto dictionary = qk_cast<QkDictionaryRef>(element)) return collection(dictionary);
  if (const auto set = qk_cast<QkSetRef>(element)) return collection(set);

  TRef<ZvObject*> copy;
  // An element that gives no mutable copy is copied plainly, and one that gives no copy at all is
  // shared with the source.
  if (kind == Copy::Mutable) copy = element->mutableCopy();
  if (!copy) copy = element->copy();
  return copy ? copy : element;
}

TRef<ZvMutableArray*> CopyElements(QkArrayRef array, Copy kind) {
  if (!array) return nullptr;
  TRef<ZvMutableArray*> copy = ZvMutableArray::withCapacity(array->count());
  for (const auto& object : *array) copy->addObject(CopyElement(object.get(), kind).get());
  return copy;
}

TRef<ZvMutableDictionary*> CopyElements(QkDictionaryRef dictionary, Copy kind) {
  if (!dictionary) return nullptr;
  TRef<ZvMutableDictionary*> copy = ZvMutableDictionary::withCapacity(dictionary->count());
  // Only the values go through CopyElement; the keys are handed over as they are.
  for (const auto& [key, object] : *dictionary)
    copy->setObject(CopyElement(object.get(), kind).get(), key.get());
  return copy;
}

TRef<ZvMutableSet*> CopyElements(QkSetRef set, Copy kind) {
  if (!set) return nullptr;
  TRef<ZvMutableSet*> copy = ZvMutableSet::withCapacity(set->count());
  for (const auto& object : *set) copy->addObject(CopyElement(object.get(), kind).get());
  return copy;
}

// A copy of a mutable collection is an immutable one.
template <class T, class U>
TRef<T*> Fixed(const TRef<U*>& collection) {
  // Only the outer level is left to fix here, since nested collections went through CopyDeep on
  // their own.
  return collection ? TRef<T*>(static_cast<T*>(collection->copy().get())) : nullptr;
}

}  // namespace

TRef<ZvArray*> CopyDeep(QkArrayRef array) {
  return Fixed<ZvArray>(CopyElements(array, Copy::Fixed));
}
TRef<ZvDictionary*> CopyDeep(QkDictionaryRef dictionary) {
  return Fixed<ZvDictionary>(CopyElements(dictionary, Copy::Fixed));
}
TRef<ZvSet*> CopyDeep(QkSetRef set) {
  return Fixed<ZvSet>(CopyElements(set, Copy::Fixed));
}

TRef<ZvMutableArray*> MutableCopyDeep(QkArrayRef array) {
  return CopyElements(array, Copy::Mutable);
}
TRef<ZvMutableDictionary*> MutableCopyDeep(QkDictionaryRef dictionary) {
  return CopyElements(dictionary, Copy::Mutable);
}
TRef<ZvMutableSet*> MutableCopyDeep(QkSetRef set) {
  return CopyElements(set, Copy::Mutable);
}
