/*
 * Makes URLs from paths and from text, and turns them back into text. A file URL keeps just its
 * plain path and whether it is a folder's, and its text is encoded anew when asked for; other URLs
 * keep their text as given, beside the decoded path. Text is checked character by character, split
 * behind the scheme and then decoded, and file URLs from text end up in ZvURL::fileURL, so the
 * same path rules hold for both ways.
 */
#include "platform/URL.h"

#include <algorithm>
#include <charconv>

#include "platform/FileStatus.h"
#include "platform/Files.h"

namespace {

ZvString* const kFileScheme = "file"_qk;

// -- Characters, as RFC 3986 sorts them

bool IsLetter(char c) {
  return (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z');
}
bool IsDigit(char c) {
  return c >= '0' && c <= '9';
}
bool IsOneOf(char c, std::string_view set) {
  return set.find(c) != std::string_view::npos;
}

bool IsSchemeCharacter(char c) {
  return IsLetter(c) || IsDigit(c) || IsOneOf(c, "+-.");
}
// Without "%", "?" and "#", which Encoded() must escape in a file name, or they would be read as
// an escape, a query or a fragment.
bool IsPathCharacter(char c) {
  return IsLetter(c) || IsDigit(c) || IsOneOf(c, "-._~!$&'()*+,;=:@/");
}
bool IsURLCharacter(char c) {
  return IsPathCharacter(c) || IsOneOf(c, "?#[]%");
}

// Works on bytes, so "é" in UTF-8 becomes "%C3%A9", and "100% a" becomes "100%25%20a".
std::string Encoded(std::string_view path) {
  constexpr char kDigits[] = "0123456789ABCDEF";
  std::string text;
  text.reserve(path.size());
  for (const char c : path) {
    if (IsPathCharacter(c)) {
      text.push_back(c);
    } else {
      // A char may be negative, and its shifted value would then be no index into kDigits.
      const auto byte = static_cast<unsigned char>(c);
      text.append({'%', kDigits[byte >> 4], kDigits[byte & 15]});
    }
  }
  return text;
}

// Nothing when a "%" is not followed by two hexadecimal digits.
std::optional<std::string> Decoded(std::string_view text) {
  std::string bytes;
  bytes.reserve(text.size());
  for (size_t i = 0; i < text.size(); ++i) {
    if (text[i] != '%') {
      bytes.push_back(text[i]);
      continue;
    }
    const std::string_view digits = text.substr(i + 1, 2);
    uint8_t byte = 0;
    const auto end = std::from_chars(digits.data(), digits.data() + digits.size(), byte, 16).ptr;
    // Parsing stops short at a wrong digit or the end of the text: "%4G" and a final "%4" both
    // give one digit instead of two.
    if (end != digits.data() + 2) return std::nullopt;
    bytes.push_back(static_cast<char>(byte));
    // Skips the two digits; the loop itself steps over the "%".
    i += 2;
  }
  return bytes;
}

// -- File paths

bool IsPlainPath(const QkString& path) {
  const size_t length = path.length();
  for (size_t i = 1; i < length; ++i) {
    if (path.characterAtIndex(i) == '/' && path.characterAtIndex(i - 1) == '/') return false;
  }
  return length == 1 || path.characterAtIndex(length - 1) != '/';
}

// Turns "//a///b/" into "/a/b", and "///" into "/".
TRef<ZvString*> PlainPath(const QkString& path) {
  std::string plain(path.utf8());
  const auto isSecondSlash = [](char a, char b) { return a == '/' && b == '/'; };
  plain.erase(std::unique(plain.begin(), plain.end(), isSecondSlash), plain.end());
  if (plain.size() > 1 && plain.back() == '/') plain.pop_back();
  return ZvString::withFileName(plain);
}

// The part of a URL behind "scheme:", cut into what is needed here.
struct Parts {
  std::string_view host;  // with the user information and the port
  std::string_view path;  // still encoded, without query and fragment
};

// For "//localhost/tmp/a?x" the host is "localhost" and the path "/tmp/a". The query and fragment
// go first, as a slash in them would otherwise count as the start of the path. Without "//" there
// is no host. The parts point into the given text and must not outlive it.
Parts SplitAfterScheme(std::string_view text) {
  Parts parts;
  text = text.substr(0, text.find_first_of("?#"));
  if (text.starts_with("//")) {
    text.remove_prefix(2);
    parts.host = text.substr(0, text.find('/'));
    text.remove_prefix(parts.host.size());
  }
  parts.path = text;
  return parts;
}

TRef<ZvURL*> FileURLFromParts(const Parts& parts) {
  if (!parts.host.empty() && parts.host != "localhost") return nullptr;
  // No file name holds a slash: an encoded one would name another item.
  if (parts.path.find("%2F") != std::string_view::npos ||
      parts.path.find("%2f") != std::string_view::npos)
    return nullptr;
  const std::optional<std::string> path = Decoded(parts.path);
  if (!path) return nullptr;
  // The final slash is looked at here, because fileURL() drops it from the path. A path that is
  // empty or relative, as in "file:a", gives null there.
  return ZvURL::fileURL(ZvString::withFileName(*path).get(), path->ends_with('/'));
}

}  // namespace

QkURL::QkURL(QkStringRef scheme, QkStringRef path, bool isDirectory)
    : fScheme(scheme), fPath(path), fIsDirectory(isDirectory) {}

QkURL::QkURL(QkStringRef scheme, QkStringRef path, QkStringRef text)
    : fScheme(scheme), fPath(path), fText(text), fIsDirectory(path->hasSuffix(*"/"_qk)) {}

TRef<ZvURL*> ZvURL::fileURL(QkStringRef path, bool isDirectory) {
  if (!path || path->length() == 0 || path->characterAtIndex(0) != '/') return nullptr;
  if (path->utf8().find('\0') != std::string_view::npos) return nullptr;
  // Most of the work is saved for a path that is plain already; otherwise a cleaned one is built.
  const TRef<ZvObject*> kept = IsPlainPath(*path) ? path->copy() : PlainPath(*path);
  return TAutoRef<ZvURL*>(new ZvURL(kFileScheme, static_cast<ZvString*>(kept.get()), isDirectory));
}

TRef<ZvURL*> ZvURL::withString(QkStringRef string) {
  if (!string) return nullptr;
  const std::string_view text = string->utf8();
  const size_t colon = text.find(':');
  // Empty text has no colon, so text[0] is not reached without a character.
  if (colon == std::string_view::npos || colon == 0 || !IsLetter(text[0])) return nullptr;
  std::string scheme(text.substr(0, colon));
  if (!std::all_of(scheme.begin(), scheme.end(), IsSchemeCharacter)) return nullptr;
  if (!std::all_of(text.begin(), text.end(), IsURLCharacter)) return nullptr;
  // Setting bit 0x20 makes an ASCII letter lower case: "F" is 0x46 and becomes 0x66, "f". So
  // "File:" is found to be a file URL below.
  for (char& c : scheme) c = IsLetter(c) ? static_cast<char>(c | 0x20) : c;

  const Parts parts = SplitAfterScheme(text.substr(colon + 1));
  if (scheme == "file") return FileURLFromParts(parts);
  const std::optional<std::string> path = Decoded(parts.path);
  // The whole text is decoded just as a check, so that a broken escape in the host, query or
  // fragment is refused as well.
  if (!path || !Decoded(text)) return nullptr;
  const TRef<ZvObject*> kept = string->copy();
  return TAutoRef<ZvURL*>(new ZvURL(ZvString::withUTF8(scheme).get(),
                                    ZvString::withFileName(*path).get(),
                                    static_cast<ZvString*>(kept.get())));
}

TRef<ZvString*> QkURL::absoluteString() const {
  return ZvString::withUTF8(description());
}

QkTypeID QkURL::typeID() const {
  return kTypeID;
}

bool QkURL::isEqual(QkTypeRef other) const {
  if (this == other) return true;
  if (!other || other->typeID() != kTypeID) return false;
  const auto& url = *static_cast<QkURLRef>(other);
  // File URLs have no text, so the path decides between them. Whether they are a folder's is left
  // out, here and in hash(), which must agree.
  return QkEqual(fText.get(), url.fText.get()) && QkEqual(path(), url.path());
}

size_t QkURL::hash() const {
  return fText ? fText->hash() : fPath->hash();
}

std::string QkURL::description() const {
  if (fText) return fText->description();
  std::string text = "file://" + Encoded(fPath->utf8());
  if (fIsDirectory && text.back() != '/') text.push_back('/');
  return text;
}

TRef<ZvObject*> QkURL::copy() const {
  // URLs do not change, so the object can serve as its own copy.
  return const_cast<QkURL*>(this);
}

std::optional<QkFileIdentity> QkURLGetFileIdentity(QkURLRef url) {
  if (!url || !url->isFileURL()) return std::nullopt;
  FileStatus status;
  if (Files::Status(*url->path(), status) != kNoError) return std::nullopt;
  // The birth time only tells apart the items that had this inode one after the other.
  const FileTime born = status.born.value_or(FileTime());
  // Unsigned, so that times before the epoch and large products wrap around in a defined way.
  const uint64_t nanoseconds =
      static_cast<uint64_t>(born.seconds) * 1'000'000'000 + born.nanoseconds;
  // The product is formed first, then mixed into the inode. As the factor is odd, different
  // nanosecond counts give different products, so one inode with two birth times gives two
  // identities.
  return QkFileIdentity{status.device, status.inode ^ nanoseconds * 0x9E3779B97F4A7C15};
}
