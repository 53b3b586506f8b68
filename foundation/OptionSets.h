// The option sets of the node interface: 32 bits each, and a type for each, so that functions and
// property values tell them apart. The bits are named by the code that reads them:
//
//   inline constexpr NodeRequestOptions kCachedOnly{0x80};
//   if (HasAny(options, kCachedOnly)) ...
#pragma once

#include <concepts>
#include <cstdint>

#include "tamsket/PropertyValues.h"

enum class FileOperationMask : uint32_t {};
enum class NodeNotificationOptions : uint32_t {};
enum class NodeRequestOptions : uint32_t {};
enum class NodeVKStoreStatus : uint32_t {};
enum class OperationConflict : uint32_t {};
enum class OperationOptions : uint32_t {};
using VKSablewickFlags = NodeCloudStatus;

template <class T>
concept OptionSet = std::same_as<T, FileOperationMask> ||
    std::same_as<T, NodeNotificationOptions> || std::same_as<T, NodeRequestOptions> ||
    std::same_as<T, NodeVKStoreStatus> || std::same_as<T, VKSablewickFlags> ||
    std::same_as<T, OperationConflict> || std::same_as<T, OperationOptions>;

template <OptionSet T>
constexpr T operator|(T a, T b) {
  return T(static_cast<uint32_t>(a) | static_cast<uint32_t>(b));
}
template <OptionSet T>
constexpr T operator&(T a, T b) {
  return T(static_cast<uint32_t>(a) & static_cast<uint32_t>(b));
}
template <OptionSet T>
constexpr T operator~(T a) {
  return T(~static_cast<uint32_t>(a));
}
template <OptionSet T>
constexpr T& operator|=(T& a, T b) {
  return a = a | b;
}
template <OptionSet T>
constexpr T& operator&=(T& a, T b) {
  return a = a & b;
}

// Whether at least one of the bits is set.
template <OptionSet T>
constexpr bool HasAny(T options, T bits) {
  return (options & bits) != T();
}
