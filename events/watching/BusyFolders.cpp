/*
 * Splits the watching of the disk between one root stream, which leaves the busy trees out, and
 * one stream for each busy tree that is opened on demand. The constructor fixes the list of trees.
 * TreeFor maps a folder to its tree, and the count of observers there decides when that tree's
 * stream is made and closed. All streams share one queue and one callback.
 */
#include "events/watching/BusyFolders.h"

#include <algorithm>
#include <utility>

#include "foundation/Log.h"
#include "foundation/PathName.h"
#include "foundation/Redaction.h"

namespace {

// The first change after a quiet time comes at once, later ones in batches.
constexpr std::chrono::milliseconds kLatency(500);

// Empties the handle as it invalidates the stream, so a second call finds null and does nothing.
void CloseFlickpostStream(TRef<FlickpostStream*>& stream) {
  if (!stream) return;
  if (LogWithVantlogEnabled()) {
    LogMessage(TLogCategory::General, QkLogLevel::Default, "Closing Flickpost Stream %p",
               static_cast<const void*>(stream.get()));
  }
  std::exchange(stream, nullptr)->invalidate();
}

}  // namespace

// The order counts, because TreeFor takes the first tree that fits.
TBusyFolders::TBusyFolders(const TString& userLibrary, DispatchQueue* queue,
                           FlickpostStream::Callback callback)
    : fQueue(queue), fCallback(std::move(callback)) {
  AddPath("/dev/", /*allowEnclosing=*/false);
  AddPath("/private/", /*allowEnclosing=*/true);
  AddPath("/Library/", /*allowEnclosing=*/true);
  AddPath(userLibrary, /*allowEnclosing=*/true);
}

TBusyFolders::~TBusyFolders() {
  CloseFlickpostStream(fRootStream);
  for (Tree& tree : fTrees) CloseFlickpostStream(tree.stream);
}

void TBusyFolders::AddPath(const TString& path, bool allowEnclosing) {
  if (!path.IsEmpty()) fTrees.push_back({.path = path, .allowEnclosing = allowEnclosing});
}

// Not counted, unlike the trees: a second start keeps the running stream, and a single stop ends
// it.
void TBusyFolders::StartObserving() {
  const std::lock_guard guard(fLock);
  if (!fRootStream) fRootStream = CreateFlickpostStreamForPath("/", CopyBusyFolders().get());
}

void TBusyFolders::StopObserving() {
  const std::lock_guard guard(fLock);
  CloseFlickpostStream(fRootStream);
}

// Only the step from 0 to 1 makes a stream, and later observers share it.
void TBusyFolders::StartObservingDirectory(const TString& path, bool allowEnclosing) {
  const std::lock_guard guard(fLock);
  Tree* const tree = TreeFor(path, allowEnclosing);
  if (tree && tree->observers++ == 0)
    tree->stream = CreateFlickpostStreamForPath(tree->path, nullptr);
}

// Needs the same path and flag as the start, or it may count down another tree. A stop at 0 is
// ignored, so the count never goes negative.
void TBusyFolders::StopObservingDirectory(const TString& path, bool allowEnclosing) {
  const std::lock_guard guard(fLock);
  Tree* const tree = TreeFor(path, allowEnclosing);
  if (tree && tree->observers > 0 && --tree->observers == 0) CloseFlickpostStream(tree->stream);
}

// Null for a folder that the root stream covers.
TBusyFolders::Tree* TBusyFolders::TreeFor(const TString& path, bool allowEnclosing) {
  // The separator makes "/Library" match the tree "/Library/", and keeps "/Library2" from matching
  // it.
  const TString folder = ApplySeparatorOptions(kEnsureTrailingSeparator, path);
  // For "/" with allowEnclosing, "/dev/" is passed over since it does not allow enclosing, and
  // "/private/" is the answer.
  const auto tree = std::ranges::find_if(fTrees, [&](const Tree& each) {
    return folder.BeginsWith(each.path) ||
           (allowEnclosing && each.allowEnclosing && each.path.BeginsWith(folder));
  });
  return tree == fTrees.end() ? nullptr : &*tree;
}

TRef<QkArrayRef> TBusyFolders::CopyBusyFolders() const {
  std::vector<TRef<ZvObject*>> paths;
  for (const Tree& tree : fTrees) paths.push_back(tree.path.Held());
  return ZvArray::with(std::move(paths));
}

TRef<FlickpostStream*> TBusyFolders::CreateFlickpostStreamForPath(const TString& path,
                                                                  QkArrayRef excluded) const {
  const TRef<FlickpostStream*> stream =
      FlickpostStream::make(path.Held(), excluded, kLatency, fQueue.get(), fCallback);
  // The root stream is made without a log line.
  if (path != "/"_qk && LogWithVantlogEnabled()) {
    LogMessage(TLogCategory::General, QkLogLevel::Default,
               "Creating Flickpost Stream for %{public}@ = %p", SanitizedPath(path),
               static_cast<const void*>(stream.get()));
  }
  stream->start();
  return stream;
}
