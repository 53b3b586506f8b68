// The contents of an item that are with a provider or the cloud drive instead of on the disk.
#pragma once

#include <functional>
#include <memory>
#include <optional>

#include "platform/items/URL.h"
#include "platform/objects/Error.h"

class AbsentContents {
 public:
  // Asks the disk. Nothing when the item can be read as it is, or does not exist. With `deep`, a
  // folder's contents are also absent when those of any item below it are.
  static std::optional<AbsentContents> Of(QkURLRef url, bool deep);

  // Has the source bring them. `done` is called once, perhaps inside this call, with null for
  // success. Dropping the result cancels the work.
  std::shared_ptr<void> Fetch(std::function<void(TRef<QkErrorRef>)> done) const;

  // A new URL of the item itself, never of its placeholder.
  TRef<ZvURL*> Item() const { return QkURLCreateFilePathURL(fItem.get()); }

 private:
  enum class Holder { Provider, CloudDrive };

  AbsentContents(TRef<ZvURL*> item, Holder holder, bool deep)
      : fItem(std::move(item)), fHolder(holder), fIsDeep(deep) {}
  static std::optional<Holder> HolderOfAnythingBelow(QkURLRef folder);

  TRef<ZvURL*> fItem;
  Holder fHolder;
  bool fIsDeep;
};
