// Between the plain values of sources and the objects of this layer.
#pragma once

#include <functional>
#include <optional>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "platform/items/URL.h"
#include "platform/objects/Error.h"
#include "platform/objects/PersonNameComponents.h"
#include "platform/objects/Values.h"
#include "tamsket/Sources.h"

inline ZvString* const ZvBaylineErrorDomain = "com.corvell.Bayline"_qk;
inline ZvString* const ZvBaylineInternalErrorDomain = ZvBaylineErrorDomain;
inline ZvString* const kQXErrorDomain = "QXErrorDomain"_qk;
inline ZvString* const kSourceErrorTextKey = "ZvLocalizedDescription"_qk;

// None gives null.
TRef<ZvError*> ErrorFrom(const std::optional<tamsket::Failure>& failure);
TRef<ZvPersonNameComponents*> NameComponentsFrom(const std::optional<tamsket::Person>& person);
TRef<ZvDate*> DateFrom(const std::optional<tamsket::Time>& time);
// A new URL, which knows nothing of its item yet. Null, too, for a path that is not absolute.
TRef<ZvURL*> URLFrom(const std::optional<tamsket::Path>& path, bool isDirectory);
TRef<ZvArray*> StringsFrom(const std::vector<std::string>& texts);

// None for null, for a URL that names no file and for a reference whose item is gone.
std::optional<tamsket::Path> PathForSource(QkURLRef url);

// Whether the path is the folder or lies below it, by whole components: "/a/bc" is not in "/a/b".
bool IsAtOrBelow(std::string_view path, std::string_view folder);

// "<YBItem 5f0c91aa>". A source's identifier may itself be a path or an address, so a log gets only
// enough to tell two objects apart.
std::string DescriptionByDigest(const char* className, std::string_view identifier);

// An immutable object around a struct of a source. Any thread may use one. Its description never
// holds a name or a path, so it may be logged.
template <class Value>
class SourceObject : public ZvObject {
 public:
  const Value& value() const { return fValue; }
  TRef<ZvObject*> copy() const override { return const_cast<SourceObject*>(this); }

  // Null when the object is not around this kind of struct.
  static const Value* ValueOf(QkTypeRef object) {
    const auto* same = dynamic_cast<const SourceObject*>(object);
    return same ? &same->fValue : nullptr;
  }

 protected:
  explicit SourceObject(Value value) : fValue(std::move(value)) {}

  // Any bytes are kept, as in file names.
  static TRef<ZvString*> Text(std::string_view text) { return ZvString::withFileName(text); }
  static size_t HashOf(std::string_view text) { return std::hash<std::string_view>()(text); }

 private:
  const Value fValue;
};

// Two of these are equal when their identifiers are, whatever their state.
template <class Value>
class IdentifiedObject : public SourceObject<Value> {
 public:
  bool isEqual(QkTypeRef other) const override {
    const Value* const same = this->ValueOf(other);
    return same && same->identifier == this->value().identifier;
  }
  size_t hash() const override { return this->HashOf(this->value().identifier); }

 protected:
  using SourceObject<Value>::SourceObject;
};

template <class Object>
class InternedObjects;
