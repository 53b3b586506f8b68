// Archives of objects, for other processes and for later: opaque data, which only an unarchiver
// reads.
//
// An archive holds strings, numbers, Booleans, dates, data, arrays and dictionaries of these, and
// objects of the classes that derive from ZvCoding, value by value under keys. It is a binary
// property list in which every object that is no simple value names its class under "$class".
#pragma once

#include <span>
#include <string_view>

#include "platform/objects/Collections.h"
#include "platform/objects/Values.h"

class ZvKeyedArchiver;

// A class whose objects can stand in archives.
class ZvCoding : public ZvObject {
 public:
  virtual std::string_view codingClass() const = 0;  // its name in archives
  virtual void encodeWithCoder(ZvKeyedArchiver& coder) const = 0;
};

class ZvKeyedArchiver {
 public:
  // Null when the object, or one inside it, cannot stand in an archive.
  static TRef<ZvData*> archivedData(QkTypeRef root);

  // Stores a value of the object that is being archived. Null stores nothing.
  void encodeObject(QkTypeRef value, QkStringRef key);

 private:
  ZvKeyedArchiver(std::string_view className, int depth);
  // The property list that stands for an object; null when there is none.
  static TRef<ZvObject*> Encode(QkTypeRef object, int depth);
  static TRef<ZvObject*> EncodeArray(const QkArray& array, int depth);
  static TRef<ZvObject*> EncodeDictionary(const QkDictionary& dictionary, int depth);

  const TRef<ZvMutableDictionary*> fValues;
  const int fDepth;
  bool fFailed = false;
};

class ZvKeyedUnarchiver {
 public:
  // A class that the reader expects. No other object of the archive comes to life.
  struct Class {
    std::string_view name;
    TRef<ZvObject*> (*initWithCoder)(ZvKeyedUnarchiver& coder);
  };

  // The archived object. Null when the data is damaged, holds an object of another class, or has a
  // value of another class than its reader required.
  static TRef<ZvObject*> unarchivedObject(std::span<const uint8_t> data,
                                          std::span<const Class> classes = {});

  // A value of the object that is being made; null when there is none. One that is no T makes the
  // whole archive unreadable.
  template <class T>
  TRef<T*> decodeObject(QkStringRef key) {
    const TRef<ZvObject*> value = Decode(fValues->objectForKey(key));
    T* const typed = dynamic_cast<T*>(value.get());
    if (value && !typed) fFailed = true;
    return typed;
  }

 private:
  ZvKeyedUnarchiver(QkDictionaryRef values, std::span<const Class> classes)
      : fValues(values), fClasses(classes) {}
  TRef<ZvObject*> Decode(QkTypeRef stored);
  TRef<ZvObject*> DecodeArray(const QkArray& stored);
  TRef<ZvObject*> DecodeObject(const QkDictionary& stored);
  TRef<ZvObject*> DecodeDictionary(const QkDictionary& stored);

  const QkDictionaryRef fValues;
  const std::span<const Class> fClasses;
  bool fFailed = false;
};
