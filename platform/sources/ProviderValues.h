// Immutable values that go with file providers but need no source, and so are always there.
#pragma once

#include <cstdint>

#include "platform/items/URL.h"

// Keys: "label", the tag's name, and "color", the number of its colour.
class YBTag final : public ZvObject {
 public:
  static TRef<YBTag*> with(const QkString& label, int16_t color) {
    return TAutoRef(new YBTag(label, color));
  }

  QkStringRef label() const { return fLabel.get(); }
  int16_t color() const { return fColor; }

  TRef<ZvObject*> valueForKey(std::string_view key) const override {
    if (key == "label") return const_cast<QkString*>(label());
    if (key == "color") return ZvNumber::with(fColor);
    return nullptr;
  }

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
