// A fixture for tests that copy real files. It acts as a client: it keeps what the copy tells it,
// and answers as the test wants.
#pragma once

#include <functional>
#include <map>
#include <string>
#include <vector>

#include "copyengine/FSCopyOperation.h"
#include "fsaccess/items/ItemTest.h"
#include "tamsket/Status.h"

// Runs one copy or move and returns its status, while callbacks note what the operation reports. A
// test sets the hooks it needs, calls Copy or Move, which both go through Run, and then looks at
// the recorded statuses, errors, flags and target. The callbacks capture nothing and find the
// fixture through the client pointer, which Run passes as this. Hooks stay set from one run to the
// next, but the records are cleared when a run starts.
class CopyTest : public ItemTest {
 protected:
  // -- What the client does

  std::function<bool()> cancel;
  // Its result goes back to the operation as the client's decision about the failed item. While no
  // hook is set, the error itself is returned.
  std::function<VKStatus(const std::string& name, VKStatus error)> answer;
  std::function<_PreProcOperationKind(const std::string& path, QkURLRef* url, QkURLRef* version)>
      resolve;
  std::function<VKStatus(QkURLRef* url)> coordinate;  // when the contents did not arrive

  // -- What it has heard

  struct Status {
    int64_t bytes, visibleItems, items;
    OperationStage stage;
  };
  std::vector<Status> statuses;
  // A later error under the same name overwrites the earlier one, so equal names in two folders
  // leave one entry.
  std::map<std::string, VKStatus> errors;  // by name
  std::map<std::string, uint32_t> flags;   // by the name of the copy

  Ptr target;  // of the last copy

  int32_t Run(_FSOperationKind kind, const std::string& source, const std::string& destination,
              FileOperationMask options = kFSNoOptions, const char* name = nullptr) {
    statuses.clear();
    errors.clear();
    flags.clear();
    // Zeroed first, so that a callback not assigned below is null.
    _NodeOperationCopyCallbacksV5 callbacks = {};
    callbacks.status = [](const void* self, QkURLRef, int64_t bytes, int64_t visible, int64_t items,
                          int64_t, OperationStage stage, void*) {
      Of(self).statuses.push_back({bytes, visible, items, stage});
    };
    callbacks.error = [](const void* self, QkURLRef, QkURLRef, QkURLRef, QkStringRef itsName,
                         VKStatus error, bool, void*) {
      const std::string text(itsName->utf8());
      Of(self).errors[text] = error;
      return Of(self).answer ? Of(self).answer(text, error) : error;
    };
    callbacks.cancel = [](const void* self, void*) { return Of(self).cancel && Of(self).cancel(); };
    callbacks.postprocess = [](const void* self, QkURLRef, QkURLRef to,
                               NodeNodeOperationPostProcResultFlags itsFlags, void*) {
      Of(self).flags[std::string(to->lastPathComponent()->utf8())] = itsFlags;
    };
    // Assigned only with a hook present: calling an empty std::function would throw, and the
    // operation should see no callback at all.
    if (resolve) {
      callbacks.resolveVersion = [](const void* self, QkURLRef from, QkURLRef, QkURLRef* url,
                                    QkURLRef* version, void*) {
        return Of(self).resolve(std::string(from->path()->utf8()), url, version);
      };
    }
    if (coordinate) {
      callbacks.coordinate = [](const void* self, QkURLRef, QkURLRef, QkURLRef* url, void*) {
        return Of(self).coordinate(url);
      };
    }
    TFSCopyOperation operation(this, kind, Item(source),
                               destination.empty() ? nullptr : Item(destination),
                               name ? ZvString::withFileName(name).get() : nullptr, options,
                               callbacks, /*statusInterval=*/0, /*context=*/nullptr);
    const int32_t status = operation.Run();
    // Read after a failed run too, so check the status before relying on it.
    target = operation.Target();
    return status;
  }
  int32_t Copy(const std::string& source, const std::string& destination,
               FileOperationMask options = kFSNoOptions, const char* name = nullptr) {
    return Run(kFSCopy, source, destination, options, name);
  }
  int32_t Move(const std::string& source, const std::string& destination,
               FileOperationMask options = kFSNoOptions, const char* name = nullptr) {
    return Run(kFSMove, source, destination, options, name);
  }

  std::string TextOf(const std::string& name) const {
    // A file that cannot be opened gives an empty string, just as an empty file does.
    std::ifstream file(At(name), std::ios::binary);
    return {std::istreambuf_iterator<char>(file), {}};
  }

 private:
  // Casting away const is allowed because the pointer came from a fixture that is not const.
  static CopyTest& Of(const void* self) { return *static_cast<CopyTest*>(const_cast<void*>(self)); }
};
