// A URL together with this process's access to its item, to be handed to another process.
//
// The access is an open descriptor, so a wrapper keeps the item's volume from being unmounted. It
// never changes; any thread may use it.
#pragma once

#include "platform/files/OpenFile.h"
#include "platform/items/URL.h"

class ZvSecurityScopedURLWrapper final : public ZvObject {
 public:
  // Null unless the item is a file or a folder that the process may read, and write unless it is
  // wanted for reading only.
  static TRef<ZvSecurityScopedURLWrapper*> with(QkURLRef url, bool isReadOnly);

  QkURLRef url() const { return fURL.get(); }
  bool isReadOnly() const { return fIsReadOnly; }
  int descriptor() const { return fItem.descriptor(); }

 private:
  ZvSecurityScopedURLWrapper(QkURLRef url, bool isReadOnly, OpenFile item)
      : fURL(url), fIsReadOnly(isReadOnly), fItem(std::move(item)) {}

  const TRef<QkURLRef> fURL;
  const bool fIsReadOnly;
  const OpenFile fItem;
};
