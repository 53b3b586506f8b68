/*
 * Sends each type code from a list through PropertyDataTypeFromOSType and back, including codes
 * such as "TEXT" that no PropertyKind has, so the known codes must stay a superset of the table's.
 */
#include "foundation/PropertyKind.h"

#include <gtest/gtest.h>

namespace {

TEST(PropertyDataType, KnowsTheCodesOfStoredFiles) {
  for (const FourCharCode code :
       {"bool"_4cc, "tiny"_4cc, "shor"_4cc, "long"_4cc, "comp"_4cc, "type"_4cc,
        "qkat"_4cc, "tpnt"_4cc, "dutc"_4cc, "icnr"_4cc, "blob"_4cc, "zvob"_4cc,
        "ustr"_4cc, "qkst"_4cc, "qkno"_4cc, "qkda"_4cc, "qkdc"_4cc, "qkur"_4cc,
        "qkay"_4cc, "qksr"_4cc, "refc"_4cc, "null"_4cc, "TEXT"_4cc, "aprl"_4cc,
        "magn"_4cc, "psn "_4cc, "pval"_4cc, "ushr"_4cc, "ucom"_4cc}) {
    EXPECT_EQ(PropertyDataTypeToOSType(PropertyDataTypeFromOSType(code)), code);
  }
  EXPECT_EQ(PropertyDataTypeFromOSType("abcd"_4cc), "null"_4cc);
}

}  // namespace
