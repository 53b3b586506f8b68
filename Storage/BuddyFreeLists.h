// The free space of an image, in blocks of 2^k bytes that start at a multiple of their size.
//
// A block splits into two halves, each the buddy of the other. Two free buddies are always one
// block again.
#pragma once

#include <array>
#include <cstdint>

#include "Storage/SkipList.h"

struct UInt32Order {
  static bool LessThan(uint32_t a, uint32_t b) { return a < b; }
  static bool Equal(uint32_t a, uint32_t b) { return a == b; }
};
using UInt32Set = SkipList<uint32_t, UInt32Order>;

// The addresses of blocks, by the power of two that is their size.
using AddressLists = std::array<UInt32Set, 32>;

class BuddyFreeLists {
 public:
  // The lowest free block of that size, split off a larger one where there is none.
  uint32_t Take(unsigned power);
  // Joins the block with its buddy as long as that is free too.
  void Give(uint32_t address, unsigned power);
  void Give(const AddressLists& blocks);

  AddressLists& Lists() { return fLists; }
  const AddressLists& Lists() const { return fLists; }

 private:
  AddressLists fLists;
};
