// The clones that a copy has met, by the identifier of the data that they share. One thread at a
// time.
#pragma once

#include <unordered_map>

#include "fsaccess/walking/WalkServices.h"

class TCloneCache final : public ICloneCache {
 public:
  // Without records it knows only what was met, not the item that was the first with it.
  explicit TCloneCache(bool keepRecords) : fKeepsRecords(keepRecords) {}

  bool HasCloneID(uint64_t identifier) const override {
    const auto found = fItems.find(identifier);
    return found != fItems.end() && (found->second || !fKeepsRecords);
  }
  void RecordClone(uint64_t identifier, const std::shared_ptr<TQkURLInfo>& item) override {
    if (!HasCloneID(identifier)) fItems[identifier] = fKeepsRecords ? item : nullptr;
  }
  void RemoveClone(uint64_t identifier) { fItems.erase(identifier); }
  void RemoveAll() override { fItems.clear(); }

  std::shared_ptr<TQkURLInfo> GetURLInfo(uint64_t identifier) const {
    const auto found = fItems.find(identifier);
    return found == fItems.end() ? nullptr : found->second;
  }

 private:
  bool fKeepsRecords;
  std::unordered_map<uint64_t, std::shared_ptr<TQkURLInfo>> fItems;  // null without records
};
