/*
 * Turns trees of objects into property lists and back. Encode() picks the form by type: simple
 * values stand for themselves, arrays go element by element, and dictionaries and ZvCoding objects
 * become dictionaries that name a class. Each ZvCoding object gets an archiver or unarchiver of
 * its own, which collects or hands out its values by key. A failure inside travels outwards as
 * null or through fFailed, so one bad value voids the whole result.
 */
#include "platform/formats/KeyedArchive.h"

#include <algorithm>

#include "platform/formats/PropertyList.h"
#include "platform/formats/PropertyListFormats.h"

namespace {

const QkStringRef kClassKey = "$class"_qk;

// Dictionaries are objects too, so that their own keys can never be taken for a class.
const QkStringRef kDictionaryClass = "ZvDictionary"_qk;
const QkStringRef kKeysKey = "keys"_qk;
const QkStringRef kValuesKey = "values"_qk;

template <class T>
const T* As(QkTypeRef object) {
  // A null object gives null too, so the result of a lookup can be passed in unchecked.
  return object && object->typeID() == T::kTypeID ? static_cast<const T*>(object) : nullptr;
}

}  // namespace

// -- Archiving

ZvKeyedArchiver::ZvKeyedArchiver(std::string_view className, int depth)
    : fValues(ZvMutableDictionary::withCapacity(4)), fDepth(depth) {
  // The name shares the dictionary with the object's own values, so encodeWithCoder() must not use
  // this key.
  fValues->setObject(ZvString::withUTF8(className).get(), kClassKey);
}

TRef<ZvData*> ZvKeyedArchiver::archivedData(QkTypeRef root) {
  const TRef<ZvObject*> list = Encode(root, 0);
  return list ? QkPropertyListWrite(list.get(), QkPropertyListFormat::Binary) : nullptr;
}

void ZvKeyedArchiver::encodeObject(QkTypeRef value, QkStringRef key) {
  if (!value) return;
  const TRef<ZvObject*> list = Encode(value, fDepth + 1);
  if (list) {
    fValues->setObject(list.get(), key);
  } else {
    // The caller gets no result, so the failure is kept until Encode() looks at it after
    // encodeWithCoder().
    fFailed = true;
  }
}

TRef<ZvObject*> ZvKeyedArchiver::Encode(QkTypeRef object, int depth) {
  // The root has depth 0, so 256 still passes and 257 does not. This also ends the recursion for
  // an object that holds itself.
  if (!object || depth > kMaxPropertyListDepth) return nullptr;
  switch (object->typeID()) {
    case kQkTypeString:
    case kQkTypeBoolean:
    case kQkTypeNumber:
    case kQkTypeDate:
    case kQkTypeData:
      return const_cast<ZvObject*>(object);
    case kQkTypeArray:
      return EncodeArray(*static_cast<QkArrayRef>(object), depth);
    case kQkTypeDictionary:
      return EncodeDictionary(*static_cast<QkDictionaryRef>(object), depth);
    default: {
      // Types that are neither listed above nor derived from ZvCoding, such as a UUID, end here
      // and make the archive fail.
      const auto* const coding = dynamic_cast<const ZvCoding*>(object);
      if (!coding) return nullptr;
      ZvKeyedArchiver coder(coding->codingClass(), depth);
      coding->encodeWithCoder(coder);
      return coder.fFailed ? nullptr : coder.fValues;
    }
  }
}

TRef<ZvObject*> ZvKeyedArchiver::EncodeArray(const QkArray& array, int depth) {
  std::vector<TRef<ZvObject*>> objects;
  for (const auto& object : array) {
    objects.push_back(Encode(object.get(), depth + 1));
    if (!objects.back()) return nullptr;
  }
  return ZvArray::with(std::move(objects));
}

TRef<ZvObject*> ZvKeyedArchiver::EncodeDictionary(const QkDictionary& dictionary, int depth) {
  const auto entries = SortedEntries(dictionary);
  if (!entries) return nullptr;
  std::vector<TRef<ZvObject*>> keys, values;
  for (const PropertyListEntry& entry : *entries) {
    keys.push_back(entry.key->copy());
    values.push_back(Encode(entry.value, depth + 1));
    if (!values.back()) return nullptr;
  }
  // Keys and values go into two arrays of the same order. {"$class": "Person"} becomes {"$class":
  // "ZvDictionary", "keys": ["$class"], "values": ["Person"]}, so the inner "$class" is read back
  // as plain text.
  return ZvDictionary::with({{kClassKey, kDictionaryClass->copy()},
                             {kKeysKey, ZvArray::with(std::move(keys))},
                             {kValuesKey, ZvArray::with(std::move(values))}});
}

// -- Unarchiving

TRef<ZvObject*> ZvKeyedUnarchiver::unarchivedObject(std::span<const uint8_t> data,
                                                    std::span<const Class> classes) {
  const TRef<ZvObject*> list = QkPropertyListRead(data);
  // This outermost coder has no values of its own. It only lends Decode() the classes and the
  // flag, so decodeObject() must not be called on it.
  ZvKeyedUnarchiver coder(nullptr, classes);
  TRef<ZvObject*> object = coder.Decode(list.get());
  return coder.fFailed ? nullptr : object;
}

TRef<ZvObject*> ZvKeyedUnarchiver::Decode(QkTypeRef stored) {
  // An absent key ends here without setting fFailed, which lets decodeObject() report a missing
  // value as plain null.
  if (!stored) return nullptr;
  TRef<ZvObject*> object;
  if (const auto* const array = As<QkArray>(stored)) {
    object = DecodeArray(*array);
  } else if (const auto* const dictionary = As<QkDictionary>(stored)) {
    object = DecodeObject(*dictionary);
  } else {
    object = const_cast<ZvObject*>(stored);
  }
  // Something was stored but could not be made. The flag voids the object even if its
  // initWithCoder() ignores the null.
  if (!object) fFailed = true;
  return object;
}

TRef<ZvObject*> ZvKeyedUnarchiver::DecodeArray(const QkArray& stored) {
  std::vector<TRef<ZvObject*>> objects;
  for (const auto& object : stored) {
    objects.push_back(Decode(object.get()));
    if (!objects.back()) return nullptr;
  }
  return ZvArray::with(std::move(objects));
}

TRef<ZvObject*> ZvKeyedUnarchiver::DecodeObject(const QkDictionary& stored) {
  const auto* const name = As<QkString>(stored.objectForKey(kClassKey));
  if (!name) return nullptr;
  if (QkEqual(name, kDictionaryClass)) return DecodeDictionary(stored);
  // The name in the archive only selects among the classes that the caller passed; an unlisted one
  // gives null.
  const auto known = std::find_if(fClasses.begin(), fClasses.end(), [&](const Class& expected) {
    return expected.name == name->utf8();
  });
  if (known == fClasses.end()) return nullptr;
  ZvKeyedUnarchiver coder(&stored, fClasses);
  TRef<ZvObject*> object = known->initWithCoder(coder);
  // Whatever initWithCoder() made is dropped if one of its values failed. Decode() then sees null
  // and sets the flag of the coder outside.
  return coder.fFailed ? nullptr : object;
}

TRef<ZvObject*> ZvKeyedUnarchiver::DecodeDictionary(const QkDictionary& stored) {
  const auto* const keys = As<QkArray>(stored.objectForKey(kKeysKey));
  const auto* const values = As<QkArray>(stored.objectForKey(kValuesKey));
  // The loop indexes both arrays by the count of the keys, so the counts must be equal first.
  if (!keys || !values || keys->count() != values->count()) return nullptr;
  QkDictionary::Map entries;
  for (size_t i = 0; i < keys->count(); ++i) {
    TRef<ZvObject*> value = Decode(values->objectAtIndex(i));
    if (!value || !As<QkString>(keys->objectAtIndex(i))) return nullptr;
    // If a key comes twice, the later value replaces the earlier one.
    entries.insert_or_assign(keys->objectAtIndex(i), std::move(value));
  }
  return ZvDictionary::with(std::move(entries));
}
