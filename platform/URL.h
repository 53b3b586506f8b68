// URLs. A file URL names an item by its path; the path is absolute, never ends in "/" (but for the
// root) and never holds "//". URLs do not change, and any thread may use them.
#pragma once

#include <optional>

#include "platform/String.h"

class ZvURL;

class QkURL : public ZvObject {
 public:
  static constexpr QkTypeID kTypeID = QkTypeID::URL;

  QkStringRef scheme() const { return fScheme.get(); }  // in lower case; never null
  QkStringRef path() const { return fPath.get(); }      // decoded; never null
  TRef<ZvString*> absoluteString() const;               // percent-encoded
  TRef<ZvString*> lastPathComponent() const { return fPath->lastPathComponent(); }

  bool isFileURL() const { return !fText; }
  // Whether the URL names the item itself and follows it when it moves.
  bool isFileReferenceURL() const { return false; }
  // Whether it was made as a folder's URL; its text then ends in "/".
  bool hasDirectoryPath() const { return fIsDirectory; }

  // File URLs of one path are equal, whether or not they were made as a folder's.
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
  // Null when the path does not begin with "/" or holds U+0000.
  static TRef<ZvURL*> fileURL(QkStringRef path, bool isDirectory);
  // Null when the text is no absolute URL, or names a file of another machine.
  static TRef<ZvURL*> withString(QkStringRef text);

 private:
  using QkURL::QkURL;
};

// What an item is, whatever its name: two URLs of one item give equal identities. A link is an item
// of its own. The birth time is part of it, because a new item may get the inode of a deleted one.
struct QkFileIdentity {
  uint64_t volume = 0;
  uint64_t file = 0;
  friend bool operator==(const QkFileIdentity&, const QkFileIdentity&) = default;
};
std::optional<QkFileIdentity> QkURLGetFileIdentity(QkURLRef url);
