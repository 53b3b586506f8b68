// What the values of some properties mean. PropertyCodes.h has the type of each.
#pragma once

#include "tamsket/Core.h"

// -- Any property

// The date of an item that has none, or whose date is not known.
static const QkAbsoluteTime kMissingDate = -63114076800.0;  // 0001-01-01

// Sizes, counts and space.
VK_CONSTANT(int64_t, kSizeUnknown, -1);      // nobody has asked the disk yet
VK_CONSTANT(int64_t, kSizeUnavailable, -2);  // it was asked for and cannot be had

// -- prUserAccess: the bits say what the user may do

VK_CONSTANT(int16_t, kUserMaySearch, 0x1);  // reach the items of a folder, run a program
VK_CONSTANT(int16_t, kUserMayWrite, 0x2);
VK_CONSTANT(int16_t, kUserMayRead, 0x4);

// -- prLabel

VK_CONSTANT(int16_t, kLabelNone, 0);
VK_CONSTANT(int16_t, kLabelGray, 1);
VK_CONSTANT(int16_t, kLabelGreen, 2);
VK_CONSTANT(int16_t, kLabelPurple, 3);
VK_CONSTANT(int16_t, kLabelBlue, 4);
VK_CONSTANT(int16_t, kLabelYellow, 5);
VK_CONSTANT(int16_t, kLabelRed, 6);
VK_CONSTANT(int16_t, kLabelOrange, 7);

// -- prVolumeFormat

VK_ENUM(VolumeFormat){
    kVolumeFormatNone = 0,    // of a virtual item
    kVolumeFormatNative = 3,  // ext4, Btrfs, XFS and all others that are not in this list
    kVolumeFormatNFS = 5,         kVolumeFormatFAT = 8,
    kVolumeFormatCompactDisc = 9,  // ISO 9660
    kVolumeFormatNTFS = 18,       kVolumeFormatExFAT = 21, kVolumeFormatSMB = 22,
};

// -- prNetworkConnectionState: to a server or a share

VK_ENUM(NetworkConnectionState){
    kNetworkNotConnected = 0,
    kNetworkConnected = 1,
};

// -- prUbiquityStatus: the bits say how an item and its copy in the cloud stand to each other

#ifdef __cplusplus
enum NodeCloudStatus : uint32_t {};
#define VK_CLOUD(name, bits) constexpr NodeCloudStatus name = NodeCloudStatus(bits)
#else
typedef uint32_t NodeCloudStatus;
#define VK_CLOUD(name, bits) static const NodeCloudStatus name = bits
#endif

VK_CLOUD(kCloudNothingToShow, 0);
VK_CLOUD(kCloudNotDownloaded, 0x1);  // not all of the contents are here
VK_CLOUD(kCloudUploading, 0x2);
VK_CLOUD(kCloudDownloading, 0x8);
VK_CLOUD(kCloudHasError, 0x10);
VK_CLOUD(kCloudDoesNotSync, 0x20);
VK_CLOUD(kCloudSharedWithMe, 0x80);
VK_CLOUD(kCloudSharedByMe, 0x100);
VK_CLOUD(kCloudWaitingToUpload, 0x200);
VK_CLOUD(kCloudWaitingToDownload, 0x400);
VK_CLOUD(kCloudOutOfSpace, 0x800);
VK_CLOUD(kCloudTransferring, 0x1000);
VK_CLOUD(kCloudWaitingToUpdate, 0x2000);
VK_CLOUD(kCloudUnknown, 0x80000000u);  // nobody has asked yet

#undef VK_CLOUD

// -- prWayfenFlags

VK_CONSTANT(uint16_t, kWayfenLabelMask, 0x000E);  // the label, times 2
VK_CONSTANT(uint16_t, kWayfenIsInited, 0x0100);   // a file browser has given it a location
VK_CONSTANT(uint16_t, kWayfenHasCustomIcon, 0x0400);
VK_CONSTANT(uint16_t, kWayfenIsStationery, 0x0800);
VK_CONSTANT(uint16_t, kWayfenIsPackage, 0x2000);
VK_CONSTANT(uint16_t, kWayfenIsInvisible, 0x4000);
VK_CONSTANT(uint16_t, kWayfenIsAlias, 0x8000);
