/*
 * Implements the value objects: how they are made, compared, hashed, described and copied.
 * Equality and hash are written as pairs, so that two objects that isEqual accepts also hash
 * alike, even an integer and a double. For that reason a change to one of the two needs the same
 * change in the other. An immutable object is its own copy, while mutable bytes are duplicated.
 * The factories hand each new object to a TAutoRef, whereas an object that exists already converts
 * straight to a TRef.
 */
#include "platform/objects/Values.h"

#include <charconv>
#include <chrono>
#include <cmath>
#include <cstdio>
#include <cstring>
#include <limits>
#include <random>

#include "platform/objects/String.h"

namespace {

// Initialised at compile time, so that code which runs during static initialisation can already
// use the two Booleans.
constinit EndlessObject<QkBoolean> gTrue{true};
constinit EndlessObject<QkBoolean> gFalse{false};

// Hashes the contents and not the address, so that separate objects with the same bytes agree.
size_t HashBytes(std::span<const uint8_t> bytes) {
  return std::hash<std::string_view>()({reinterpret_cast<const char*>(bytes.data()), bytes.size()});
}

}  // namespace

constinit QkBoolean* const kQkBooleanTrue = &gTrue.value;
constinit QkBoolean* const kQkBooleanFalse = &gFalse.value;

// -- Numbers

int64_t QkNumber::int64Value() const {
  if (!isDouble()) return fInteger;
  // NaN passes neither range test below, and casting it to an integer is undefined, so it has to
  // leave first.
  if (std::isnan(fDouble)) return 0;
  // The largest int64_t, 2^63 - 1, has no exact double, but 2^63 has. Whatever reaches it would
  // overflow the cast.
  if (fDouble >= 0x1p63) return std::numeric_limits<int64_t>::max();
  if (fDouble <= -0x1p63) return std::numeric_limits<int64_t>::min();
  // Drops the fraction towards zero: -2.5 gives -2.
  return static_cast<int64_t>(fDouble);
}

// An integer beyond 2^53 may be rounded here, which is why QkNumberCompare does not compare mixed
// types this way.
double QkNumber::doubleValue() const {
  return isDouble() ? fDouble : static_cast<double>(fInteger);
}

QkTypeID QkNumber::typeID() const {
  return kTypeID;
}

// The type check keeps the number 1 from being equal to true, although QkNumberCompare gives 0 for
// them.
bool QkNumber::isEqual(QkTypeRef other) const {
  if (this == other) return true;
  return other && typeID() == other->typeID() &&
         QkNumberCompare(this, static_cast<QkNumberRef>(other)) == 0;
}

size_t QkNumber::hash() const {
  // Numbers of different types may be equal.
  const int64_t integer = int64Value();
  // A double with a whole value hashes as that integer: 3.0 gives the hash of 3. For 2.5 the
  // integer is 2, which differs, so the double itself is hashed. NaN goes by the 0 from
  // int64Value, since all NaNs are equal to each other here.
  if (!isDouble() || static_cast<double>(integer) == fDouble || std::isnan(fDouble))
    return std::hash<int64_t>()(integer);
  return std::hash<double>()(fDouble);
}

std::string QkNumber::description() const {
  if (!isDouble()) return std::to_string(fInteger);
  // The shortest text that reads back as the same double has at most 24 characters. to_chars
  // writes no terminating null, so the end pointer sets the length.
  char text[32];
  const auto end = std::to_chars(text, text + sizeof text, fDouble).ptr;
  return std::string(text, end);
}

TRef<ZvObject*> QkNumber::copy() const {
  return const_cast<QkNumber*>(this);
}

namespace {
// Opens the protected constructors to the factories below. These numbers have the Counted
// lifetime, unlike the two static Booleans.
class Number final : public ZvNumber {
 public:
  Number(QkNumberType type, int64_t value) : ZvNumber(Lifetime::Counted, type, value) {}
  explicit Number(double value) : ZvNumber(value) {}
};
}  // namespace

TRef<ZvNumber*> ZvNumber::with(int8_t value) {
  return TAutoRef<ZvNumber*>(new Number(kQkNumberSInt8, value));
}
TRef<ZvNumber*> ZvNumber::with(int16_t value) {
  return TAutoRef<ZvNumber*>(new Number(kQkNumberSInt16, value));
}
TRef<ZvNumber*> ZvNumber::with(int32_t value) {
  return TAutoRef<ZvNumber*>(new Number(kQkNumberSInt32, value));
}
TRef<ZvNumber*> ZvNumber::with(int64_t value) {
  return TAutoRef<ZvNumber*>(new Number(kQkNumberSInt64, value));
}
TRef<ZvNumber*> ZvNumber::with(double value) {
  return TAutoRef<ZvNumber*>(new Number(value));
}

// A total order: NaN equals NaN and comes before everything else, even minus infinity. isEqual
// relies on the 0 for equal values.
int QkNumberCompare(QkNumberRef a, QkNumberRef b) {
  const auto compare = [](auto x, auto y) { return x < y ? -1 : x > y ? 1 : 0; };
  const bool aIsNumber = !std::isnan(a->doubleValue()), bIsNumber = !std::isnan(b->doubleValue());
  if (!aIsNumber || !bIsNumber) return compare(aIsNumber, bIsNumber);  // "no number" comes first
  if (!a->isDouble() && !b->isDouble()) return compare(a->int64Value(), b->int64Value());
  if (a->isDouble() && b->isDouble()) return compare(a->doubleValue(), b->doubleValue());
  // A 64-bit integer does not always fit a double: compare the whole parts as integers.
  if (b->isDouble()) return -QkNumberCompare(b, a);
  // From here on a is the double and b the integer, as the mirrored case was swapped and negated
  // above.
  const double value = a->doubleValue();
  // Both range tests must come before the cast, which is undefined outside int64_t. The lower one
  // is strict because -2^63 itself fits.
  if (value >= 0x1p63) return 1;
  if (value < -0x1p63) return -1;
  const double whole = std::trunc(value);
  const int order = compare(static_cast<int64_t>(whole), b->int64Value());
  // With equal whole parts the fraction decides: 2.5 against 2 compares 2 with 2, then 2.5 with
  // 2.0, and gives 1. In the same way -2.5 against -2 gives -1.
  return order != 0 ? order : compare(value, whole);
}

QkTypeID QkBoolean::typeID() const {
  return kTypeID;
}
std::string QkBoolean::description() const {
  return boolValue() ? "true" : "false";
}

// -- Dates

QkTypeID QkDate::typeID() const {
  return kTypeID;
}

bool QkDate::isEqual(QkTypeRef other) const {
  if (!other || other->typeID() != kTypeID) return false;
  // As with numbers: what is read twice from a damaged file must be equal.
  const QkAbsoluteTime time = static_cast<QkDateRef>(other)->fTime;
  return time == fTime || (std::isnan(time) && std::isnan(fTime));
}

size_t QkDate::hash() const {
  // NaNs can differ in their bits but are equal to isEqual, so they share one hash.
  return std::isnan(fTime) ? 0 : std::hash<double>()(fTime);
}

std::string QkDate::description() const {
  // Rounds down, since a cast would move times before 1970 up to the next second. A time of -0.5
  // becomes 23:59:59 on the last day of 2000.
  const double since1970 = std::floor(fTime + kQkAbsoluteTimeIntervalSince1970);
  // Written as a negation so that NaN, for which every comparison is false, is caught too. The
  // cast below needs a value in range.
  if (!(std::abs(since1970) < 0x1p63)) return "<date>";
  const auto seconds = static_cast<time_t>(since1970);
  tm parts;
  // Fails when the year does not fit the int in tm, which seconds of 64 bits can reach.
  if (!gmtime_r(&seconds, &parts)) return "<date>";
  char text[64];
  std::strftime(text, sizeof text, "%Y-%m-%d %H:%M:%S +0000", &parts);
  return text;
}

TRef<ZvObject*> QkDate::copy() const {
  return const_cast<QkDate*>(this);
}

TRef<ZvDate*> ZvDate::with(QkAbsoluteTime time) {
  return TAutoRef<ZvDate*>(new ZvDate(time));
}

// Follows the system clock, which may be set back, so a later call can return an earlier time.
QkAbsoluteTime QkAbsoluteTimeGetCurrent() {
  const std::chrono::duration<double> now = std::chrono::system_clock::now().time_since_epoch();
  return now.count() - kQkAbsoluteTimeIntervalSince1970;
}

// -- Bytes

QkTypeID QkData::typeID() const {
  return kTypeID;
}

// A mutable and an immutable block are equal when their bytes are, because both report the same
// type.
bool QkData::isEqual(QkTypeRef other) const {
  return this == other ||
         (other && other->typeID() == kTypeID && static_cast<QkDataRef>(other)->fBytes == fBytes);
}

// Depends on the present bytes, so a mutable block must not change while a hashed collection holds
// it.
size_t QkData::hash() const {
  return HashBytes(fBytes);
}
std::string QkData::description() const {
  return "<" + std::to_string(length()) + " bytes>";
}
TRef<ZvObject*> QkData::copy() const {
  return const_cast<QkData*>(this);
}
TRef<ZvObject*> QkData::mutableCopy() const {
  return ZvMutableData::with(fBytes);
}

// Copies the bytes, while the overload for a vector takes over its storage.
TRef<ZvData*> ZvData::with(std::span<const uint8_t> bytes) {
  return with(std::vector<uint8_t>(bytes.begin(), bytes.end()));
}
TRef<ZvData*> ZvData::with(std::vector<uint8_t>&& bytes) {
  return TAutoRef<ZvData*>(new ZvData(std::move(bytes)));
}

TRef<ZvMutableData*> ZvMutableData::with(std::span<const uint8_t> bytes) {
  return TAutoRef<ZvMutableData*>(
      new ZvMutableData(std::vector<uint8_t>(bytes.begin(), bytes.end())));
}
// Has to duplicate, since mutableBytes could later change a shared object. The result is a plain
// ZvData, whose own copy is shared again.
TRef<ZvObject*> ZvMutableData::copy() const {
  return ZvData::with(bytes());
}

// -- Identifiers

TRef<QkUUID*> QkUUID::random() {
  std::random_device source;
  Bytes bytes;
  for (size_t i = 0; i < bytes.size(); i += 4) {
    const uint32_t word = source();
    std::memcpy(&bytes[i], &word, sizeof word);
  }
  bytes[6] = (bytes[6] & 0x0F) | 0x40;  // version 4
  // Sets the top two bits to 10, the standard variant, which leaves this byte between 0x80 and
  // 0xBF. Both masks must follow the loop, which fills all 16 bytes.
  bytes[8] = (bytes[8] & 0x3F) | 0x80;
  return with(bytes);
}

TRef<QkUUID*> QkUUID::with(const Bytes& bytes) {
  return TAutoRef<QkUUID*>(new QkUUID(bytes));
}

TRef<QkUUID*> QkUUID::withText(std::string_view text) {
  if (text.size() != 36) return nullptr;
  Bytes bytes;
  size_t at = 0;
  for (size_t i = 0; i < text.size();) {
    // The hyphens leave runs of 8, 4, 4, 4 and 12 digits. All are even, so no pair straddles a
    // hyphen, and the 32 digits fill exactly 16 bytes.
    if (i == 8 || i == 13 || i == 18 || i == 23) {
      if (text[i++] != '-') return nullptr;
      continue;
    }
    const auto [end, error] = std::from_chars(&text[i], &text[i] + 2, bytes[at++], 16);
    // from_chars is content with a single digit: for "0g" it reports success but stops after the
    // 0. Only the end pointer shows that.
    if (error != std::errc() || end != &text[i] + 2) return nullptr;
    i += 2;
  }
  return with(bytes);
}

std::string QkUUID::description() const {
  std::string text;
  for (size_t i = 0; i < fBytes.size(); ++i) {
    // Hyphens before these bytes land at the text positions 8, 13, 18 and 23, where withText
    // expects them.
    if (i == 4 || i == 6 || i == 8 || i == 10) text.push_back('-');
    char digits[3];
    std::snprintf(digits, sizeof digits, "%02X", fBytes[i]);
    text += digits;
  }
  return text;
}

TRef<ZvString*> QkUUID::text() const {
  return ZvString::withUTF8(description());
}
QkTypeID QkUUID::typeID() const {
  return kTypeID;
}
bool QkUUID::isEqual(QkTypeRef other) const {
  return this == other ||
         (other && other->typeID() == kTypeID && static_cast<QkUUIDRef>(other)->fBytes == fBytes);
}
size_t QkUUID::hash() const {
  return HashBytes(fBytes);
}
TRef<ZvObject*> QkUUID::copy() const {
  return const_cast<QkUUID*>(this);
}
