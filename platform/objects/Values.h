// The small immutable values: numbers, Booleans, dates, byte blocks and identifiers.
#pragma once

#include <array>
#include <span>
#include <string>
#include <vector>

#include "platform/objects/Object.h"

// Wraps plain values as objects that can be compared, hashed and described through the common
// ZvObject interface. For numbers, dates and bytes, a Qk class holds the value and the reading
// methods, and a Zv class below it adds the factories named with; QkUUID does both itself. typeID
// tells the kinds apart at run time, and isEqual checks it before casting the other object down.
// Values stay as they were made, except for the bytes of ZvMutableData.
class ZvNumber;
class ZvString;

// Holds either an integer or a double. fType says which, and is set together with the value by the
// constructors.
class QkNumber : public ZvObject {
 public:
  static constexpr QkTypeID kTypeID = kQkTypeNumber;

  QkNumberType numberType() const { return fType; }  // the one that it was made with
  bool isDouble() const { return fType == kQkNumberDouble; }

  // Conversions keep the value where it fits and the nearest one where it does not.
  int64_t int64Value() const;
  double doubleValue() const;
  // NaN counts as true, because it is not equal to 0.
  bool boolValue() const { return isDouble() ? fDouble != 0 : fInteger != 0; }

  QkTypeID typeID() const override;
  bool isEqual(QkTypeRef other) const override;
  size_t hash() const override;
  std::string description() const override;
  TRef<ZvObject*> copy() const override;

 protected:
  // For the integer types only: it fills fInteger, so kQkNumberDouble must not be passed. It is
  // constexpr so that the Booleans can be built at compile time.
  constexpr QkNumber(Lifetime lifetime, QkNumberType type, int64_t value)
      : ZvObject(lifetime), fType(type), fInteger(value) {}
  explicit QkNumber(double value) : fType(kQkNumberDouble), fDouble(value) {}

 private:
  QkNumberType fType;
  // Only the member that fType selects may be read, so each access has to ask isDouble first.
  union {
    int64_t fInteger;
    double fDouble;
  };
};

class ZvNumber : public QkNumber {
 public:
  // The overload that is chosen sets numberType: an int16_t of -2 gives kQkNumberSInt16.
  static TRef<ZvNumber*> with(int8_t value);
  static TRef<ZvNumber*> with(int16_t value);
  static TRef<ZvNumber*> with(int32_t value);
  static TRef<ZvNumber*> with(int64_t value);
  static TRef<ZvNumber*> with(double value);
  // An exact match beats a conversion, so any other argument type ends up here and does not
  // compile. Otherwise with(true) would quietly become an int32_t of 1.
  template <class T>
  static TRef<ZvNumber*> with(T) = delete;  // say the width

 protected:
  using QkNumber::QkNumber;
};

// -1, 0 or 1 by value, whatever the two types.
int QkNumberCompare(QkNumberRef a, QkNumberRef b);

// A number to the object framework, a type of its own to the core library. Only two exist.
class QkBoolean final : public ZvNumber {
 public:
  // Hides the constant of QkNumber. The override of typeID must return this one, since the
  // inherited isEqual tells true from the number 1 by it.
  static constexpr QkTypeID kTypeID = kQkTypeBoolean;
  // Stored as the integer 1 or 0, so that the inherited conversions and QkNumberCompare work
  // unchanged.
  constexpr explicit QkBoolean(bool value)
      : ZvNumber(Lifetime::Endless, kQkNumberSInt8, value ? 1 : 0) {}
  QkTypeID typeID() const override;
  std::string description() const override;
};

// Makes no object, so the result for the same value is the same pointer each time.
inline QkBoolean* QkBooleanWith(bool value) {
  return value ? kQkBooleanTrue : kQkBooleanFalse;
}

class QkDate : public ZvObject {
 public:
  static constexpr QkTypeID kTypeID = kQkTypeDate;
  QkAbsoluteTime absoluteTime() const { return fTime; }

  QkTypeID typeID() const override;
  bool isEqual(QkTypeRef other) const override;
  size_t hash() const override;
  std::string description() const override;
  TRef<ZvObject*> copy() const override;

 protected:
  explicit QkDate(QkAbsoluteTime time) : fTime(time) {}

 private:
  // Seconds from the start of 2001 in UTC. It may be negative, fractional or NaN.
  QkAbsoluteTime fTime;
};

class ZvDate final : public QkDate {
 public:
  static TRef<ZvDate*> with(QkAbsoluteTime time);

 private:
  using QkDate::QkDate;
};

QkAbsoluteTime QkAbsoluteTimeGetCurrent();

class QkData : public ZvObject {
 public:
  static constexpr QkTypeID kTypeID = kQkTypeData;
  // Points into this object's storage, so it must not outlive the object, nor a change of size
  // through mutableBytes.
  std::span<const uint8_t> bytes() const { return fBytes; }
  size_t length() const { return fBytes.size(); }

  QkTypeID typeID() const override;
  bool isEqual(QkTypeRef other) const override;
  size_t hash() const override;
  std::string description() const override;
  TRef<ZvObject*> copy() const override;
  TRef<ZvObject*> mutableCopy() const override;

 protected:
  explicit QkData(std::vector<uint8_t> bytes) : fBytes(std::move(bytes)) {}
  // Protected and not private, so that ZvMutableData can hand it out for changes.
  std::vector<uint8_t> fBytes;
};

class ZvData : public QkData {
 public:
  static TRef<ZvData*> with(std::span<const uint8_t> bytes);
  static TRef<ZvData*> with(std::vector<uint8_t>&& bytes);

 protected:
  using QkData::QkData;
};

class ZvMutableData final : public ZvData {
 public:
  static TRef<ZvMutableData*> with(std::span<const uint8_t> bytes);
  // Changes made through this reference alter the hash and equality of the object at once.
  std::vector<uint8_t>& mutableBytes() { return fBytes; }
  TRef<ZvObject*> copy() const override;

 private:
  using ZvData::ZvData;
};

// Immutable, with a private constructor: random and withText both end in the factory that takes
// bytes.
class QkUUID final : public ZvObject {
 public:
  static constexpr QkTypeID kTypeID = kQkTypeUUID;
  using Bytes = std::array<uint8_t, 16>;

  static TRef<QkUUID*> random();
  static TRef<QkUUID*> with(const Bytes& bytes);
  static TRef<QkUUID*> withText(std::string_view text);  // null when it is none

  const Bytes& bytes() const { return fBytes; }
  TRef<ZvString*> text() const;  // upper case

  QkTypeID typeID() const override;
  bool isEqual(QkTypeRef other) const override;
  size_t hash() const override;
  std::string description() const override;
  TRef<ZvObject*> copy() const override;

 private:
  explicit QkUUID(const Bytes& bytes) : fBytes(bytes) {}
  Bytes fBytes;
};
