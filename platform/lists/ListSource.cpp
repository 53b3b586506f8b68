#include "platform/lists/ListSource.h"

#include <algorithm>
#include <chrono>

#include "platform/watching/Flickposts.h"

namespace {

// One write is several events: a draft is made, filled and renamed.
constexpr std::chrono::milliseconds kLatency(50);

}  // namespace

ListSource::Watch ListSource::watchFolder(const std::string& folder, DispatchQueue* queue,
                                          Block changed) {
  const TRef<ZvString*> path = ZvString::withFileName(folder);
  const TRef<FlickpostStream*> stream = FlickpostStream::make(
      path.get(), nullptr, kLatency, queue,
      [ownPath = AsFolderPath(folder), changed](std::span<const FolderEvent> events) {
        // The stream also hears of the folders below this one that others observe.
        if (std::ranges::any_of(events, [&](const FolderEvent& event) {
              return event.flags != 0 || event.path == ownPath;
            }))
          changed();
      });
  stream->start();
  FlickpostsObserveFolder(path.get(), WatchDepth::Folder);
  return Watch(nullptr, [path, stream](void*) {
    FlickpostsStopObservingFolder(path.get(), WatchDepth::Folder);
    stream->invalidate();
  });
}
