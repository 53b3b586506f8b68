// The name of this computer, and the notice that it may have changed.
#pragma once

#include "platform/files/OpenFile.h"
#include "platform/objects/String.h"
#include "platform/threads/EventThread.h"

TRef<ZvString*> VhDynamicStoreCopyComputerName();

// Calls a block on a queue whenever the name has been set, for as long as it lives. Any thread may
// make and release it.
class VhDynamicStore final : public ZvObject {
 public:
  // Null when the machine gives no notice.
  static TRef<VhDynamicStore*> watchComputerName(DispatchQueue* queue, Block changed);

 private:
  VhDynamicStore(OpenFile file, EventThread::Source source)
      : fFile(std::move(file)), fSource(source) {}
  ~VhDynamicStore() override;

  const OpenFile fFile;
  const EventThread::Source fSource;
};
