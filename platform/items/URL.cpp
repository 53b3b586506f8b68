#include "platform/items/URL.h"

#include <algorithm>

#include "platform/files/FileStatus.h"
#include "platform/files/Files.h"
#include "platform/items/URLText.h"

namespace {

// Any URL that names no file of this machine.
class OtherURL final : public ZvURL {
 public:
  OtherURL(TRef<ZvString*> scheme, TRef<ZvString*> path, TRef<ZvString*> text)
      : ZvURL(path->hasSuffix(*"/"_qk)),
        fScheme(std::move(scheme)),
        fPath(std::move(path)),
        fText(std::move(text)) {}

  QkStringRef scheme() const override { return fScheme.get(); }
  TRef<ZvString*> path() const override { return fPath; }
  bool isFileURL() const override { return false; }
  std::string description() const override { return fText->description(); }

 private:
  const TRef<ZvString*> fScheme;
  const TRef<ZvString*> fPath;
  const TRef<ZvString*> fText;
};

// The part of a URL behind "scheme:", cut into what is needed here.
struct Parts {
  std::string_view host;  // with the user information and the port
  std::string_view path;  // still encoded, without query and fragment
};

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
  const std::optional<std::string> path = DecodedURLText(parts.path);
  if (!path) return nullptr;
  return ZvURL::fileURL(ZvString::withFileName(*path).get(), path->ends_with('/'));
}

}  // namespace

TRef<ZvURL*> ZvURL::withString(QkStringRef string) {
  if (!string) return nullptr;
  const std::string_view text = string->utf8();
  const size_t colon = text.find(':');
  if (colon == std::string_view::npos || colon == 0 || !IsURLLetter(text[0])) return nullptr;
  std::string scheme(text.substr(0, colon));
  if (!std::all_of(scheme.begin(), scheme.end(), IsSchemeCharacter)) return nullptr;
  if (!std::all_of(text.begin(), text.end(), IsURLCharacter)) return nullptr;
  for (char& c : scheme) c = IsURLLetter(c) ? static_cast<char>(c | 0x20) : c;

  const Parts parts = SplitAfterScheme(text.substr(colon + 1));
  if (scheme == "file") return FileURLFromParts(parts);
  const std::optional<std::string> path = DecodedURLText(parts.path);
  if (!path || !DecodedURLText(text)) return nullptr;
  return TAutoRef<ZvURL*>(new OtherURL(ZvString::withUTF8(scheme), ZvString::withFileName(*path),
                                       static_cast<ZvString*>(string->copy().get())));
}

QkStringRef QkURL::scheme() const {
  return "file"_qk;
}

TRef<ZvString*> QkURL::lastPathComponent() const {
  return path()->lastPathComponent();
}

TRef<ZvString*> QkURL::absoluteString() const {
  return ZvString::withUTF8(description());
}

TRef<ZvString*> QkURL::resourceSpecifier() const {
  return ZvString::withUTF8(description().substr(scheme()->length() + 1));
}

QkTypeID QkURL::typeID() const {
  return kTypeID;
}

bool QkURL::isEqual(QkTypeRef other) const {
  if (this == other) return true;
  if (!other || other->typeID() != kTypeID) return false;
  const auto& url = *static_cast<QkURLRef>(other);
  if (isFileURL() != url.isFileURL() || url.isFileReferenceURL()) return false;
  return isFileURL() ? path()->isEqualToString(*url.path()) : description() == url.description();
}

size_t QkURL::hash() const {
  return path()->hash();
}

std::string QkURL::description() const {
  std::string text = "file://" + EncodedURLPath(path()->utf8());
  if (fIsDirectory && text.back() != '/') text.push_back('/');
  return text;
}

TRef<ZvObject*> QkURL::copy() const {
  return const_cast<QkURL*>(this);
}
