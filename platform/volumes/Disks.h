// The disks that volumes lie on, as the kernel describes them in /sys. No disk is woken by asking.
// Any thread may call.
#pragma once

#include <string>
#include <vector>

#include "platform/volumes/MountList.h"

// A whole disk, never a partition of one.
struct Disk {
  std::string name;  // "sda"
  bool isSolidState = false;
  bool isRemovable = false;  // the medium leaves the drive
  bool isInternal = false;
  bool isImage = false;  // a file that plays a disk
};

class Disks {
 public:
  explicit Disks(std::string system = "/sys") : fSystem(std::move(system)) {}

  // The name of the block device that is mounted, "sda1". Empty when the volume has none.
  std::string deviceOf(const Mount& volume) const;

  // Through partitions, encryption and arrays, which may have several.
  std::vector<Disk> of(const Mount& volume) const;

  // The path of the file that plays the disk now. Empty when there is none.
  std::string imageOf(const Disk& disk) const;

  // Whether two volumes have a disk or their file system in common.
  bool areShared(const Mount& a, const Mount& b) const;

 private:
  void addDisksUnder(const std::string& device, std::vector<Disk>& disks) const;

  const std::string fSystem;
};
