/*
 * Builds URLs from paths or from a folder and a name, and turns URLs of either kind back into
 * paths for the disk. Paths are brought into one plain form on the way in, without double or
 * trailing slashes, so that the rest can join and split them simply. FileSystemPathOf is the
 * common gate: it gives null for a URL that is no file URL and for an item that is gone.
 */
#include "platform/items/FileURL.h"

#include <algorithm>
#include <cstring>

#include "platform/files/FileStatus.h"
#include "platform/files/Files.h"
#include "platform/items/URLFacts.h"
#include "platform/objects/StringText.h"

namespace {

// Needs a path that is not empty, which fileURL has checked. It spares the usual path the
// conversion in PlainPath.
bool IsPlainPath(const QkString& path) {
  return WithText(path, [](auto text) {
    for (size_t i = 1; i < text.size(); ++i) {
      if (text[i] == '/' && text[i - 1] == '/') return false;
    }
    return text.size() == 1 || text.back() != '/';
  });
}

TRef<ZvString*> PlainPath(const QkString& path) {
  std::string plain(path.utf8());
  const auto isSecondSlash = [](char a, char b) { return a == '/' && b == '/'; };
  // "/a//b/" becomes "/a/b/" here and "/a/b" below, while "//" becomes "/" and keeps that slash.
  plain.erase(std::unique(plain.begin(), plain.end(), isSecondSlash), plain.end());
  if (plain.size() > 1 && plain.back() == '/') plain.pop_back();
  return ZvString::withFileName(plain);
}

TRef<ZvString*> Immutable(QkStringRef string) {
  return static_cast<ZvString*>(string->copy().get());
}

}  // namespace

TRef<ZvURL*> ZvURL::fileURL(QkStringRef path, bool isDirectory) {
  if (!path || path->length() == 0 || path->characterAtIndex(0) != '/') return nullptr;
  // The system's calls end a path at the first zero byte, so such a path would name another item.
  if (path->utf8().find('\0') != std::string_view::npos) return nullptr;
  return TAutoRef<ZvURL*>(
      new FileURL(IsPlainPath(*path) ? Immutable(path) : PlainPath(*path), isDirectory));
}

TRef<ZvURL*> ZvURL::fileURL(QkURLRef folder, QkStringRef name, bool isDirectory) {
  // The folder's path is taken now, so the new URL does not follow a folder that moves later, even
  // when it was given as a reference.
  TRef<ZvString*> path = FileSystemPathOf(folder);
  if (!path || !name || !Files::IsItemName(name->utf8())) return nullptr;
  return TAutoRef<ZvURL*>(new FileURL(std::move(path), Immutable(name), isDirectory));
}

TRef<ZvString*> FileURL::path() const {
  if (!fFolder) return fName;
  const QkStringRef parts[] = {fFolder.get(), "/"_qk, fName.get()};
  // In the root the folder is "/" already, and joining all three parts would give "//a"; leaving
  // out the first gives "/a".
  const bool isInRoot = fFolder->length() == 1;
  return ZvString::joining(std::span(parts).subspan(isInRoot ? 1 : 0));
}

TRef<ZvString*> FileURL::lastPathComponent() const {
  return fFolder ? fName : fName->lastPathComponent();
}

TRef<ZvURL*> QkURLCreateFilePathURL(QkURLRef url, TRef<QkErrorRef>* error) {
  const TRef<ZvString*> path = FileSystemPathOf(url);
  // A file URL without a path names an item that is gone; any other URL is a wrong argument.
  // Success clears the caller's error.
  if (error) *error = path ? nullptr : ErrorAbout(url, _QkURLIsFileURL(url) ? kENOENT : kEINVAL);
  return path ? ZvURL::fileURL(path.get(), url->hasDirectoryPath()) : nullptr;
}

bool QkURLGetFileSystemRepresentation(QkURLRef url, bool, uint8_t* buffer, long size) {
  const TRef<ZvString*> path = FileSystemPathOf(url);
  if (!path) return false;
  const std::string_view bytes = path->utf8();
  // The ending zero needs room too: a path of 4 bytes takes a size of 5. A negative size is
  // refused before the cast, which would make it huge.
  if (size < 0 || bytes.size() >= static_cast<size_t>(size)) return false;
  std::memcpy(buffer, bytes.data(), bytes.size());
  buffer[bytes.size()] = 0;
  return true;
}

TRef<ZvString*> FileSystemPathOf(QkURLRef url) {
  if (!_QkURLIsFileURL(url)) return nullptr;
  TRef<ZvString*> path = url->path();
  return path->length() > 0 ? path : nullptr;
}

bool QkURLResourceIsReachable(QkURLRef url, TRef<QkErrorRef>* error) {
  FileStatus status;
  const ErrorNumber number = _QkURLIsFileURL(url) ? Files::Status(*url->path(), status) : kEINVAL;
  if (error) *error = ErrorAbout(url, number);
  return number == kNoError;
}
