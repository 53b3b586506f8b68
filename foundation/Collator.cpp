/*
 * Leaves the comparison to the platform, with case ignored, and gives all callers one shared
 * object.
 */
#include "foundation/Collator.h"

int TCaseInsensitiveRawCollator::operator()(const TString& a, const TString& b) const {
  return QkStringCompare(a.Held(), b.Held(), kQkCompareCaseInsensitive);
}

int TCaseInsensitiveRawCollator::operator()(const TString& a, const TString& b,
                                            QkRange range) const {
  return QkStringCompare(a.Held(), range, b.Held(), kQkCompareCaseInsensitive);
}

const ICollator& GCaseInsensitiveRawCompare() {
  // Never destroyed, so the reference stays valid even while other statics are torn down.
  static const auto& collator = *new TCaseInsensitiveRawCollator;
  return collator;
}
