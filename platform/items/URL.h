// URLs. A file URL names an item by its path; the path is absolute, never ends in "/" (but for the
// root) and never holds "//". A URL never changes what it names, and any thread may use it.
//
// A URL also keeps what it has read about its item: see ResourceValues.h.
#pragma once

#include <optional>

#include "platform/items/KnownValues.h"
#include "platform/objects/String.h"

class ZvURL;

// The system's paths are shorter than so many bytes, though the machine's may be longer.
inline constexpr size_t kQkPathLimit = 1024;

class QkURL : public ZvObject {
 public:
  static constexpr QkTypeID kTypeID = kQkTypeURL;

  virtual QkStringRef scheme() const;  // in lower case; never null
  // Decoded; never null. The items of a folder share its text, so this may put a new string
  // together: keep the holder.
  virtual TRef<ZvString*> path() const = 0;
  virtual TRef<ZvString*> lastPathComponent() const;
  TRef<ZvString*> absoluteString() const;     // percent-encoded
  TRef<ZvString*> resourceSpecifier() const;  // the same without the scheme and its colon

  virtual bool isFileURL() const { return true; }
  // Whether the URL names the item itself and follows it when it moves.
  virtual bool isFileReferenceURL() const { return false; }
  // Whether it was made as a folder's URL; its text then ends in "/".
  bool hasDirectoryPath() const { return fIsDirectory; }

  // File URLs of one path are equal, whether or not they were made as a folder's. A file reference
  // equals only references to its item.
  QkTypeID typeID() const override;
  bool isEqual(QkTypeRef other) const override;
  size_t hash() const override;
  std::string description() const override;  // the text, which may hold a password: never log it
  TRef<ZvObject*> copy() const override;

  KnownValues& knownValues() const { return fKnownValues; }
  // The known values begin anew, with what stands at this path.
  virtual void noteStatusReadAt(const QkString&) const {}

 protected:
  explicit QkURL(bool isDirectory) : fIsDirectory(isDirectory) {}

 private:
  mutable KnownValues fKnownValues;
  const bool fIsDirectory;
};

class ZvURL : public QkURL {
 public:
  // Null when the path does not begin with "/" or holds U+0000.
  static TRef<ZvURL*> fileURL(QkStringRef path, bool isDirectory);
  // The item of that name in a folder. Null when no item can have the name.
  static TRef<ZvURL*> fileURL(QkURLRef folder, QkStringRef name, bool isDirectory);
  // Null when the text is no absolute URL, or names a file of another machine.
  static TRef<ZvURL*> withString(QkStringRef text);

 protected:
  using QkURL::QkURL;
};

inline bool _QkURLIsFileURL(QkURLRef url) {
  return url && url->isFileURL();
}

// A new URL of the item's path, which knows nothing of the item yet. Null when the URL names no
// file or its item is gone; the error then says why.
TRef<ZvURL*> QkURLCreateFilePathURL(QkURLRef url, TRef<QkErrorRef>* error = nullptr);
inline TRef<ZvURL*> _QkURLCopyFileURL(QkURLRef url) {
  return QkURLCreateFilePathURL(url);
}
// A new URL that follows the item when it moves. Where none can be made for an item that exists, it
// is one of the item's path; null when there is no item.
TRef<ZvURL*> QkURLCreateFileReferenceURL(QkURLRef url, TRef<QkErrorRef>* error = nullptr);

// The path as the disk has it, with a NUL at its end. False when the URL has none or it does not
// fit; the buffer then keeps what it held.
bool QkURLGetFileSystemRepresentation(QkURLRef url, bool resolveAgainstBase, uint8_t* buffer,
                                      long size);
TRef<ZvString*> FileSystemPathOf(QkURLRef url);  // null when there is none

// Asks the disk, whatever the URL knows.
bool QkURLResourceIsReachable(QkURLRef url, TRef<QkErrorRef>* error = nullptr);

// What an item is, whatever its name: two URLs of one item give equal identities. A link is an item
// of its own. The birth time is part of it, because a new item may get the inode of a deleted one.
struct QkFileIdentity {
  uint64_t volume = 0;
  uint64_t file = 0;
  friend bool operator==(const QkFileIdentity&, const QkFileIdentity&) = default;
};
std::optional<QkFileIdentity> QkURLGetFileIdentity(QkURLRef url);
