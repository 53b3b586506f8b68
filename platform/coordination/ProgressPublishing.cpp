// Who has published which progress, and who listens. The lists belong to one serial queue, where
// the handlers run too: they need no lock, and every subscriber hears things in their order.
#include <algorithm>
#include <atomic>
#include <unordered_map>
#include <vector>

#include "platform/coordination/Progress.h"
#include "platform/threads/Dispatch.h"

namespace {

// Listens to one folder. What the handler returns for a progress, unless empty, is owed back and
// runs once: when that progress is withdrawn or when the subscriber is removed, whichever comes
// first.
class Subscriber final : public ZvObject {
 public:
  Subscriber(TRef<ZvString*> folder, ZvProgress::PublishingHandler handler)
      : fFolder(std::move(folder)), fHandler(std::move(handler)) {}

  const TRef<ZvString*>& Folder() const { return fFolder; }
  // The removal itself waits its turn on the queue; until then this flag keeps further handler
  // calls from starting. What is already owed still runs.
  void StopListening() { fIsListening = false; }  // from any thread

  void Published(ZvProgress* progress) {
    if (!fIsListening) return;
    if (ZvProgress::Handler owed = fHandler(progress)) fOwed.emplace(progress, std::move(owed));
  }
  void Withdrawn(ZvProgress* progress) {
    // Taken out before the call, so that Removed cannot run it again. The flag is not asked:
    // whoever heard of a progress is owed its end.
    if (auto owed = fOwed.extract(progress)) owed.mapped()();
  }
  void Removed() {
    // The map is emptied before the first handler runs, so a second removal finds nothing owed.
    for (const auto& [progress, handler] : std::exchange(fOwed, {})) handler();
    fHandler = nullptr;
  }

 private:
  const TRef<ZvString*> fFolder;
  std::atomic<bool> fIsListening = true;
  ZvProgress::PublishingHandler fHandler;
  std::unordered_map<ZvProgress*, ZvProgress::Handler> fOwed;
};

class Board {
 public:
  // Runs `work` with the one board, on its queue.
  static void Post(std::function<void(Board&)> work) {
    // Never destroyed, so work still queued while the process exits finds its board.
    static auto& board = *new Board;
    board.fQueue->async([work = std::move(work)] { work(board); });
  }

  void Publish(const TRef<ZvProgress*>& progress, const TRef<ZvString*>& path) {
    // A progress that is already out keeps its first folder; publishing it again does nothing,
    // even if its file has changed.
    if (!fFolderOf.emplace(progress.get(), path).second) return;
    Folder& folder = fFolders[path];
    folder.published.push_back(progress);
    // A handler that publishes or subscribes merely posts more work, so these vectors do not
    // change under the loop.
    for (const auto& subscriber : folder.subscribers) subscriber->Published(progress.get());
  }

  void Withdraw(const TRef<ZvProgress*>& progress) {
    const auto entry = fFolderOf.extract(progress.get());
    if (!entry) return;
    Folder& folder = fFolders[entry.mapped()];
    std::erase(folder.published, progress);
    for (const auto& subscriber : folder.subscribers) subscriber->Withdrawn(progress.get());
    ForgetIfUnused(entry.mapped());
  }

  void Add(const TRef<Subscriber*>& subscriber) {
    Folder& folder = fFolders[subscriber->Folder()];
    folder.subscribers.push_back(subscriber);
    // A late subscriber catches up on what is already out, in the order of publishing.
    for (const auto& progress : folder.published) subscriber->Published(progress.get());
  }

  void Remove(const TRef<Subscriber*>& subscriber) {
    std::erase(fFolders[subscriber->Folder()].subscribers, subscriber);
    subscriber->Removed();
    ForgetIfUnused(subscriber->Folder());
  }

 private:
  struct Folder {
    std::vector<TRef<ZvProgress*>> published;
    std::vector<TRef<Subscriber*>> subscribers;
  };

  void ForgetIfUnused(const TRef<ZvString*>& path) {
    // The lookup in Remove makes an empty entry when a subscriber is removed twice; that one goes
    // here as well.
    const Folder& folder = fFolders[path];
    if (folder.published.empty() && folder.subscribers.empty()) fFolders.erase(path);
  }

  const TRef<DispatchQueue*> fQueue = DispatchQueue::make("Published progress");
  std::unordered_map<TRef<ZvString*>, Folder, ObjectHash, ObjectEqual> fFolders;
  // Plain pointers will do as keys: the folder's `published` holds a reference for as long as the
  // entry exists.
  std::unordered_map<ZvProgress*, TRef<ZvString*>> fFolderOf;
};

// Null when the progress names no file.
TRef<ZvString*> FolderOfFile(const QkDictionary& userInfo) {
  // The first key whose URL has a path wins: "/work/a" gives "/work".
  for (QkStringRef key : {ZvProgressFileURLKey, ZvProgressPhysicalFileURLKey}) {
    const ZvObject* url = userInfo.objectForKey(key);
    if (!url || url->typeID() != kQkTypeURL) continue;
    if (const TRef<ZvString*> path = FileSystemPathOf(static_cast<QkURLRef>(url)))
      return path->deletingLastPathComponent();
  }
  return nullptr;
}

}  // namespace

void ZvProgress::publish() {
  if (const TRef<ZvString*> folder = FolderOfFile(*userInfo()))
    Board::Post([self = TRef(this), folder](Board& board) { board.Publish(self, folder); });
}

void ZvProgress::unpublish() {
  Board::Post([self = TRef(this)](Board& board) { board.Withdraw(self); });
}

TRef<ZvObject*> ZvProgress::addSubscriberForFileURL(QkURLRef folder, PublishingHandler handler) {
  TRef<ZvString*> path = FileSystemPathOf(folder);
  if (!path) return nullptr;
  const TRef<Subscriber*> subscriber =
      TAutoRef<Subscriber*>(new Subscriber(std::move(path), std::move(handler)));
  Board::Post([subscriber](Board& board) { board.Add(subscriber); });
  return subscriber;
}

void ZvProgress::removeSubscriber(ZvObject* object) {
  if (!object) return;
  // Must be what addSubscriberForFileURL returned, as the cast checks nothing.
  const TRef<Subscriber*> subscriber = static_cast<Subscriber*>(object);
  subscriber->StopListening();
  Board::Post([subscriber](Board& board) { board.Remove(subscriber); });
}
