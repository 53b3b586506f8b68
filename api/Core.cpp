// Counting, equality and the constants are the platform layer's own, and are defined there.

#include "tamsket/Core.h"

#include <algorithm>
#include <cstring>

#include "api/Entry.h"
#include "foundation/Cast.h"
#include "platform/files/FileSecurity.h"
#include "platform/icons/Icon.h"
#include "platform/items/URL.h"
#include "platform/objects/Collections.h"
#include "platform/objects/Error.h"
#include "platform/objects/Point.h"
#include "platform/objects/Values.h"

static_assert(sizeof(VKPoint) == 4 && offsetof(VKPoint, h) == 2);
static_assert(sizeof(Point) == sizeof(VKPoint) && offsetof(Point, h) == offsetof(VKPoint, h));

namespace {

// A client may have cast any object to the handle: null when it is of another type.
template <class T>
const T* Checked(const T* handle) {
  return qk_cast<const T*>(handle);
}

ZvObject* AsObject(const void* object) {
  return static_cast<ZvObject*>(const_cast<void*>(object));
}

template <class T>
TRef<ZvNumber*> NumberAt(const void* place) {
  T value;
  std::memcpy(&value, place, sizeof value);
  return ZvNumber::with(value);
}

bool AreObjects(const void* const* objects, size_t count) {
  return count == 0 || (objects && std::find(objects, objects + count, nullptr) == objects + count);
}

}  // namespace

// -- Any object

QkTypeID QkGetTypeID(const void* object) {
  return object ? AsObject(object)->typeID() : kQkTypeNull;
}

const void* QkCopyValueForKey(const void* object, const char* key) {
  if (!object || !key) return nullptr;
  return Entry([&] { return AsObject(object)->valueForKey(key); });
}

// -- Strings

QkStringRef QkStringCreateWithBytes(const char* bytes, size_t length) {
  if (!bytes && length > 0) return nullptr;
  return Entry([&] { return ZvString::withFileName({bytes ? bytes : "", length}); });
}

const char* QkStringGetBytes(QkStringRef string, size_t* length) try {
  if (length) *length = 0;
  if (!Checked(string)) return nullptr;
  const std::string_view bytes = string->utf8();  // made now, unless the text is ASCII
  if (length) *length = bytes.size();
  return bytes.data();
} catch (const std::exception&) {
  return nullptr;
}

// -- URLs

QkURLRef QkURLCreateWithFileSystemPath(QkStringRef path, bool isDirectory) {
  return Entry([&] { return ZvURL::fileURL(Checked(path), isDirectory); });
}

QkStringRef QkURLCopyFileSystemPath(QkURLRef url) {
  return Entry([&] { return FileSystemPathOf(Checked(url)); });
}

QkURLRef QkURLCreateWithString(QkStringRef text) {
  return Entry([&] { return ZvURL::withString(Checked(text)); });
}

QkStringRef QkURLCopyString(QkURLRef url) {
  return Checked(url) ? Entry([&] { return url->absoluteString(); }) : nullptr;
}

// -- Numbers and dates

QkNumberRef QkNumberCreate(QkNumberType type, const void* value) {
  if (!value) return nullptr;
  return Entry([&]() -> TRef<ZvNumber*> {
    switch (type) {
      case kQkNumberSInt8:
        return NumberAt<int8_t>(value);
      case kQkNumberSInt16:
        return NumberAt<int16_t>(value);
      case kQkNumberSInt32:
        return NumberAt<int32_t>(value);
      case kQkNumberSInt64:
        return NumberAt<int64_t>(value);
      case kQkNumberDouble:
        return NumberAt<double>(value);
    }
    return nullptr;
  });
}

// By class, since a Boolean is a number with a type of its own.
int64_t QkNumberGetInt64(QkNumberRef number) {
  return obix_cast<ZvNumber>(number) ? number->int64Value() : 0;
}

double QkNumberGetDouble(QkNumberRef number) {
  return obix_cast<ZvNumber>(number) ? number->doubleValue() : 0;
}

QkDateRef QkDateCreate(QkAbsoluteTime time) {
  return Entry([&] { return ZvDate::with(time); });
}

QkAbsoluteTime QkDateGetAbsoluteTime(QkDateRef date) {
  return Checked(date) ? date->absoluteTime() : 0;
}

// -- Data and UUIDs

QkDataRef QkDataCreate(const void* bytes, size_t length) {
  if (!bytes && length > 0) return nullptr;
  return Entry([&] { return ZvData::with(std::span(static_cast<const uint8_t*>(bytes), length)); });
}

QkMutableDataRef QkDataCreateMutable() {
  return Entry([] { return ZvMutableData::with({}); });
}

const uint8_t* QkDataGetBytes(QkDataRef data) {
  return Checked(data) ? data->bytes().data() : nullptr;
}

size_t QkDataGetLength(QkDataRef data) {
  return Checked(data) ? data->length() : 0;
}

QkUUIDRef QkUUIDCreate(const uint8_t* bytes) {
  if (!bytes) return nullptr;
  QkUUID::Bytes copy;
  std::memcpy(copy.data(), bytes, copy.size());
  return Entry([&] { return QkUUID::with(copy); });
}

const uint8_t* QkUUIDGetBytes(QkUUIDRef uuid) {
  return Checked(uuid) ? uuid->bytes().data() : nullptr;
}

// -- Collections

QkArrayRef QkArrayCreate(const void* const* objects, size_t count) {
  if (!AreObjects(objects, count)) return nullptr;
  return Entry([&] {
    std::vector<TRef<ZvObject*>> held(count);
    std::transform(objects, objects + count, held.begin(), AsObject);
    return ZvArray::with(std::move(held));
  });
}

size_t QkArrayGetCount(QkArrayRef array) {
  return Checked(array) ? array->count() : 0;
}

const void* QkArrayGetObjectAtIndex(QkArrayRef array, size_t index) {
  return index < QkArrayGetCount(array) ? array->objectAtIndex(index) : nullptr;
}

QkDictionaryRef QkDictionaryCreate(const void* const* keys, const void* const* objects,
                                   size_t count) {
  if (!AreObjects(keys, count) || !AreObjects(objects, count)) return nullptr;
  return qk_cast<QkDictionaryRef>(Entry([&] {
    const auto entries = ZvMutableDictionary::withCapacity(count);
    for (size_t i = 0; i < count; ++i) entries->setObject(AsObject(objects[i]), AsObject(keys[i]));
    return entries->copy();
  }));
}

const void* QkDictionaryGetObjectForKey(QkDictionaryRef dictionary, const void* key) try {
  return Checked(dictionary) ? dictionary->objectForKey(AsObject(key)) : nullptr;
} catch (const std::exception&) {  // to hash a URL may take memory
  return nullptr;
}

QkArrayRef QkDictionaryCopyKeys(QkDictionaryRef dictionary) {
  if (!Checked(dictionary)) return nullptr;
  return Entry([&] {
    std::vector<TRef<ZvObject*>> keys;
    keys.reserve(dictionary->count());
    for (const auto& entry : *dictionary) keys.push_back(entry.first);
    return ZvArray::with(std::move(keys));
  });
}

// -- Errors and security

QkStringRef QkErrorGetDomain(QkErrorRef error) {
  return Checked(error) ? error->domain() : nullptr;
}

int64_t QkErrorGetCode(QkErrorRef error) {
  return Checked(error) ? error->code() : 0;
}

QkFileSecurityRef QkFileSecurityCreate(uint32_t owner, uint32_t group, uint32_t mode) {
  constexpr auto kLeave = static_cast<uint32_t>(-1);
  constexpr uint32_t kPermissionBits = 07777;
  return Entry([&] {
    TRef<QkFileSecurity*> security = QkFileSecurity::make();
    if (owner != kLeave) security->owner = owner;
    if (group != kLeave) security->group = group;
    if (mode != kLeave) security->mode = mode & kPermissionBits;
    return security;
  });
}

// -- Icons

void AcquireIconRef(IconRef icon) {
  QkRetain(icon);
}

void ReleaseIconRef(IconRef icon) {
  QkRelease(icon);
}

QkArrayRef VKIconCopyNames(IconRef icon) {
  if (!obix_cast<QkIcon>(icon)) return nullptr;
  return Entry([&] { return TRef(icon->names()); });
}

QkDataRef VKIconCopyPicture(IconRef icon) {
  if (!obix_cast<QkIcon>(icon)) return nullptr;
  return Entry([&] { return TRef(icon->largestPicture()); });
}

IconRef VKIconCreateWithPicture(QkDataRef png) {
  return Entry([&] { return QkIcon::withPicture(Checked(png)); });
}
