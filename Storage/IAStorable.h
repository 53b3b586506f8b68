// What a sorted set on disk keeps: records that order themselves and know their stored form.
//
// A record does not change once a set holds it. So a set, its callers and its pages share one
// object, and nothing is copied on the way from the image to whoever asked for it.
#pragma once

#include <cstdint>
#include <memory>
#include <span>

#include "Storage/IAStorage.h"

class IAOrderedStorable;
using IAOrderedStorableRef = std::shared_ptr<const IAOrderedStorable>;

class IAStorable {
 public:
  virtual ~IAStorable() = default;

  virtual uint32_t StoreSize() const = 0;  // how many bytes Store writes
  virtual void Store(IAOutputBlock& block) const = 0;
};

class IAOrderedStorable : public IAStorable {
 public:
  // Both are asked about records of the same class only.
  virtual bool LessThan(const IAOrderedStorable& other) const = 0;
  virtual bool Equal(const IAOrderedStorable& other) const = 0;
};

// Makes records of their stored form. It may keep what neighbours have in common.
class IAOrderedStorableReader {
 public:
  virtual ~IAOrderedStorableReader() = default;
  virtual IAOrderedStorableRef Restore(IAInputBlock& block) = 0;
};

// Takes records in their stored form.
class IAStoredRecordVisitor {
 public:
  virtual ~IAStoredRecordVisitor() = default;
  // Of the record that the bytes begin with. Throws when they hold no whole one.
  virtual size_t LengthOfFirst(std::span<const uint8_t> bytes) const = 0;
  virtual void Take(std::span<const uint8_t> record) = 0;
};
