// All that an open item has in extended attributes, as its copy takes it along.
#pragma once

#include <functional>
#include <string>
#include <string_view>
#include <vector>

#include "platform/files/FileSecurity.h"
#include "platform/files/ItemMarks.h"

struct CarriedAttributes {
  struct Attribute {
    std::string name;  // as FileAttributes.h has it
    std::vector<uint8_t> value;
  };

  std::vector<Attribute> attributes;
  ItemMarks marks;
  // Empty when the item has none.
  PosixAccessList accessList;
  PosixAccessList defaultAccessList;  // what a folder gives to new items
};

namespace Files {

// Reads each attribute that `isWanted`. A volume without attributes is no error.
ErrorNumber ReadCarriedAttributes(int item, const std::function<bool(std::string_view)>& isWanted,
                                  CarriedAttributes& carried);

// Whether the volume of an open folder has attributes at all.
bool KeepsAttributes(int folder);

// Whether an open folder gives new items an access list.
bool HasDefaultAccessList(int folder);

// Has the folder give this access list to new items, or none.
ErrorNumber WriteDefaultAccessList(int folder, const PosixAccessList& list);

}  // namespace Files
