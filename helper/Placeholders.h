// The placeholders that the helper has made and that hold a name until the copy is whole.
//
// The helper knows them by what they are, since not every volume can mark an item. It removes them
// only while they are empty: users see them, and may have saved something there. One thread at a
// time.
#pragma once

#include <string>
#include <unordered_map>

#include "fsaccess/items/URLInfo.h"

class Placeholders {
 public:
  using Ptr = TQkURLInfo::Ptr;

  Placeholders() = default;
  ~Placeholders();  // removes all that are left
  Placeholders(const Placeholders&) = delete;

  void Add(const Ptr& placeholder);
  // Null when the item with that name is none of them.
  Ptr Find(const std::string& name, const FileStatus& item) const;
  Ptr FindAt(const std::string& path) const;
  // An error when it stays.
  int32_t Remove(const Ptr& placeholder);
  void Forget(const Ptr& placeholder);  // it has become a whole item

 private:
  std::unordered_multimap<std::string, Ptr> fItems;  // by name
};
