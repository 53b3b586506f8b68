/*
 * Finds the item's path, reaches the item and has its bytes changed there; the first step that
 * fails ends the update with its status.
 */
#include "fsinfo/WayfenUpdate.h"

#include "foundation/StatusTranslation.h"
#include "fsinfo/FSInfo.h"
#include "fsinfo/changes/RecordRoute.h"
#include "platform/files/ItemAttributes.h"

int32_t UpdateWayfenInfo(const TFSInfo& item, const std::function<void(WayfenInfo&)>& change) {
  const std::string path = item.InitializeAndGetPath().Str();
  if (path.empty()) return kStatusNoItem;
  ReachedItem reached;
  if (const int32_t status = ReachItemOf(item, reached)) return status;
  // The change acts on the reached place; the path serves only to translate the error.
  return TranslatePOSIXError(Files::ChangeWayfenInfo(reached.place(), change), path.c_str());
}

int32_t UpdateWayfenFlags(const TFSInfo& item, uint16_t mask, uint16_t flags) {
  return UpdateWayfenInfo(item, [&](WayfenInfo& info) { SetWayfenFlags(info, flags, mask); });
}
