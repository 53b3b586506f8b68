// Scopes that keep the resource file of an item open: icons, clippings and version texts are
// resources. A scope belongs to one thread.
#pragma once

#include <cstdint>
#include <memory>

#include "platform/formats/ResourceFile.h"

// What the scopes need of a file information record.
class IForkOwner {
 public:
  virtual ~IForkOwner() = default;
  virtual bool IsSymbolicLink() const = 0;
  // The resource file in one of the item's forks. Returns a status.
  virtual int32_t OpenResourceFork(Files::Access access, std::unique_ptr<ResourceFile>& file,
                                   ResourceFile::Fork fork) const = 0;
};

// For writing. What was changed reaches the disk when the scope closes; only Close tells whether it
// did.
class StOpenResourceFork {
 public:
  StOpenResourceFork(const IForkOwner& item, Files::Access access)
      : fStatus(item.OpenResourceFork(access, fFile, ResourceFile::Fork::Resource)) {}
  ~StOpenResourceFork() { Close(); }
  StOpenResourceFork(const StOpenResourceFork&) = delete;
  StOpenResourceFork& operator=(const StOpenResourceFork&) = delete;

  bool Opened() const { return fFile != nullptr; }
  int32_t OpenStatus() const { return fStatus; }

  // In place of the one that has the same type and identifier.
  int32_t AddResource(uint32_t type, int16_t identifier, QkDataRef data) const;
  // 0 when the fork is not open.
  int32_t RemoveExistingResource(uint32_t type, int16_t identifier);
  int32_t Close();

 private:
  std::unique_ptr<ResourceFile> fFile;
  const int32_t fStatus;
};

// For reading. Never opens the fork of a symbolic link.
class StOpenResourceForkReadOnly {
 public:
  StOpenResourceForkReadOnly(const IForkOwner& item, ResourceFile::Fork fork);

  bool Opened() const { return fFile != nullptr; }
  // Null when there is no such resource.
  QkDataRef GetResource(uint32_t type, int16_t identifier) const {
    return fFile ? fFile->resource(type, identifier) : nullptr;
  }

 private:
  std::unique_ptr<ResourceFile> fFile;
};
