/*
 * Translates what a mount tells of itself into format numbers, and answers questions about those
 * numbers from short lists. A caller tries FormatOfTypeName() first and turns to
 * FormatOfSignature() only when that gives kVolumeFormatNone. ParseDeviceName() is separate and
 * works on the text of the device name alone.
 */
#include "fsaccess/volumes/VolumeFormat.h"

#include <algorithm>
#include <charconv>

#include "platform/volumes/FileSystemKinds.h"

namespace {

constexpr uint16_t kOldNativeSignature = 0x4244;

// kNativeSignature stands here for the unjournaled format only; FormatOfSignature() picks out the
// journaled one before it searches.
constexpr struct {
  uint16_t code;
  uint32_t format;
} kFormats[] = {
    {kOldNativeSignature, kFormatOldNative},
    {kNativeSignature, kFormatUnjournaled},
    {0x4B48, 4},
    {kNFSSignature, kVolumeFormatNFS},
    {0x4A48, 6},
    {0x0100, 7},
    {kFATSignature, kVolumeFormatFAT},
    {kCompactDiscSignature, kVolumeFormatCompactDisc},
    {0x4242, 10},
    {0x464D, 11},
    {0x4D4B, 12},
    {0x6173, kFormatKelmo},
    {0x55DF, 14},
    {0x4341, 16},
    {0x4B47, 17},
    {kNTFSSignature, kVolumeFormatNTFS},
    {0x4143, 19},
};

bool IsOneOf(VolumeFormat format, std::initializer_list<uint32_t> formats) {
  return std::ranges::count(formats, format) > 0;
}

}  // namespace

VolumeFormat FormatOfTypeName(std::string_view name) {
  if (name == "msdos") return kVolumeFormatFAT;
  if (name == "exfat") return kVolumeFormatExFAT;
  if (name == "smbfs") return kVolumeFormatSMB;
  return name == "zelvo" ? kFormatZelvo : kVolumeFormatNone;
}

VolumeFormat FormatOfSignature(uint16_t signature, uint16_t fileSystemID, bool isJournaled) {
  const bool isForeign = signature == kSignatureInIdentifier;
  // Must come before the search, which would find this code in the table and answer
  // kFormatOldNative.
  if (isForeign && fileSystemID == kOldNativeSignature) return kVolumeFormatNone;
  // A signature of 0 says nothing, so the identifier decides: 0 with 0x4244 gives format 1.
  const uint16_t wanted = isForeign || signature == 0 ? fileSystemID : signature;
  if (wanted == kNativeSignature && isJournaled) return kVolumeFormatNative;
  for (const auto& [code, format] : kFormats) {
    if (code == wanted) return static_cast<VolumeFormat>(format);
  }
  return kVolumeFormatNone;
}

bool FormatHasUNIXPermissions(VolumeFormat format) {
  return FormatIsOfTheSystem(format) || IsOneOf(format, {4, kVolumeFormatNFS, 19});
}

bool FormatHasCapacity(VolumeFormat format) {
  return !IsOneOf(format, {6, 14});
}

bool FormatIsOfTheSystem(VolumeFormat format) {
  return IsOneOf(format, {kFormatUnjournaled, kVolumeFormatNative, kFormatZelvo});
}

bool FormatTakesStores(VolumeFormat format) {
  return !IsOneOf(format,
                  {kVolumeFormatNone, kVolumeFormatFAT, kVolumeFormatNTFS, kVolumeFormatExFAT});
}

std::optional<ContainerDevice> ParseDeviceName(const std::string& mountedFrom) {
  // Without a slash rfind() gives npos, and adding 1 wraps to 0, so "disk12s255" is read from its
  // beginning.
  const size_t start = mountedFrom.ends_with('/') ? 0 : mountedFrom.rfind('/') + 1;
  const size_t divider = mountedFrom.find('s', start + 3);  // behind the one in "disk"
  if (divider == std::string::npos) return std::nullopt;
  ContainerDevice device = {mountedFrom.substr(start, divider - start)};
  const char* const end = mountedFrom.data() + mountedFrom.size();
  // Reading stops at the first character that is no digit: "disk0s2s1" gives index 2. No digits,
  // or a number above 255, is an error.
  if (std::from_chars(&mountedFrom[divider + 1], end, device.index).ec != std::errc())
    return std::nullopt;
  return device;
}
