#include "Storage/VKPropertyType.h"

VKPropertyType PropertyDataTypeToVKPropertyType(PropertyDataType type) {
  switch (PropertyDataTypeToOSType(type)) {
    case "TEXT"_4cc:
    case "aprl"_4cc:
    case "icnr"_4cc:
    case "magn"_4cc:
    case "null"_4cc:
    case "psn "_4cc:
    case "pval"_4cc:
    case "qkay"_4cc:
    case "qkda"_4cc:
    case "qkdc"_4cc:
    case "qkno"_4cc:
    case "qksr"_4cc:
    case "qkst"_4cc:
    case "qkur"_4cc:
    case "refc"_4cc:
    case "ucom"_4cc:
    case "ushr"_4cc:
    case "zvob"_4cc:
      return kVKPropertyObject;
    case "tiny"_4cc:
      return kVKPropertyByte;
    case "shor"_4cc:
      return kVKPropertyInt16;
    case "long"_4cc:
      return kVKPropertyInt32;
    case "comp"_4cc:
      return kVKPropertyInt64;
    case "type"_4cc:
      return kVKPropertyCode;
    case "tpnt"_4cc:
      return kVKPropertyPoint;
    case "dutc"_4cc:
      return kVKPropertyDateTime;
    case "qkat"_4cc:
      return kVKPropertyTime;
    case "ustr"_4cc:
      return kVKPropertyString;
    case "blob"_4cc:
      return kVKPropertyData;
    default:
      return kVKPropertyBool;
  }
}
