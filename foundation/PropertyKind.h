// The kinds of property values, and one table of what holds for each.
//
// TPropertyValue and TPropertyReference read, write, copy, compare and serialise by this table;
// what a kind can become is changed here and nowhere else.
#pragma once

#include <array>
#include <concepts>
#include <cstddef>
#include <cstdint>

#include "foundation/FourCharCode.h"

// Names the type of a value where values leave the library: in stored files and to clients.
enum class PropertyDataType : uint32_t {};
constexpr uint32_t PropertyDataTypeToOSType(PropertyDataType type) {
  return static_cast<uint32_t>(type);
}
PropertyDataType PropertyDataTypeFromOSType(uint32_t code);  // "null" for a code that is no type

// PropertyType.h names the C++ type of each.
enum class PropertyKind : uint32_t {
  Empty,
  Bool,
  Byte,
  Int16,
  Int32,
  Int64,
  Code,  // of four characters
  Time,  // QkAbsoluteTime
  Point,
  Date,  // UTCDateTime
  Icon,
  Blob,
  Object,  // of the platform, whatever its class
  String,  // a TString
  QkString,
  QkNumber,
  QkData,
  QkDictionary,
  QkURL,
  QkArray,
  QkFileSecurity,
  Box,  // of a value; a reference of this kind refers to a whole value
  NotificationOptions,
  PropertyCode,
  RequestOptions,
  StoreStatus,
  SablewickFlags,
};

class PropertyKindSet {
 public:
  constexpr PropertyKindSet(std::same_as<PropertyKind> auto... kinds)
      : fBits((0u | ... | (1u << static_cast<uint32_t>(kinds)))) {}

  constexpr bool contains(PropertyKind kind) const {
    return (fBits >> static_cast<uint32_t>(kind) & 1) != 0;
  }
  friend constexpr PropertyKindSet operator|(PropertyKindSet a, PropertyKindSet b) {
    a.fBits |= b.fBits;
    return a;
  }

 private:
  uint32_t fBits;
};

// What the 64 bits of a value hold.
enum class PropertyForm : uint8_t {
  Nothing,
  Plain,   // the value itself, followed by zeros
  Signed,  // an integer with its sign, widened to 64 bits
  // Pointers from here on:
  Object,  // to a platform object, or null
  String,  // to the platform string of a TString
  Blob,
  Box,  // to a TReferenceCounted
};

struct PropertyKindRules {
  PropertyKind kind;
  PropertyDataType dataType;
  PropertyForm form;
  uint8_t size;  // of the value, or of the pointer to it

  // Every kind reads and takes its own type. These are the others:
  PropertyKindSet readFrom = {};   // that can be read as this one's type
  PropertyKindSet writtenTo = {};  // that take this one's type, and keep their kind
};

// clang-format off
inline constexpr auto kPropertyKinds = [] {
  using K = PropertyKind;
  using F = PropertyForm;
  // The kinds of one data type. They also compare equal to each other.
  constexpr PropertyKindSet longs{K::Int32, K::NotificationOptions, K::StoreStatus};
  constexpr PropertyKindSet comps{K::Int64, K::RequestOptions, K::SablewickFlags};
  constexpr PropertyKindSet types{K::Code, K::PropertyCode};

  return std::to_array<PropertyKindRules>({
    // kind                  data type   form     size  read from      written to
    {K::Empty,               "null"_4cc, F::Nothing, 0},
    {K::Bool,                "bool"_4cc, F::Plain,   1},
    {K::Byte,                "tiny"_4cc, F::Plain,   1},
    {K::Int16,               "shor"_4cc, F::Signed,  2, longs,         longs | comps},
    {K::Int32,               "long"_4cc, F::Signed,  4, longs,         longs},
    {K::Int64,               "comp"_4cc, F::Signed,  8, longs | comps, comps},
    {K::Code,                "type"_4cc, F::Plain,   4, types,         types},
    {K::Time,                "qkat"_4cc, F::Plain,   8, K::Date,       K::Date},
    {K::Point,               "tpnt"_4cc, F::Plain,   4},
    {K::Date,                "dutc"_4cc, F::Plain,   8, K::Time,       K::Time},
    {K::Icon,                "icnr"_4cc, F::Object,  8},
    {K::Blob,                "blob"_4cc, F::Blob,    8},
    {K::Object,              "zvob"_4cc, F::Object,  8},
    {K::String,              "ustr"_4cc, F::String,  8, K::QkString,   K::QkString},
    {K::QkString,            "qkst"_4cc, F::Object,  8, K::String,     K::String},
    {K::QkNumber,            "qkno"_4cc, F::Object,  8},
    {K::QkData,              "qkda"_4cc, F::Object,  8},
    {K::QkDictionary,        "qkdc"_4cc, F::Object,  8, {},            K::Object},
    {K::QkURL,               "qkur"_4cc, F::Object,  8},
    {K::QkArray,             "qkay"_4cc, F::Object,  8},
    {K::QkFileSecurity,      "qksr"_4cc, F::Object,  8},
    {K::Box,                 "refc"_4cc, F::Box,     8},
    {K::NotificationOptions, "long"_4cc, F::Plain,   4, longs,         longs},
    {K::PropertyCode,        "type"_4cc, F::Plain,   4, types,         types},
    {K::RequestOptions,      "comp"_4cc, F::Plain,   4, longs | comps, comps},
    {K::StoreStatus,         "long"_4cc, F::Plain,   4, longs,         longs},
    {K::SablewickFlags,      "comp"_4cc, F::Plain,   4, longs | comps, comps},
  });
}();
// clang-format on

constexpr const PropertyKindRules& RulesOf(PropertyKind kind) {
  return kPropertyKinds[static_cast<size_t>(kind)];
}

inline constexpr PropertyKindSet kPointerKinds = [] {
  PropertyKindSet kinds;
  for (const PropertyKindRules& rules : kPropertyKinds) {
    if (rules.form >= PropertyForm::Object) kinds = kinds | rules.kind;
  }
  return kinds;
}();
