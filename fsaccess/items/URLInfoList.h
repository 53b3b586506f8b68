// The items of a destination folder that no source has been paired with yet, in the literal order
// of their names.
#pragma once

#include <map>

#include "fsaccess/items/URLInfo.h"

class TQkURLInfoList {
 public:
  void Add(TQkURLInfo::Ptr item) { fItems.emplace(item->Name(), item); }

  size_t Count() const { return fItems.size(); }
  // Null when there is none.
  TQkURLInfo::Ptr First() const { return fItems.empty() ? nullptr : fItems.begin()->second; }
  TQkURLInfo::Ptr FindAndRemove(const TQkURLInfo& ofSameName) {
    const auto entry = fItems.extract(ofSameName.Name());
    return entry ? entry.mapped() : nullptr;
  }

 private:
  struct LiteralOrder {
    bool operator()(const TString& a, const TString& b) const { return a.StringCompare(b) < 0; }
  };
  std::map<TString, TQkURLInfo::Ptr, LiteralOrder> fItems;
};
