#include "platform/sources/ProviderDomain.h"

#include <atomic>
#include <memory>
#include <mutex>

#include "platform/sources/ProviderItem.h"
#include "platform/sources/Registration.h"
#include "platform/sources/Replies.h"

namespace {

using List = YBProviderDomain::List;

// The last list of domains. A notice only marks it as outdated, and the next look-up asks the
// source: so the source is never called from inside its own notice, and no look-up that begins
// after a notice gets the list from before it.
class DomainList {
 public:
  static DomainList& shared() {
    static auto& list = *new DomainList(RegisteredSources().fileProviders.get());
    return list;
  }

  void MarkOutdated() { ++fWanted; }

  std::shared_ptr<const List> Current() {
    const uint64_t wanted = fWanted;
    std::unique_lock guard(fLock);
    if (!fSource || fLoaded >= wanted) return fList;
    guard.unlock();

    // A source that fails has not lost its domains: the last list stands until the next look-up.
    std::shared_ptr<const List> fresh = AskSource([&] { return Load(); });

    guard.lock();
    if (fresh && wanted > fLoaded) {
      fLoaded = wanted;
      fList = std::move(fresh);
    }
    return fList;
  }

 private:
  explicit DomainList(tamsket::IFileProviders* source) : fSource(source) {
    if (fSource) fWatch = AskSource([&] { return fSource->Watch([this] { MarkOutdated(); }); });
  }

  std::shared_ptr<const List> Load() const {
    auto list = std::make_shared<List>();
    for (tamsket::Domain& domain : fSource->Domains())
      list->push_back(YBProviderDomain::with(std::move(domain)));
    return list;
  }

  tamsket::IFileProviders* const fSource;  // may be null
  tamsket::Token fWatch;
  std::atomic<uint64_t> fWanted = 1;  // grows with every notice

  std::mutex fLock;
  uint64_t fLoaded = 0;  // what fWanted was when the list was asked for; guarded by fLock
  std::shared_ptr<const List> fList = std::make_shared<List>();  // guarded by fLock
};

TRef<YBProviderDomain*> FirstDomain(const auto& matches) {
  const std::shared_ptr<const List> domains = DomainList::shared().Current();
  for (const TRef<YBProviderDomain*>& domain : *domains) {
    if (matches(domain->value())) return domain;
  }
  return nullptr;
}

TRef<YBProviderDomain*> DomainNamed(std::string_view identifier) {
  return FirstDomain(
      [&](const tamsket::Domain& domain) { return domain.identifier == identifier; });
}

TRef<YBProviderDomain*> DomainAround(QkURLRef url) {
  const std::shared_ptr<const List> domains = DomainList::shared().Current();
  const std::optional<tamsket::Path> path = domains->empty() ? std::nullopt : PathForSource(url);
  if (!path) return nullptr;
  TRef<YBProviderDomain*> deepest;
  size_t length = 0;
  for (const TRef<YBProviderDomain*>& domain : *domains) {
    for (const tamsket::Path& storage : domain->value().storagePaths) {
      if (storage.size() <= length || !IsAtOrBelow(*path, storage)) continue;
      deepest = domain;
      length = storage.size();
    }
  }
  return deepest;
}

TRef<YBProviderDomain*> OrError(TRef<YBProviderDomain*> domain, TRef<QkErrorRef>* error) {
  if (error) {
    *error = nullptr;
    if (!domain) *error = ZvError::with(ZvBaylineErrorDomain, tamsket::Failure::kProviderNotFound);
  }
  return domain;
}

TRef<ZvString*> IdentifierOf(const TRef<YBProviderDomain*>& domain) {
  return domain ? domain->identifier() : nullptr;
}

}  // namespace

TRef<YBProviderDomain*> YBProviderDomain::with(tamsket::Domain domain) {
  return TAutoRef(new YBProviderDomain(std::move(domain)));
}

List YBProviderDomain::allDomains() {
  return *DomainList::shared().Current();
}

TRef<YBProviderDomain*> YBProviderDomain::providerDomainForURL(QkURLRef url,
                                                               TRef<QkErrorRef>* error) {
  return OrError(DomainAround(url), error);
}

TRef<YBProviderDomain*> YBProviderDomain::providerDomainForItem(const YBItem* item,
                                                                TRef<QkErrorRef>* error) {
  return OrError(item ? DomainNamed(item->value().domain) : nullptr, error);
}

TRef<YBProviderDomain*> YBProviderDomain::providerDomainWithID(QkStringRef identifier,
                                                               TRef<QkErrorRef>* error) {
  return OrError(identifier ? DomainNamed(identifier->utf8()) : nullptr, error);
}

TRef<ZvString*> YBProviderDomain::mainOstrelDriveDomainID() {
  return IdentifierOf(FirstDomain(
      [](const tamsket::Domain& domain) { return domain.isCloudDrive && domain.isMain; }));
}

TRef<ZvString*> YBProviderDomain::dataSeparatedOstrelDriveDomainID() {
  return IdentifierOf(FirstDomain(
      [](const tamsket::Domain& domain) { return domain.isCloudDrive && domain.isDataSeparated; }));
}

tamsket::Token YBProviderDomain::beginMonitoringProviderDomainChanges(
    std::function<void(List)> handler) {
  const auto watch = [](const tamsket::Notice& notice) {
    const auto& source = RegisteredSources().fileProviders;
    notice();  // held back until this returns
    return source ? source->Watch(notice) : nullptr;
  };
  return RelayNotices(watch, [handler = std::move(handler)] {
    // The source may have told this watch before that of the shared list.
    DomainList::shared().MarkOutdated();
    handler(allDomains());
  });
}

TRef<ZvArray*> YBProviderDomain::storageURLs() const {
  std::vector<TRef<ZvObject*>> urls;
  for (const tamsket::Path& path : value().storagePaths) {
    const TRef<ZvURL*> url = URLFrom(path, /*isDirectory=*/true);
    // Without a root, a detached root must not move up into its place.
    if (!url && urls.empty()) break;
    if (url) urls.emplace_back(url);
  }
  return ZvArray::with(std::move(urls));
}

TRef<ZvURL*> YBProviderDomain::rootURL() const {
  const std::vector<tamsket::Path>& paths = value().storagePaths;
  return paths.empty() ? nullptr : URLFrom(paths.front(), /*isDirectory=*/true);
}

TRef<ZvURL*> YBProviderDomain::extensionBundleURL() const {
  return URLFrom(value().bundlePath, /*isDirectory=*/true);
}

std::string YBProviderDomain::description() const {
  return DescriptionByDigest("YBProviderDomain", value().identifier);
}

TRef<ZvObject*> YBProviderDomain::valueForKey(std::string_view key) const {
  if (key == "identifier") return identifier();
  if (key == "name") return domainFullDisplayName();
  if (key == "URL") return rootURL();
  return nullptr;
}

bool YBURLMightBeInBayline(QkURLRef url) {
  return DomainAround(url) != nullptr;
}

bool YBIsStratafileWithYBFSEnabled() {
  const auto& source = RegisteredSources().fileProviders;
  static const bool serves = source && AskSource([&] { return source->ServesCloudDrive(); });
  return serves;
}
