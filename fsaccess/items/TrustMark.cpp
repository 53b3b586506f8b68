/*
 * Fetches an item's quarantine with the mark given or taken, and writes it back only if that
 * changed something; any failure gives false.
 */
#include "fsaccess/items/TrustMark.h"

#include "fsaccess/items/URLInfo.h"

bool ChangeTrustMark(const TString& path, bool gives, bool takes) {
  if (!gives && !takes) return false;
  TQkURLInfo item;
  TRef<QkQuarantineRef> quarantine;
  bool isChanged = false;
  return item.Initialize(path.Str().c_str()) == 0 &&
         TQkURLInfo::CopyQuarantineData(quarantine, item.PathAsCStr(), gives, takes, isChanged) ==
             0 &&
         isChanged && item.SetQuarantineData(quarantine.get()) == 0;
}
