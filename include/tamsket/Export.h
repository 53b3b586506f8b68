// What lets one header serve C99 and C++, and the mark of what the library exports.
#pragma once

#include <stdbool.h>
#include <stddef.h>
#include <stdint.h>

// Marks what programs may use; everything else stays inside the library.
#define VK_EXPORT __attribute__((visibility("default")))

// A code of four characters, the first in the highest byte: VK_CODE('p', 'n', 'a', 'm').
#define VK_CODE(a, b, c, d) ((a) << 24 | (b) << 16 | (c) << 8 | (d))

// VK_CLASS names the incomplete type behind a handle. VK_ENUM begins a list of names for a 32-bit
// unsigned type. VK_CONSTANT names one integer, which may stand behind `case`. VK_OPTIONS makes a
// 32-bit type for a set of options, which combine with `|`, and VK_OPTION names one of them.
#ifdef __cplusplus
#define VK_BEGIN_C extern "C" {
#define VK_END_C }
#define VK_CLASS class
#define VK_ENUM(type) enum type : uint32_t
#define VK_CONSTANT(type, name, value) constexpr type name = value
#define VK_OPTIONS(type)                                              \
  enum class type : uint32_t;                                         \
  constexpr type operator|(type a, type b) {                          \
    return type(static_cast<uint32_t>(a) | static_cast<uint32_t>(b)); \
  }
#define VK_OPTION(type, name, bit) constexpr type name = type(bit)
#else
#define VK_BEGIN_C
#define VK_END_C
#define VK_CLASS struct
#define VK_ENUM(type)    \
  typedef uint32_t type; \
  enum
#define VK_CONSTANT(type, name, value) enum { name = value }
#define VK_OPTIONS(type) typedef uint32_t type;
#define VK_OPTION(type, name, bit) static const type name = bit
#endif
