// TPropertyInfo, one record of a folder's store: a property of one of the folder's items.
//
// The name is that of the item in its folder, "." for the folder itself. Records stand in the order
// of their names, whatever the case, then of their codes; names that differ only in case are two
// names all the same. docs/store-file.md describes the stored form.
#pragma once

#include "Storage/IAStorable.h"
#include "foundation/Property.h"
#include "foundation/PropertyReference.h"
#include "foundation/String.h"

class TPropertyInfo final : public IAOrderedStorable {
 public:
  // The code of the exception that a record of no valid form ends in.
  static constexpr int32_t kBadRecord = -8058;
  static constexpr uint32_t kLongestName =
      255;  // in the file, in UTF-16 units; longer ones are cut

  TPropertyInfo() = default;
  // Without a value: a key to look records up by.
  TPropertyInfo(TString name, Property property) : fName(std::move(name)), fProperty(property) {}
  TPropertyInfo(TString name, Property property, TPropertyValue value)
      : fValue(std::move(value)), fName(std::move(name)), fProperty(property) {}
  TPropertyInfo(TString name, Property property, const TPropertyReference& value)
      : TPropertyInfo(std::move(name), property, TPropertyValue(value)) {}

  const TString& Name() const { return fName; }
  void SetName(TString name) { fName = std::move(name); }
  Property Code() const { return fProperty; }
  const TPropertyValue& Value() const { return fValue; }
  // A status: -8050 when the reference cannot take the value.
  int32_t GetProperty(TPropertyReference& value) const { return value.SetAs(fValue); }

  bool LessThan(const TPropertyInfo& other) const { return Compare(other) < 0; }
  bool Equal(const TPropertyInfo& other) const {
    return fProperty == other.fProperty && CompareVKStoreKeys(fName, other.fName) == 0;
  }
  bool EqualValueOnly(const TPropertyInfo& other) const { return fValue == other.fValue; }

  // Whether the file can hold the record. Objects, icons and the like exist in memory only, and so
  // do values that do not fit into half a page.
  bool IsStorable() const;

  bool LessThan(const IAOrderedStorable& other) const override {
    return LessThan(static_cast<const TPropertyInfo&>(other));
  }
  bool Equal(const IAOrderedStorable& other) const override {
    return Equal(static_cast<const TPropertyInfo&>(other));
  }
  uint32_t StoreSize() const override;
  void Store(IAOutputBlock& block) const override;

  // The order of names: -1, 0 or 1, and 0 only for names that are the same.
  static int CompareVKStoreKeys(const TString& a, const TString& b);
  static int CompareVKStoreKeys(std::u16string_view a, std::u16string_view b);

  // What a value of a stored type takes beside its text or bytes; 0 for a type that files have not.
  static uint32_t FixedLengthOf(uint32_t storedType);

 private:
  int Compare(const TPropertyInfo& other) const;

  TPropertyValue fValue;
  TString fName;
  Property fProperty{};
};
using TPropertyInfoRef = std::shared_ptr<const TPropertyInfo>;

class TPropertyInfoReader final : public IAOrderedStorableReader {
 public:
  IAOrderedStorableRef Restore(IAInputBlock& block) override;

 private:
  TString ReadName(IAInputBlock& block);
  TString ReadString(IAInputBlock& block);
  TPropertyValue ReadBlob(IAInputBlock& block);

  // The records of an item follow each other, and share one name.
  TString fName;
  std::u16string fNameUnits;
  std::u16string fUnits;
};
