// URLs. A file URL names an item by its path; the path never ends in "/" (but for the root) and
// never holds "//".
#pragma once

#include <optional>

#include "platform/String.h"

class ZvURL;

class QkURL : public ZvObject {
 public:
  static constexpr QkTypeID kTypeID = QkTypeID::URL;

  QkStringRef scheme() const { return fScheme.get(); }  // never null
  QkStringRef path() const { return fPath.get(); }      // decoded; never null
  TRef<ZvString*> absoluteString() const;               // percent-encoded
  TRef<ZvString*> lastPathComponent() const { return fPath->lastPathComponent(); }

  bool isFileURL() const;
  // Whether the URL names the item itself and follows it when it moves.
  bool isFileReferenceURL() const { return false; }
  // Whether it was made as a folder's URL; its text then ends in "/".
  bool hasDirectoryPath() const { return fIsDirectory; }

  QkTypeID typeID() const override;
  bool isEqual(QkTypeRef other) const override;
  size_t hash() const override;
  std::string description() const override;  // the text, which may hold a password: never log it
  TRef<ZvObject*> copy() const override;

 protected:
  QkURL(QkStringRef scheme, QkStringRef path, bool isDirectory);
  QkURL(QkStringRef scheme, QkStringRef path, QkStringRef text);

 private:
  TRef<QkStringRef> fScheme;
  TRef<QkStringRef> fPath;
  TRef<QkStringRef> fText;  // null for file URLs, whose text follows from the path
  bool fIsDirectory = false;
};
using QkURLRef = const QkURL*;

class ZvURL final : public QkURL {
 public:
  static TRef<ZvURL*> fileURL(QkStringRef path, bool isDirectory);
  static TRef<ZvURL*> withString(QkStringRef text);  // null when it is no URL

 private:
  using QkURL::QkURL;
};

// What an item is, whatever its name: two URLs of one item give equal identities.
struct QkFileIdentity {
  uint64_t volume = 0;
  uint64_t file = 0;
  friend bool operator==(const QkFileIdentity&, const QkFileIdentity&) = default;
};
std::optional<QkFileIdentity> QkURLGetFileIdentity(QkURLRef url);
