// What a deep walk needs of the copy or sizing that it serves.
#pragma once

#include <cstdint>
#include <memory>

class TQkURLInfo;

// The clones that were met, by the identifier of the data that they share.
class ICloneCache {
 public:
  virtual ~ICloneCache() = default;
  virtual bool HasCloneID(uint64_t identifier) const = 0;
  virtual void RecordClone(uint64_t identifier, const std::shared_ptr<TQkURLInfo>& item) = 0;
  virtual void RemoveAll() = 0;
};

// One reservation for each open folder of a package.
class IReservationStack {
 public:
  enum class Claim { None, CoordinatedRead };  // which needs a coordinator, else it is none

  virtual ~IReservationStack() = default;
  // Returns a status; after a failure nothing was pushed. The folder becomes the one to read: its
  // provider may have put a new one in its place while it brought the contents.
  virtual int32_t Push(std::shared_ptr<TQkURLInfo>& folder, Claim claim) = 0;
  virtual void Pop() = 0;
  virtual void RemoveAll() = 0;
};
