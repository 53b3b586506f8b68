/*
 * Builds a name from the old base, a space, the local time to the millisecond and the extension,
 * and shortens only the base when that is too long. The callback for the namer does so with the
 * current time and turns an empty result into a bad name.
 */
#include "copyengine/TrashName.h"

#include <cstdio>
#include <ctime>

namespace {

constexpr size_t kLongestName = 255;  // in bytes, on nearly every volume

std::string TimeOfDay(std::chrono::system_clock::time_point time) {
  using namespace std::chrono;
  // Rounding down keeps the rest between 0 and 999 milliseconds, even for times before 1970.
  const auto second = floor<seconds>(time);
  const std::time_t count = system_clock::to_time_t(second);
  std::tm parts;
  if (!localtime_r(&count, &parts)) return "--";
  char text[64];
  std::snprintf(text, sizeof text, "%02d-%02d-%02d-%03d", parts.tm_hour, parts.tm_min, parts.tm_sec,
                static_cast<int>(floor<milliseconds>(time - second).count()));
  return text;
}

}  // namespace

TString NameWithTime(const TString& name, const TString& suffix,
                     std::chrono::system_clock::time_point time) {
  const TString tail = TString(" " + TimeOfDay(time)) + suffix;
  TString base = name.StripExtension(suffix);
  // Measured in UTF-8 bytes, since the limit is in bytes. If the tail alone fills it, the base
  // runs out and the result is empty.
  while (!base.IsEmpty() && base.Utf8().size() + tail.Utf8().size() > kLongestName)
    base = base.SubString(0, base.Length() - 1);
  return base.IsEmpty() ? base : base + tail;
}

VKStatus MoveToTrashName(QkStringRef name, QkStringRef suffix, NodeClientContext* /*context*/,
                         QkStringRef* newName) {
  if (!newName) return kStatusBadName;
  const TString next = NameWithTime(name, suffix, std::chrono::system_clock::now());
  if (next.IsEmpty()) return kStatusBadName;
  *newName = TRef<QkStringRef>(next.Held()).detach();
  return kStatusOK;
}
