/*
 * Fetches provider items asynchronously, and for waiting callers, with a time limit on each
 * question. The public fetches resolve a URL or identifier to a domain and end in Fetch, which
 * fails at once for a silent domain and otherwise asks the source through a PendingFetch. The
 * source's answer and the timer then compete for the one completion. A time-out marks the domain
 * in the shared SilentDomains, and an answer clears it. Collections are made from a key alone,
 * without asking the source for items.
 */
#include "platform/sources/ItemManager.h"

#include <cerrno>
#include <map>
#include <memory>
#include <mutex>

#include "platform/sources/Registration.h"
#include "platform/threads/Dispatch.h"

namespace {

using tamsket::Failure;
using CollectionKind = tamsket::CollectionKey::Kind;

constexpr std::chrono::seconds kSilenceLasts(30);

TRef<QkErrorRef> TimeOutError() {
  return ErrorFrom(Failure{Failure::Kind::Posix, ETIMEDOUT});
}

// The domains whose source has let a fetch time out.
class SilentDomains {
 public:
  static SilentDomains& shared() {
    // Never destroyed, so a timer or a late answer that runs while the process exits still finds
    // it.
    static auto& domains = *new SilentDomains;
    return domains;
  }

  bool Has(const std::string& domain) {
    const std::lock_guard guard(fLock);
    const auto found = fUntil.find(domain);
    // An entry that has run out stays in the map but no longer counts. The comparison is strict: a
    // domain added at 0 s is silent at 29 s and is asked again at exactly 30 s.
    return found != fUntil.end() && SteadyNow() < found->second;
  }
  void Add(const std::string& domain) {
    const std::lock_guard guard(fLock);
    fUntil[domain] = SteadyAfter(kSilenceLasts);
  }
  void Remove(const std::string& domain) {
    const std::lock_guard guard(fLock);
    fUntil.erase(domain);
  }

 private:
  std::mutex fLock;
  std::map<std::string, SteadyTime> fUntil;  // guarded by fLock
};

// One question, which ends with the source's answer or with its limit, whichever comes first.
class PendingFetch : public std::enable_shared_from_this<PendingFetch> {
 public:
  PendingFetch(std::string domain, YBItemManager::ItemCompletion completion)
      : fDomain(std::move(domain)), fCompletion(std::move(completion)) {}

  // May run inline within the question, later on another thread, or after the time-out, when the
  // completion is gone.
  void Answer(const std::variant<tamsket::Item, Failure>& answer) {
    const Failure* const failure = std::get_if<Failure>(&answer);
    std::unique_lock guard(fLock);
    // Even a failure such as a missing item shows that the source responds, so it ends the
    // silence; a question that went unanswered does not. This comes before the look at the
    // completion, so that an answer after the time-out counts too.
    if (!failure || *failure != UnansweredFailure()) SilentDomains::shared().Remove(fDomain);
    // Whoever empties the field under the lock, this method or TimeOut, runs the completion; the
    // other finds it empty.
    const YBItemManager::ItemCompletion completion = std::exchange(fCompletion, nullptr);
    const TRef<DispatchTimer*> timer = std::move(fTimer);
    // The completion is foreign code that may take long or begin another fetch, so it runs without
    // the lock.
    guard.unlock();

    // There is no timer when the answer came before EndAt.
    if (timer) timer->cancel();
    if (!completion) return;
    if (failure) return completion(nullptr, ErrorFrom(*failure));
    completion(YBItem::with(std::get<tamsket::Item>(answer)), nullptr);
  }

  void EndAt(SteadyTime deadline) {
    const std::lock_guard guard(fLock);
    // The source may have answered before this call, inline or on another thread. A timer made
    // then would have nothing left to end.
    if (!fCompletion) return;
    // A queue of its own, since a completion may wait for another fetch and so for another timer.
    fTimer = DispatchTimer::make(DispatchQueue::make("Provider fetch limit").get(), deadline,
                                 [self = shared_from_this()] { self->TimeOut(); });
  }

 private:
  void TimeOut() {
    std::unique_lock guard(fLock);
    const YBItemManager::ItemCompletion completion = std::exchange(fCompletion, nullptr);
    if (!completion) return;
    // Done while fLock is held, so that an answer arriving now has to wait and its Remove follows
    // this Add. In the other order the domain would stay silent although its source had just
    // answered.
    SilentDomains::shared().Add(fDomain);
    fTimer = nullptr;
    guard.unlock();
    completion(nullptr, TimeOutError());
  }

  const std::string fDomain;
  std::mutex fLock;                           // taken before that of SilentDomains
  YBItemManager::ItemCompletion fCompletion;  // empty once it has run; guarded by fLock
  TRef<DispatchTimer*> fTimer;                // guarded by fLock
};

// Begins a fetch with a completion that ends the wait.
template <class Result>
TRef<Result*> WaitFor(const auto& fetch, TRef<QkErrorRef>* error) {
  TRef<Result*> result;
  const TRef<DispatchSemaphore*> done = DispatchSemaphore::make(0);
  // The result and the error are written into the waiting caller's frame, which is sound because
  // the completion runs exactly once and the wait has no limit of its own. The semaphore is
  // captured by value, so it outlasts the frame while signal() is still returning.
  fetch([&result, error, done](TRef<Result*> answer, TRef<QkErrorRef> failure) {
    result = std::move(answer);
    if (error) *error = std::move(failure);
    done->signal();
  });
  done->wait();
  return result;
}

}  // namespace

YBItemManager* YBItemManager::defaultManager() {
  // Decided at the first call and kept for the life of the process, null included, so the file
  // providers have to be registered before it.
  static YBItemManager* const manager = RegisteredSources().fileProviders
                                            ? new YBItemManager(*RegisteredSources().fileProviders)
                                            : nullptr;
  return manager;
}

void YBItemManager::Fetch(const std::string& domain, tamsket::ItemKey key,
                          ItemCompletion completion, Limit limit) {
  if (SilentDomains::shared().Has(domain)) return completion(nullptr, TimeOutError());
  // Taken before the source is asked, so time spent inside FetchItem counts: with a limit of 10 s
  // and a call that returns after 4 s, the timer has 6 s left.
  const SteadyTime deadline = SteadyAfter(limit);
  const auto fetch = std::make_shared<PendingFetch>(domain, std::move(completion));
  const auto ask = [&](tamsket::Reply<tamsket::Item> reply) {
    fSource.FetchItem(std::move(key), std::move(reply));
    return nullptr;
  };
  // The reply shares ownership of the fetch, so an answer after the time-out still finds it and
  // can end the domain's silence.
  AskOnce<tamsket::Item>(ask, [fetch](const auto& answer) { fetch->Answer(answer); });
  fetch->EndAt(deadline);
}

void YBItemManager::FetchByID(const tamsket::ItemID& id, bool demandsPath,
                              ItemCompletion completion, Limit limit) {
  TRef<QkErrorRef> error;
  // An unknown domain is answered inline with its error, and the source is not asked.
  if (!YBProviderDomain::providerDomainWithID(ZvString::withFileName(id.domain).get(), &error))
    return completion(nullptr, error);
  Fetch(id.domain, {id, demandsPath}, std::move(completion), limit);
}

void YBItemManager::fetchItemForURL(QkURLRef url, ItemCompletion completion, Limit limit) {
  const TRef<YBProviderDomain*> domain = YBProviderDomain::providerDomainForURL(url);
  const std::optional<tamsket::Path> path = domain ? PathForSource(url) : std::nullopt;
  // A URL outside the domains, or one without a path, is no failure, hence neither item nor error.
  if (!path) return completion(nullptr, nullptr);
  Fetch(domain->value().identifier, {*path}, std::move(completion), limit);
}

void YBItemManager::fetchItemForItemID(const tamsket::ItemID& id, ItemCompletion completion,
                                       Limit limit) {
  FetchByID(id, /*demandsPath=*/false, std::move(completion), limit);
}

void YBItemManager::fetchRootItemForProviderDomain(const YBProviderDomain& domain,
                                                   ItemCompletion completion, Limit limit) {
  fetchItemForItemID({domain.value().identifier, tamsket::kRootItemIdentifier},
                     std::move(completion), limit);
}

void YBItemManager::fetchURLForItem(const YBItem& item, bool creatingPlaceholderIfMissing,
                                    URLCompletion completion, Limit limit) {
  // The item is fetched anew, since the one given may have no path. If the fetched one has none
  // either, the completion gets null for both the URL and the error.
  const auto passURL = [completion = std::move(completion)](const TRef<YBItem*>& fetched,
                                                            TRef<QkErrorRef> error) {
    completion(fetched ? fetched->fileURL() : nullptr, std::move(error));
  };
  FetchByID({item.value().domain, item.value().identifier}, creatingPlaceholderIfMissing, passURL,
            limit);
}

TRef<YBItem*> YBItemManager::itemForURL(QkURLRef url, TRef<QkErrorRef>* error, Limit limit) {
  return WaitFor<YBItem>([&](auto done) { fetchItemForURL(url, done, limit); }, error);
}

TRef<YBItem*> YBItemManager::itemForItemID(const tamsket::ItemID& id, TRef<QkErrorRef>* error) {
  return WaitFor<YBItem>([&](auto done) { fetchItemForItemID(id, done); }, error);
}

TRef<YBItem*> YBItemManager::rootItemForProviderDomain(const YBProviderDomain& domain,
                                                       TRef<QkErrorRef>* error) {
  return WaitFor<YBItem>([&](auto done) { fetchRootItemForProviderDomain(domain, done); }, error);
}

TRef<ZvURL*> YBItemManager::URLForItem(const YBItem& item, bool creatingPlaceholderIfMissing,
                                       TRef<QkErrorRef>* error) {
  return WaitFor<ZvURL>(
      [&](auto done) { fetchURLForItem(item, creatingPlaceholderIfMissing, done); }, error);
}

bool YBItemManager::isTimeOut(QkErrorRef error) {
  // Compared by value with a newly made error, so an ETIMEDOUT that the source itself reports
  // counts as well.
  return error && error->isEqual(TimeOutError().get());
}

uint32_t YBItemManager::eligibleActionsForItems(const std::vector<const YBItem*>& items) const {
  // Starts with all bits and keeps the common ones: 0b0111 and 0b0101 leave 0b0101. An empty list
  // therefore allows every action.
  uint32_t actions = tamsket::Item::kEveryAction;
  for (const YBItem* item : items) actions &= item->value().eligibleActions;
  return actions;
}

TRef<YBItemCollection*> YBItemManager::collectionForFolderItem(const YBItem& folder) const {
  return YBItemCollection::with(
      {CollectionKind::FolderItem, folder.value().domain, folder.value().identifier});
}

TRef<YBItemCollection*> YBItemManager::rootCollectionForProviderDomain(
    const YBProviderDomain& domain) const {
  return YBItemCollection::with({CollectionKind::Root, domain.value().identifier});
}

TRef<YBItemCollection*> YBItemManager::trashCollectionForProviderDomain(
    const YBProviderDomain& domain) const {
  return YBItemCollection::with({CollectionKind::Trash, domain.value().identifier});
}

TRef<YBItemCollection*> YBItemManager::newCollectionWithItemAtURL(QkURLRef url,
                                                                  TRef<QkErrorRef>* error) const {
  // The lookup fills in the error when the URL lies outside the domains.
  const TRef<YBProviderDomain*> domain = YBProviderDomain::providerDomainForURL(url, error);
  const std::optional<tamsket::Path> path = domain ? PathForSource(url) : std::nullopt;
  if (!path) return nullptr;
  return YBItemCollection::with({CollectionKind::FolderPath, domain->value().identifier, *path});
}

TRef<YBItemCollection*> YBItemManager::appLibraryCollectionForProviderDomainID(
    QkStringRef identifier) const {
  if (!identifier) return nullptr;
  // The domain is not looked up, so an unknown identifier also gives a collection.
  return YBItemCollection::with({CollectionKind::Libraries, std::string(identifier->utf8())});
}
