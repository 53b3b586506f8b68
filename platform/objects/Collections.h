// Arrays, dictionaries and sets of objects.
//
// They hold their elements, never null (kQkNull stands for nothing), and are equal when their
// contents are. `copy` of an immutable collection is the collection itself; a copy of a mutable one
// does not show later changes.
//
// begin() and end() serve range-for, during which the collection must not change. The iterators of
// the foundation hold an array and find out when it was changed.
#pragma once

#include <initializer_list>
#include <unordered_map>
#include <unordered_set>
#include <vector>

#include "platform/objects/Object.h"
#include "platform/objects/String.h"

class QkArray : public ZvObject {
 public:
  static constexpr QkTypeID kTypeID = kQkTypeArray;

  size_t count() const { return fObjects.size(); }
  ZvObject* objectAtIndex(size_t index) const { return fObjects[index].get(); }
  bool containsObject(QkTypeRef object) const;
  auto begin() const { return fObjects.begin(); }
  auto end() const { return fObjects.end(); }
  unsigned long mutations() const { return fMutations; }  // how often it was changed

  QkTypeID typeID() const override;
  bool isEqual(QkTypeRef other) const override;
  size_t hash() const override;
  std::string description() const override;
  TRef<ZvObject*> copy() const override;
  TRef<ZvObject*> mutableCopy() const override;

 protected:
  explicit QkArray(std::vector<TRef<ZvObject*>> objects) : fObjects(std::move(objects)) {}
  std::vector<TRef<ZvObject*>> fObjects;
  unsigned long fMutations = 0;
};

class ZvArray : public QkArray {
 public:
  static TRef<ZvArray*> with(std::vector<TRef<ZvObject*>> objects);

 protected:
  using QkArray::QkArray;
};

class ZvMutableArray final : public ZvArray {
 public:
  static TRef<ZvMutableArray*> withCapacity(size_t capacity);
  void addObject(ZvObject* object);
  void insertObject(ZvObject* object, size_t index);
  void replaceObjectAtIndex(size_t index, ZvObject* object);
  void removeObjectAtIndex(size_t index);
  void removeAllObjects();
  TRef<ZvObject*> copy() const override;

 private:
  using ZvArray::ZvArray;
};
using QkMutableArrayRef = ZvMutableArray*;

class QkDictionary : public ZvObject {
 public:
  static constexpr QkTypeID kTypeID = kQkTypeDictionary;
  using Map = std::unordered_map<TRef<ZvObject*>, TRef<ZvObject*>, ObjectHash, ObjectEqual>;

  size_t count() const { return fEntries.size(); }
  ZvObject* objectForKey(QkTypeRef key) const;  // null when absent
  auto begin() const { return fEntries.begin(); }
  auto end() const { return fEntries.end(); }

  QkTypeID typeID() const override;
  bool isEqual(QkTypeRef other) const override;
  size_t hash() const override;
  std::string description() const override;
  TRef<ZvObject*> copy() const override;
  TRef<ZvObject*> mutableCopy() const override;

 protected:
  explicit QkDictionary(Map entries) : fEntries(std::move(entries)) {}
  Map fEntries;
};

class ZvDictionary : public QkDictionary {
 public:
  static TRef<ZvDictionary*> with(Map entries);
  // Entries without an object are left out.
  static TRef<ZvDictionary*> with(
      std::initializer_list<std::pair<QkStringRef, TRef<ZvObject*>>> entries);

 protected:
  using QkDictionary::QkDictionary;
};

class ZvMutableDictionary final : public ZvDictionary {
 public:
  static TRef<ZvMutableDictionary*> withCapacity(size_t capacity);
  void setObject(ZvObject* object, QkTypeRef key);  // a mutable key is copied
  void removeObjectForKey(QkTypeRef key);
  void removeAllObjects();
  TRef<ZvObject*> copy() const override;

 private:
  using ZvDictionary::ZvDictionary;
};
using QkMutableDictionaryRef = ZvMutableDictionary*;

class QkSet : public ZvObject {
 public:
  static constexpr QkTypeID kTypeID = kQkTypeSet;
  using Set = std::unordered_set<TRef<ZvObject*>, ObjectHash, ObjectEqual>;

  size_t count() const { return fObjects.size(); }
  bool containsObject(QkTypeRef object) const;
  auto begin() const { return fObjects.begin(); }
  auto end() const { return fObjects.end(); }

  QkTypeID typeID() const override;
  bool isEqual(QkTypeRef other) const override;
  size_t hash() const override;
  std::string description() const override;
  TRef<ZvObject*> copy() const override;
  TRef<ZvObject*> mutableCopy() const override;

 protected:
  explicit QkSet(Set objects) : fObjects(std::move(objects)) {}
  Set fObjects;
};
using QkSetRef = const QkSet*;

class ZvSet : public QkSet {
 public:
  static TRef<ZvSet*> with(Set objects);

 protected:
  using QkSet::QkSet;
};

class ZvMutableSet final : public ZvSet {
 public:
  static TRef<ZvMutableSet*> withCapacity(size_t capacity);
  void addObject(ZvObject* object);
  void removeObject(QkTypeRef object);
  TRef<ZvObject*> copy() const override;

 private:
  using ZvSet::ZvSet;
};
using QkMutableSetRef = ZvMutableSet*;
