// Comparisons of strings that callers can choose between. They have no state: any thread may use
// them.
#pragma once

#include "foundation/String.h"

class ICollator {
 public:
  virtual ~ICollator() = default;

  // -1, 0 or 1.
  virtual int operator()(const TString& a, const TString& b) const = 0;
  // The same for a range of the first string.
  virtual int operator()(const TString& a, const TString& b, QkRange range) const = 0;
};

// Without regard to letter case, and without the rules of any language.
class TCaseInsensitiveRawCollator final : public ICollator {
 public:
  int operator()(const TString& a, const TString& b) const override;
  int operator()(const TString& a, const TString& b, QkRange range) const override;
};
const ICollator& GCaseInsensitiveRawCompare();
