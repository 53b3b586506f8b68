// Reading and writing properties by type, for the exported functions that name one.
//
//   VKStatus NodeGetPropertyAsInt32(...) {
//     return Get<int32_t>(NodeValues{node, request, options}, code, value);
//   }
//
// The values are those of a node or of a property list. Unless a function says otherwise, it
// writes its output only when the answer is 0.
#pragma once

#include <algorithm>
#include <limits>

#include "api/Entry.h"
#include "foundation/PropertyReference.h"
#include "foundation/UniChars.h"
#include "tamsket/PropertyCodes.h"
#include "tamsket/PropertyList.h"
#include "tamsket/Tasks.h"

// -- Where the values are

struct ReadAnswer {
  VKStatus status;
  // A task fetches the value. Until it has, the value is a guess, or was not written.
  bool isPending = false;
};

// Of one node, for one call.
struct NodeValues {
  NodeRef node;
  NodeRequestRef request = nullptr;
  NodeRequestOptions options = kNoOptions;

  ReadAnswer Read(VKProperty code, TPropertyReference value) const;
  VKStatus Write(VKProperty code, const TPropertyReference& value) const;
};

// For getters without a request, whose clients could not ask one for the rest: what is not known
// yet is fetched in the background, and is kStatusPending until then.
struct KnownNodeValues {
  NodeRef node;

  ReadAnswer Read(VKProperty code, TPropertyReference value) const;
};

struct ListValues {
  PropertyListRef list;

  ReadAnswer Read(VKProperty code, TPropertyReference value) const;
  VKStatus Write(VKProperty code, const TPropertyReference& value) const;
};

// -- Getters

// A number, a date or a point, or with a TRef an object, which the client then owns.
template <class T, class Values, class Out>
VKStatus Get(const Values& from, VKProperty code, Out* out) {
  if (!out) return kStatusNoValue;
  return Entry([&] {
    T value = {};
    const VKStatus status = from.Read(code, &value).status;
    if (status == kStatusOK) *out = HandOver(std::move(value));
    return status;
  });
}

// An object, or null when the answer is not 0.
template <class T, class Values>
VKStatus Copy(const Values& from, VKProperty code, T* out) {
  if (out) *out = nullptr;
  return Get<TRef<T>>(from, code, out);
}

// An object that is made of a T. There is none of a value that is not known yet.
template <class Object, class T, class Values, class Out>
VKStatus CopyMade(const Values& from, VKProperty code, Out* out) {
  if (!out) return kStatusNoValue;
  return Entry([&] {
    T value = {};
    const auto [status, isPending] = from.Read(code, &value);
    if (status == kStatusOK && !isPending) *out = HandOver(Object::with(value));
    return status;
  });
}

template <class Values>
VKStatus CopyNumber(const Values& from, VKProperty code, QkNumberRef* out, QkNumberType type) {
  switch (type) {
    case kQkNumberSInt16:
      return CopyMade<ZvNumber, int16_t>(from, code, out);
    case kQkNumberSInt32:
      return CopyMade<ZvNumber, int32_t>(from, code, out);
    case kQkNumberSInt64:
      return CopyMade<ZvNumber, int64_t>(from, code, out);
    default:
      return kStatusNoValue;
  }
}

// The buffer's first `length` units are what the text is as long as nothing is read.
template <class Values>
VKStatus GetText(const Values& from, VKProperty code, size_t capacity, size_t* length,
                 uint16_t* buffer) {
  if (!length || !buffer) return kStatusNoValue;
  return Entry([&] {
    UniString units{capacity, 0, reinterpret_cast<char16_t*>(buffer)};
    TString text;
    text.SetFromUniChars(units.buffer, std::min(*length, capacity));
    VKStatus status = from.Read(code, &text).status;
    if (status != kStatusOK) return status;
    status = text.CopyToUniString(units);
    *length = static_cast<size_t>(units.length);
    return status;
  });
}

// An empty value has no bytes of its own, which the blob takes for a failure.
template <class Values>
VKStatus ReadBlob(const Values& from, VKProperty code, Blob& blob) {
  const VKStatus status = from.Read(code, &blob).status;
  return status == kStatusBufferTooSmall && blob.length == 0 ? kStatusOK : status;
}

// The size is always written: what the value has, or 0 after another failure.
template <class Values>
VKStatus GetBytes(const Values& from, VKProperty code, size_t capacity, size_t* size,
                  void* buffer) {
  if (!size) return kStatusNoValue;
  *size = 0;
  return Entry([&] {
    constexpr size_t kMost = std::numeric_limits<uint32_t>::max();
    Blob blob{static_cast<uint32_t>(std::min(capacity, kMost)), 0, static_cast<uint8_t*>(buffer)};
    const VKStatus status = ReadBlob(from, code, blob);
    *size = blob.length;
    return status;
  });
}

// -- Setters

template <class T, class Values>
VKStatus Set(const Values& to, VKProperty code, T value) {
  return Entry([&] { return to.Write(code, &value); });
}

template <class Values>
VKStatus SetText(const Values& to, VKProperty code, size_t length, const uint16_t* units) {
  if (!units && length > 0) return kStatusNoValue;
  return Entry([&] {
    TString text;
    text.SetFromUniChars(reinterpret_cast<const char16_t*>(units), length);
    return to.Write(code, &text);
  });
}

template <class Values>
VKStatus SetBytes(const Values& to, VKProperty code, size_t size, const void* bytes) {
  if (!bytes && size > 0) return kStatusNoValue;
  if (size > std::numeric_limits<uint32_t>::max()) return kStatusValueTooLarge;
  const auto length = static_cast<uint32_t>(size);
  Blob blob{length, length, static_cast<uint8_t*>(const_cast<void*>(bytes))};
  return Entry([&] { return to.Write(code, &blob); });
}

// As an integer of the number's own width.
template <class Values>
VKStatus SetNumber(const Values& to, VKProperty code, QkNumberRef number) {
  const auto typed = qk_cast<QkNumberRef>(number);
  if (!typed) return kStatusNoValue;
  const int64_t value = typed->int64Value();
  switch (typed->numberType()) {
    case kQkNumberSInt16:
      return Set(to, code, static_cast<int16_t>(value));
    case kQkNumberSInt32:
      return Set(to, code, static_cast<int32_t>(value));
    case kQkNumberSInt64:
      return Set(to, code, value);
    default:
      return kStatusNoValue;
  }
}

// Refuses objects of other types, which a client may have cast.
template <class T, class Values>
VKStatus SetObjectOrNull(const Values& to, VKProperty code, T object) {
  return Entry([&] {
    TRef<T> checked = obix_cast<std::remove_const_t<std::remove_pointer_t<T>>>(object);
    return object && !checked ? kStatusNoValue : to.Write(code, &checked);
  });
}
template <class T, class Values>
VKStatus SetObject(const Values& to, VKProperty code, T object) {
  return object ? SetObjectOrNull(to, code, object) : kStatusNoValue;
}
