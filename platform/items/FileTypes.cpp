/*
 * Tells whether an extension is in a fixed, sorted table, by lowering its ASCII capitals and
 * searching by halves.
 */
#include "platform/items/FileTypes.h"

#include <algorithm>
#include <string_view>

namespace {

constexpr std::string_view kExtensions[] = {
    "7z",   "aac", "ai",   "aiff",  "apk",  "app",  "avi",   "avif",    "bak", "bin",  "bmp",
    "bz2",  "c",   "cc",   "cfg",   "conf", "cpp",  "cs",    "css",     "csv", "db",   "deb",
    "dmg",  "doc", "docx", "eml",   "epub", "exe",  "flac",  "gif",     "go",  "gz",   "h",
    "heic", "hpp", "htm",  "html",  "ico",  "ics",  "img",   "ini",     "iso", "jar",  "java",
    "jpeg", "jpg", "js",   "json",  "key",  "lock", "log",   "lz4",     "m4a", "m4v",  "md",
    "mkv",  "mov", "mp3",  "mp4",   "mpeg", "mpg",  "msg",   "numbers", "odp", "ods",  "odt",
    "ogg",  "old", "otf",  "pages", "pdf",  "php",  "plist", "png",     "ppt", "pptx", "ps",
    "psd",  "py",  "rar",  "rb",    "rpm",  "rs",   "rtf",   "sh",      "so",  "sql",  "sqlite",
    "svg",  "tar", "tgz",  "tif",   "tiff", "tmp",  "toml",  "torrent", "ts",  "ttf",  "txt",
    "vcf",  "wav", "webm", "webp",  "woff", "xls",  "xlsx",  "xml",     "xz",  "yaml", "yml",
    "zip",  "zst"};
// The binary search needs this order, in which digits come before letters. A new entry goes to its
// sorted place and in small letters: one with a capital could never match the lowered text.
static_assert(std::ranges::is_sorted(kExtensions));

}  // namespace

bool IsKnownFileExtension(const QkString& extension) {
  // The table is pure ASCII, so other text cannot match, and the loop below may work byte by byte.
  if (!extension.isAscii()) return false;
  std::string lower(extension.utf8());
  for (char& letter : lower) {
    // "JPG" becomes "jpg": 'J' is 74, and adding 32 gives 106, which is 'j'.
    if (letter >= 'A' && letter <= 'Z') letter += 'a' - 'A';
  }
  return std::ranges::binary_search(kExtensions, std::string_view(lower));
}
