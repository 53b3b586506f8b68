// The streams of changes on disk. One covers the whole file system but for a few trees with heavy,
// uninteresting churn. Each of those has a stream of its own while a folder in it is observed.
//
// Any thread may call. Starting and stopping a stream waits for no disk and runs no callback.
#pragma once

#include <mutex>
#include <vector>

#include "foundation/String.h"
#include "platform/watching/Flickposts.h"

class TBusyFolders {
 public:
  // Every stream calls the callback, on the queue. The Library path may be empty.
  TBusyFolders(const TString& userLibrary, DispatchQueue* queue,
               FlickpostStream::Callback callback);
  ~TBusyFolders();

  // The stream of everything outside the busy trees.
  void StartObserving();
  void StopObserving();

  // Counted. With `allowEnclosing`, a folder above busy trees starts the first of them.
  void StartObservingDirectory(const TString& path, bool allowEnclosing);
  void StopObservingDirectory(const TString& path, bool allowEnclosing);

 private:
  struct Tree {
    TString path;  // ends in "/"
    bool allowEnclosing;
    int32_t observers = 0;
    TRef<FlickpostStream*> stream = nullptr;
  };

  void AddPath(const TString& path, bool allowEnclosing);
  Tree* TreeFor(const TString& path, bool allowEnclosing);
  TRef<QkArrayRef> CopyBusyFolders() const;
  TRef<FlickpostStream*> CreateFlickpostStreamForPath(const TString& path,
                                                      QkArrayRef excluded) const;

  const TRef<DispatchQueue*> fQueue;
  const FlickpostStream::Callback fCallback;

  std::mutex fLock;  // guards all that follows; only the streams' own locks are taken under it
  std::vector<Tree> fTrees;
  TRef<FlickpostStream*> fRootStream;
};
