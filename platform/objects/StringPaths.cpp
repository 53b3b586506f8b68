#include "platform/objects/StringText.h"

namespace {

// The last component, without the slashes behind it. That of "/" is "/".
QkRange LastComponent(const QkString& path) {
  return WithText(path, [](auto text) -> QkRange {
    size_t end = text.size();
    while (end > 1 && text[end - 1] == '/') --end;
    size_t start = end;
    while (start > 0 && text[start - 1] != '/') --start;
    if (start == end && end > 0) start = 0;  // only slashes
    return {start, end - start};
  });
}

}  // namespace

TRef<ZvString*> QkString::lastPathComponent() const {
  return substring(LastComponent(*this));
}

TRef<ZvString*> QkString::deletingLastPathComponent() const {
  size_t end = LastComponent(*this).location;
  while (end > 1 && characterAtIndex(end - 1) == '/') --end;
  const bool isRoot = end == 0 && length() > 0 && characterAtIndex(0) == '/';
  return substring({0, isRoot ? 1 : end});
}

TRef<ZvString*> QkString::pathExtension() const {
  const QkRange name = LastComponent(*this);
  const size_t end = name.location + name.length;
  size_t dot = end;
  while (dot > name.location && characterAtIndex(dot - 1) != '.') --dot;
  if (dot <= name.location + 1) return ZvString::empty();
  return substring({dot, end - dot});
}

std::vector<TRef<ZvString*>> QkString::pathComponents() const {
  std::vector<TRef<ZvString*>> components;
  if (length() > 0 && characterAtIndex(0) == '/') components.emplace_back("/"_qk);
  for (size_t start = 0, end = 0; end <= length(); ++end) {
    if (end < length() && characterAtIndex(end) != '/') continue;
    if (end > start) components.push_back(substring({start, end - start}));
    start = end + 1;
  }
  return components;
}

TRef<ZvString*> ZvString::withPathComponents(const std::vector<TRef<ZvString*>>& components) {
  std::vector<QkStringRef> parts;
  for (const TRef<ZvString*>& component : components) {
    if (!parts.empty() && !parts.back()->hasSuffix(*"/"_qk)) parts.push_back("/"_qk);
    parts.push_back(component.get());
  }
  return joining(parts);
}
