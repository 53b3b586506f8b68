// The formats of volumes, by the numbers that clients know, and how one is recognised.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

#include "tamsket/PropertyValues.h"

// Clients know these and those of PropertyValues.h. No volume on Linux has one of them, nor one of
// the old formats without a name, which only their signatures tell apart.
inline constexpr VolumeFormat kFormatOldNative{1};
inline constexpr VolumeFormat kFormatUnjournaled{2};
inline constexpr VolumeFormat kFormatKelmo{13};
inline constexpr VolumeFormat kFormatZelvo{20};

// Both give kVolumeFormatNone for what they do not know. The name decides first.
VolumeFormat FormatOfTypeName(std::string_view name);
VolumeFormat FormatOfSignature(uint16_t signature, uint16_t fileSystemID, bool isJournaled);

bool FormatHasUNIXPermissions(VolumeFormat format);
bool FormatHasCapacity(VolumeFormat format);
// Whether a system may be installed on it, and the owners of its items be ignored.
bool FormatIsOfTheSystem(VolumeFormat format);
// Whether a local volume gets store files, which other systems would show to their users.
bool FormatTakesStores(VolumeFormat format);

// A volume of a container: "/dev/disk3s1" is volume 1 of "disk3".
struct ContainerDevice {
  std::string container;
  uint8_t index = 0;
  friend bool operator==(const ContainerDevice&, const ContainerDevice&) = default;
};
std::optional<ContainerDevice> ParseDeviceName(const std::string& mountedFrom);
