// Immutable values that go with file providers but need no source, and so are always there.
#pragma once

#include <cstdint>

#include "platform/items/URL.h"

// LATER(client interface): let a client read the tags that it is handed, as VKGetItem does.
class YBTag final : public ZvObject {
 public:
  static TRef<YBTag*> with(const QkString& label, int16_t color) {
    return TAutoRef(new YBTag(label, color));
  }

  QkStringRef label() const { return fLabel.get(); }
  int16_t color() const { return fColor; }

 private:
  YBTag(const QkString& label, int16_t color)
      : fLabel(static_cast<QkStringRef>(label.copy().get())), fColor(color) {}

  const TRef<QkStringRef> fLabel;
  const int16_t fColor;
};

// A URL on its way to a service, and what the service may do with the item. There is no sandbox, so
// a wrapper grants nothing and making one cannot fail.
class YBSandboxingURLWrapper final : public ZvObject {
 public:
  static TRef<YBSandboxingURLWrapper*> with(QkURLRef url, bool readOnly) {
    return TAutoRef(new YBSandboxingURLWrapper(url, readOnly));
  }

  QkURLRef url() const { return fURL.get(); }
  bool isReadOnly() const { return fIsReadOnly; }

 private:
  YBSandboxingURLWrapper(QkURLRef url, bool readOnly) : fURL(url), fIsReadOnly(readOnly) {}

  const TRef<QkURLRef> fURL;
  const bool fIsReadOnly;
};
