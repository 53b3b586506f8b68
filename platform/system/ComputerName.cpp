/*
 * Reads the computer's name and watches the kernel's file for it, whose change event sends the
 * caller's block to its queue.
 */
#include "platform/system/ComputerName.h"

#include <unistd.h>

#include <climits>

#include "platform/files/Files.h"

TRef<ZvString*> VhDynamicStoreCopyComputerName() {
  char name[HOST_NAME_MAX + 1];
  if (gethostname(name, sizeof name) != 0) return ZvString::empty();
  return ZvString::withFileName(name);
}

TRef<VhDynamicStore*> VhDynamicStore::watchComputerName(DispatchQueue* queue, Block changed) {
  OpenFile file;
  if (Files::Open("/proc/sys/kernel/hostname", {}, file) != kNoError) return nullptr;
  const EventThread::Source source = EventThread::shared().add(
      file.descriptor(), EventThread::Event::Changed, queue, std::move(changed));
  if (source == 0) return nullptr;
  return TAutoRef<VhDynamicStore*>(new VhDynamicStore(std::move(file), source));
}

VhDynamicStore::~VhDynamicStore() {
  // Must come before the file closes, which happens after this body; else the event thread would
  // watch a closed descriptor.
  EventThread::shared().cancel(fSource);
}
