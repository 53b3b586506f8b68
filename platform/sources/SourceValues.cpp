/*
 * Converts the plain structs of sources into the objects of this layer, and URLs back into paths
 * for sources. An absent optional becomes null, and so does an empty text in an error or a name.
 * The last two functions work on paths and identifiers as plain text.
 */
#include "platform/sources/SourceValues.h"

#include <chrono>
#include <cstdio>

#include "platform/objects/ErrorNumbers.h"
#include "platform/volumes/MountList.h"

namespace {

using tamsket::Failure;

QkStringRef DomainOf(Failure::Kind kind) {
  switch (kind) {
    case Failure::Kind::General:
      return ZvTindralErrorDomain;
    case Failure::Kind::Provider:
      return ZvBaylineErrorDomain;
    case Failure::Kind::ProviderInternal:
      return ZvBaylineInternalErrorDomain;
    case Failure::Kind::CloudDrive:
      return kQXErrorDomain;
    case Failure::Kind::Posix:
      break;
  }
  // Reached by Posix, and by a number outside the enumeration.
  return ZvPOSIXErrorDomain;
}

TRef<ZvString*> TextOrNull(const std::string& text) {
  return text.empty() ? nullptr : ZvString::withFileName(text);
}

}  // namespace

TRef<ZvError*> ErrorFrom(const std::optional<Failure>& failure) {
  if (!failure) return nullptr;
  // Posix codes are the machine's own errno values and are translated to this layer's numbers.
  // Codes of the other kinds pass unchanged.
  const int64_t code = failure->domain == Failure::Kind::Posix
                           ? int64_t{ErrorNumberFromMachine(static_cast<int>(failure->code))}
                           : failure->code;
  TRef<ZvDictionary*> userInfo;
  if (const TRef<ZvString*> text = TextOrNull(failure->text))
    userInfo = ZvDictionary::with({{kSourceErrorTextKey, text}});
  return ZvError::with(DomainOf(failure->domain), code, userInfo.get());
}

TRef<ZvPersonNameComponents*> NameComponentsFrom(const std::optional<tamsket::Person>& person) {
  if (!person) return nullptr;
  return ZvPersonNameComponents::with({
      .givenName = TextOrNull(person->givenName),
      .familyName = TextOrNull(person->familyName),
      .middleName = TextOrNull(person->middleName),
      .namePrefix = TextOrNull(person->namePrefix),
      .nameSuffix = TextOrNull(person->nameSuffix),
      .nickname = TextOrNull(person->nickname),
  });
}

TRef<ZvDate*> DateFrom(const std::optional<tamsket::Time>& time) {
  if (!time) return nullptr;
  const std::chrono::duration<double> since1970 = time->time_since_epoch();
  // Moves the zero point from 1970 to the platform's reference date, keeping fractions of a
  // second.
  return ZvDate::with(since1970.count() - double{kQkAbsoluteTimeIntervalSince1970});
}

TRef<ZvURL*> URLFrom(const std::optional<tamsket::Path>& path, bool isDirectory) {
  return path ? ZvURL::fileURL(ZvString::withFileName(*path).get(), isDirectory) : nullptr;
}

TRef<ZvArray*> StringsFrom(const std::vector<std::string>& texts) {
  std::vector<TRef<ZvObject*>> strings;
  for (const std::string& text : texts) strings.emplace_back(ZvString::withFileName(text));
  return ZvArray::with(std::move(strings));
}

std::optional<tamsket::Path> PathForSource(QkURLRef url) {
  const TRef<ZvString*> path = _QkURLIsFileURL(url) ? FileSystemPathOf(url) : nullptr;
  if (!path) return std::nullopt;
  return tamsket::Path(path->utf8());
}

bool IsAtOrBelow(std::string_view path, std::string_view folder) {
  // Nothing is in a relative or empty folder.
  if (!folder.starts_with('/')) return false;
  while (folder.ends_with('/')) folder.remove_suffix(1);
  // Both "/a/b" and "/a/b//" arrive here as "/a/b", while "/" arrives as an empty text.
  return IsInFolder(path, folder);
}

std::string DescriptionByDigest(const char* className, std::string_view identifier) {
  // Eight hexadecimal digits and the terminating zero. std::hash need only be stable within one
  // run, so digests from different runs cannot be compared.
  char digest[9];
  std::snprintf(digest, sizeof digest, "%08x",
                static_cast<unsigned>(std::hash<std::string_view>()(identifier)));
  return std::string("<") + className + " " + digest + ">";
}
