// The privileged helper program, as far as records use it: they ask it for a change that the user
// was refused. Without a helper the refusal stands.
#pragma once

#include <atomic>
#include <cstdint>
#include <memory>

#include "foundation/String.h"
#include "platform/items/URL.h"
#include "platform/objects/Collections.h"
#include "tamsket/Status.h"

// What more rights may help against.
inline bool IsRefusal(int32_t status) {
  return status == kStatusNotPermitted || status == kStatusAccessDenied;
}

// One connection, for one thread. Every call returns a status.
class IHelper {
 public:
  virtual ~IHelper() = default;

  // Both start the program, and come before any other call. After a refusal it may ask the user for
  // more rights; ConnectAsUser is for what must do without, unless the call asks for them itself.
  virtual int32_t Connect() = 0;
  virtual int32_t ConnectAsUser() = 0;

  // These two make an item in a folder, and give its path. The name is as it is to stand on the
  // disk.
  virtual int32_t CreateFolder(const TString& folder, const TString& name, TString& path) = 0;
  virtual int32_t CreateAlias(const TString& folder, const TString& name, const TString& target,
                              TString& path) = 0;
  virtual int32_t DeletePath(const TString& path, bool deleteLocked, bool deleteBusy) = 0;
  // The name is as it is to stand on the disk.
  virtual int32_t RenamePath(const TString& path, const TString& name, bool setExtensionHidden,
                             bool extensionHidden) = 0;
  virtual int32_t SetLabel(QkURLRef url, const TString& path, int16_t label) = 0;
  virtual int32_t SetAppCategories(const TString& path, QkArrayRef categories) = 0;
  virtual int32_t CreateIconFile(const TString& folder, bool isVolume) = 0;
  virtual int32_t RemoveIconFile(const TString& folder, const TString& iconFile) = 0;
  virtual int32_t RepairTrash(const TString& path) = 0;  // gives it back to the user
  // Deletes what was put into a trash folder before the date.
  virtual int32_t RemoveTrashItemsOlderThanDate(const TString& trash, QkAbsoluteTime date) = 0;
  // Deletes what a copy that was interrupted has left, and will not go on with.
  virtual int32_t AbortResumableCopy(const TString& path, bool authenticated) = 0;
};

using HelperMaker = std::unique_ptr<IHelper> (*)(bool elevated);

// Set when the library opens.
inline std::atomic<HelperMaker> gHelperMaker = nullptr;

// Null when there is no helper.
inline std::unique_ptr<IHelper> MakeHelper(bool elevated) {
  const HelperMaker make = gHelperMaker;
  return make ? make(elevated) : nullptr;
}
