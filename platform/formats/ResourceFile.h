// Resource files: blocks of bytes, each under a type and an identifier, that a fork of a file
// holds. Icons, clippings and version texts are kept so.
//
// A resource file is read when it is opened and written when it is closed, each time as a whole. It
// may come from anywhere: one that is damaged, or that another program wrote in a form of its own,
// does not open and is never overwritten. An open one belongs to one thread at a time.
//
// The fork holds a binary property list: an array of type, identifier, bytes, type, ...
#pragma once

#include <map>
#include <memory>
#include <span>

#include "platform/files/Files.h"
#include "platform/objects/Values.h"

class ResourceFile {
 public:
  enum class Fork : uint8_t { Data, Resource };

  // Gives a file that is there an empty resource file. EEXIST when the fork holds anything.
  static ErrorNumber create(const Files::Place& place, Fork fork);

  // ENOATTR when the fork is empty, EINVAL when it holds anything else.
  static ErrorNumber open(const Files::Place& place, Fork fork, Files::Access access,
                          std::unique_ptr<ResourceFile>& file);

  // Null when there is none.
  QkDataRef resource(uint32_t type, int16_t identifier) const;

  // In place of the one that has the same type and identifier.
  ErrorNumber setResource(uint32_t type, int16_t identifier, QkDataRef data);
  ErrorNumber removeResource(uint32_t type, int16_t identifier);  // ENOATTR when there is none

  // Writes what has changed. Without this call, changes are dropped.
  ErrorNumber close();

 private:
  using Key = std::pair<uint32_t, int16_t>;
  using Resources = std::map<Key, TRef<QkDataRef>>;

  ResourceFile(OpenFile file, Fork fork, bool isWritable)
      : fFile(std::move(file)), fFork(fork), fIsWritable(isWritable) {}
  ErrorNumber Read(std::vector<uint8_t>& bytes) const;
  ErrorNumber Write(std::span<const uint8_t> bytes) const;
  static bool Parse(std::span<const uint8_t> bytes, Resources& resources);
  static TRef<ZvData*> Image(const Resources& resources);

  OpenFile fFile;
  const Fork fFork;
  const bool fIsWritable;
  bool fHasChanged = false;
  Resources fResources;
};
