/*
 * Turns what the cloud drive source reports into account and container objects. Questions about
 * accounts go through Accounts, which also starts the watch for changes on its first use with a
 * source. The main account is chosen from that list, and its containers fill the dictionary by
 * identifier. Each call asks the source anew, as nothing is cached here.
 */
#include "platform/sources/CloudAccounts.h"

#include "platform/sources/Registration.h"
#include "platform/sources/Replies.h"
#include "platform/threads/NotificationCenter.h"

namespace {

// Posts both names for any notice, so observers cannot tell from them which of the two lists
// changed.
void PostChanges() {
  for (QkStringRef name :
       {QXContainerListDidChangeNotification, QXAccountTokenDidChangeNotification})
    QkNotificationCenter::local().post(name, nullptr, nullptr);
}

std::vector<tamsket::Account> Accounts() {
  tamsket::ICloudDrive* const source = RegisteredSources().cloudDrive.get();
  if (!source) return {};
  // Set up once, even with several threads. It stands after the test for a source, so that a call
  // without one does not use up the only initialisation. The token is never deleted, so no
  // destructor ends the watch at exit. Watching begins before the accounts are read, so that a
  // change in between is still noticed.
  [[gnu::used]] static const auto& watch = *new tamsket::Token(RelayNotices(
      [&](tamsket::Notice notice) { return source->Watch(std::move(notice)); }, PostChanges));
  return AskSource([&] { return source->Accounts(); });
}

}  // namespace

TRef<QXContainer*> QXContainer::with(tamsket::Container container) {
  return TAutoRef(new QXContainer(std::move(container)));
}

TRef<ZvDictionary*> QXContainer::allContainersByContainerID() {
  QkDictionary::Map containers;
  // Without a main account the dictionary is empty, not null.
  if (const TRef<QXAccountDescriptor*> account = QXAccountDescriptor::mainAccountDescriptor()) {
    for (const tamsket::Container& container : account->value().containers)
      containers.emplace(Text(container.identifier), with(container));
  }
  return ZvDictionary::with(std::move(containers));
}

std::vector<TRef<QXContainer*>> QXContainer::documentsContainersInBackupHomeAtURL(QkURLRef home) {
  const auto& source = RegisteredSources().cloudDrive;
  const std::optional<tamsket::Path> path = PathForSource(home);
  // An empty list stands for a missing source, for a URL without a usable path and for a backup
  // without containers alike.
  if (!source || !path) return {};
  std::vector<TRef<QXContainer*>> containers;
  for (tamsket::Container& container : AskSource([&] { return source->ContainersInBackup(*path); }))
    containers.push_back(with(std::move(container)));
  return containers;
}

std::string QXContainer::description() const {
  return DescriptionByDigest("QXContainer", value().identifier);
}

// An unknown key gives null.
TRef<ZvObject*> QXContainer::valueForKey(std::string_view key) const {
  if (key == "identifier") return identifier();
  if (key == "name") return localizedName();
  if (key == "URL") return documentsURL();
  return nullptr;
}

TRef<QXAccountDescriptor*> QXAccountDescriptor::with(tamsket::Account account) {
  return TAutoRef(new QXAccountDescriptor(std::move(account)));
}

std::vector<TRef<QXAccountDescriptor*>> QXAccountDescriptor::allLoggedInAccountDescriptors() {
  std::vector<TRef<QXAccountDescriptor*>> accounts;
  for (tamsket::Account& account : Accounts()) accounts.push_back(with(std::move(account)));
  return accounts;
}

TRef<QXAccountDescriptor*> QXAccountDescriptor::mainAccountDescriptor() {
  // Goes by the order of the source: if the first account is data-separated and the next two are
  // not, the second is returned.
  for (tamsket::Account& account : Accounts()) {
    if (!account.isDataSeparated) return with(std::move(account));
  }
  return nullptr;
}

std::string QXAccountDescriptor::description() const {
  return DescriptionByDigest("QXAccountDescriptor", value().identifier);
}

void QXDaemonConnectionInvalidate() {
  const auto& source = RegisteredSources().cloudDrive;
  if (!source) return;
  // The result is dropped. Done only gives the lambda something to return.
  AskSource([&] {
    source->Idle();
    return tamsket::Done();
  });
}
