// The readers and writers behind PropertyList.h, one pair a format.
#pragma once

#include <optional>
#include <span>
#include <string_view>
#include <vector>

#include "platform/objects/Collections.h"

// Containers inside each other. Reading, comparing and freeing a list recurse as deep, on threads
// with small stacks too.
constexpr int kMaxPropertyListDepth = 256;

// A binary list may name a string or data any number of times. This is the most that a file of a
// size may come to when each is written out. Lists of many like dictionaries need the factor: a
// reference of one or two bytes stands for each key.
constexpr size_t MaxUnfoldedSize(size_t fileSize) {
  return (4 << 20) + 32 * fileSize;
}

TRef<ZvObject*> ReadXMLPropertyList(std::span<const uint8_t> bytes);
std::optional<std::vector<uint8_t>> WriteXMLPropertyList(QkTypeRef list);

constexpr std::string_view kBinaryPropertyListMark = "bplist00";
TRef<ZvObject*> ReadBinaryPropertyList(std::span<const uint8_t> bytes);
std::optional<std::vector<uint8_t>> WriteBinaryPropertyList(QkTypeRef list);

// The entries in the order of their keys, so that equal dictionaries are written alike. Nothing
// when a key is no string.
struct PropertyListEntry {
  QkStringRef key;
  QkTypeRef value;
};
std::optional<std::vector<PropertyListEntry>> SortedEntries(const QkDictionary& dictionary);
