// Where the contents of one shared file list come from. A list calls its source on one serial
// queue only.
#pragma once

#include <functional>
#include <memory>
#include <string>

#include "platform/lists/ListContents.h"
#include "platform/threads/Dispatch.h"

class ListSource {
 public:
  using Edit = std::function<ErrorNumber(ListContents&)>;
  using Watch = std::shared_ptr<void>;  // dropping it ends the watch

  virtual ~ListSource() = default;

  // Into empty contents.
  virtual ErrorNumber read(ListContents& contents) = 0;
  // Lets the edit change the newest contents and stores them, unless it fails.
  virtual ErrorNumber change(const Edit&) { return kENOTSUP; }
  // Runs the block on the queue whenever the contents may have changed.
  virtual Watch watch(DispatchQueue* queue, Block changed) = 0;

 protected:
  static Watch watchFolder(const std::string& folder, DispatchQueue* queue, Block changed);
};
