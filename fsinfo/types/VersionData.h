// The version texts of an application, a bundle, a font or a file with version resources.
#pragma once

#include "foundation/String.h"

// Each is empty when the item does not tell it.
struct TVersionData {
  TString shortVersion;
  TString longVersion;
  TString systemVersion;  // of the system or package that the item belongs to
  TString copyright;
};
