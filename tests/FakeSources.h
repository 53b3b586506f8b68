// Sources that answer from memory. A process has its sources for good, so a test that registers
// them runs in a process of its own:
//
//   WithSources(SourceMode::Providers, [](FakeSources& sources) { sources.providers->Add(...); ...
//   });
//
// Every call may come from any thread. Notices are given inside the call that changes something.
#pragma once

#include <gtest/gtest.h>
#include <sys/xattr.h>

#include <atomic>
#include <cerrno>
#include <functional>
#include <map>
#include <memory>
#include <mutex>
#include <utility>
#include <vector>

#include "platform/sources/Replies.h"
#include "platform/threads/Clock.h"
#include "tamsket/Sources.h"
#include "tests/NewProcess.h"

// A value behind a lock of its own.
template <class T>
class Locked {
 public:
  T Get() const {
    return Use([](const T& value) { return value; });
  }
  void Set(T value) {
    Use([&](T& kept) { std::swap(kept, value); });
  }
  auto Use(const auto& use) const {
    const std::lock_guard guard(fLock);
    return use(fValue);
  }

 private:
  mutable std::mutex fLock;
  mutable T fValue{};
};

// The watches of a source. One ends with its token.
class FakeWatches {
 public:
  tamsket::Token Add(tamsket::Notice notice) {
    auto token = std::make_shared<tamsket::Notice>(std::move(notice));
    fWatches.Use([&](auto& watches) { watches.push_back(token); });
    return token;
  }
  void Notify() const {
    for (const auto& watch : fWatches.Get()) {
      if (const auto notice = watch.lock()) (*notice)();
    }
  }

 private:
  Locked<std::vector<std::weak_ptr<tamsket::Notice>>> fWatches;
};

// A map whose look-ups answer "none".
template <class Value>
class FakeTable : public Locked<std::map<std::string, Value>> {
 public:
  void Put(const std::string& key, Value value) {
    this->Use([&](auto& table) { table.insert_or_assign(key, std::move(value)); });
  }
  bool Remove(const std::string& key) {
    return this->Use([&](auto& table) { return table.erase(key) != 0; });
  }
  std::optional<Value> Find(const std::string& key) const {
    return this->Use([&](const auto& table) {
      const auto found = table.find(key);
      return found == table.end() ? std::optional<Value>() : found->second;
    });
  }
};

inline void MakeDataless(const std::string& path) {
  EXPECT_EQ(setxattr(path.c_str(), tamsket::kDatalessAttribute, "", 0, 0), 0) << path;
}

// While this is set the sources throw, and not even a std::exception.
inline std::atomic<bool> gFakeSourcesThrow = false;

inline void MaybeThrow() {
  if (gFakeSourcesThrow) throw "a faulty source";
}

using FakeMaterializer =
    std::function<tamsket::Token(tamsket::Path, bool deep, tamsket::Reply<tamsket::Done>)>;

using FakePreflight =
    std::function<tamsket::Token(tamsket::Action, std::function<tamsket::Answer(tamsket::Failure)>,
                                 tamsket::Reply<tamsket::Done>)>;

// A download that is never done: the time limit passes while the reply is kept.
inline tamsket::Token OutlastTheLimit(tamsket::Path, bool, tamsket::Reply<tamsket::Done> reply) {
  AdvanceClock(gSourceTimeLimit);
  return std::make_shared<tamsket::Reply<tamsket::Done>>(std::move(reply));
}

class FakeProviders final : public tamsket::IFileProviders {
 public:
  enum class Manner {
    Answers,
    KeepsSilent,  // until AnswerLate
    DropsReplies,
    AnswersTwice,  // the second time with a failure
  };

  explicit FakeProviders(bool servesCloudDrive) : fServesCloudDrive(servesCloudDrive) {}

  void SetDomains(std::vector<tamsket::Domain> domains) {
    fDomains.Set(std::move(domains));
    fWatches.Notify();
  }
  // Replaces the item of the same identifiers.
  void Add(tamsket::Item item) {
    const std::string key = item.domain + "/" + item.identifier;
    fItems.Put(key, std::move(item));
  }
  void AnswerLate() {
    for (auto& [key, reply] : fUnanswered.Use([](auto& all) { return std::exchange(all, {}); }))
      reply(Find(key));
  }

  std::atomic<Manner> manner = Manner::Answers;
  std::atomic<int> fetches = 0;
  FakeTable<tamsket::Path> pathsOnDemand;  // by identifier, for items that have no path
  Locked<FakePreflight> preflight;         // unless a test sets one, all is allowed
  // Unless a test sets one, the dataless attribute is removed at once.
  Locked<FakeMaterializer> materializer;

  bool ServesCloudDrive() override {
    MaybeThrow();
    return fServesCloudDrive;
  }
  std::vector<tamsket::Domain> Domains() override {
    MaybeThrow();
    return fDomains.Get();
  }
  tamsket::Token Watch(tamsket::Notice notice) override {
    MaybeThrow();
    return fWatches.Add(std::move(notice));
  }

  void FetchItem(tamsket::ItemKey key, tamsket::Reply<tamsket::Item> reply) override {
    ++fetches;
    const Manner now = manner;
    if (now == Manner::KeepsSilent)
      fUnanswered.Use([&](auto& all) { all.push_back({key, reply}); });
    MaybeThrow();
    if (now == Manner::Answers || now == Manner::AnswersTwice) reply(Find(key));
    if (now == Manner::AnswersTwice) reply(tamsket::Failure{.code = EIO});
  }
  tamsket::Token WatchItems(tamsket::CollectionKey,
                            tamsket::Reply<tamsket::ItemChanges> reply) override {
    reply(tamsket::Failure{.code = ENOTSUP});
    return nullptr;
  }
  // "decoration of item" for each of the items.
  std::vector<std::string> Labels(tamsket::Decoration decoration,
                                  std::vector<tamsket::Item> items) override {
    MaybeThrow();
    std::vector<std::string> labels;
    for (const auto& item : items)
      labels.push_back(decoration.identifier + " of " + item.identifier);
    return labels;
  }
  tamsket::Token Materialize(tamsket::Path path, bool deep,
                             tamsket::Reply<tamsket::Done> reply) override {
    if (const auto own = materializer.Get()) return own(path, deep, std::move(reply));
    removexattr(path.c_str(), tamsket::kDatalessAttribute);
    reply(tamsket::Done());
    return nullptr;
  }
  tamsket::Token Preflight(tamsket::Action action,
                           std::function<tamsket::Answer(tamsket::Failure)> ask,
                           tamsket::Reply<tamsket::Done> reply) override {
    if (const auto own = preflight.Get()) return own(action, std::move(ask), std::move(reply));
    reply(tamsket::Done());
    return nullptr;
  }

 private:
  std::variant<tamsket::Item, tamsket::Failure> Find(const tamsket::ItemKey& key) const {
    for (auto [name, item] : fItems.Get()) {
      const auto* const path = std::get_if<tamsket::Path>(&key.item);
      const tamsket::ItemID id{item.domain, item.identifier};
      if (path ? item.path != *path : id != std::get<tamsket::ItemID>(key.item)) continue;
      if (key.demandsPath && !item.path) item.path = pathsOnDemand.Find(item.identifier);
      return item;
    }
    return tamsket::Failure{tamsket::Failure::Kind::Provider, tamsket::Failure::kNoSuchItem};
  }

  const bool fServesCloudDrive;
  FakeWatches fWatches;
  Locked<std::vector<tamsket::Domain>> fDomains;
  FakeTable<tamsket::Item> fItems;
  Locked<std::vector<std::pair<tamsket::ItemKey, tamsket::Reply<tamsket::Item>>>> fUnanswered;
};

class FakeCloudDrive final : public tamsket::ICloudDrive {
 public:
  void SetAccounts(std::vector<tamsket::Account> accounts) {
    fAccounts.Set(std::move(accounts));
    fWatches.Notify();
  }

  FakeTable<tamsket::SyncState> states;                // by path
  FakeTable<std::vector<tamsket::Container>> backups;  // by the path of the home folder
  FakeTable<tamsket::Path> moves;  // what MovePlaceholder was asked; it moves nothing
  Locked<std::optional<tamsket::Failure>> moveFailure;
  Locked<FakeMaterializer> materializer;  // unless a test sets one, downloads fail
  std::atomic<int> idleCalls = 0;

  std::vector<tamsket::Account> Accounts() override {
    MaybeThrow();
    return fAccounts.Get();
  }
  tamsket::Token Watch(tamsket::Notice notice) override {
    MaybeThrow();
    return fWatches.Add(std::move(notice));
  }
  std::optional<tamsket::SyncState> StateOf(tamsket::Path path) override {
    MaybeThrow();
    return states.Find(path);
  }
  tamsket::Token WatchFolder(tamsket::Path,
                             tamsket::Reply<std::vector<tamsket::Path>> reply) override {
    reply(tamsket::Failure{.code = ENOTSUP});
    return nullptr;
  }
  tamsket::Token Materialize(tamsket::Path path, bool deep,
                             tamsket::Reply<tamsket::Done> reply) override {
    if (const auto own = materializer.Get()) return own(path, deep, std::move(reply));
    reply(
        tamsket::Failure{tamsket::Failure::Kind::General, tamsket::Failure::kServersNotReachable});
    return nullptr;
  }
  std::optional<tamsket::Failure> MovePlaceholder(tamsket::Path from, tamsket::Path to) override {
    moves.Put(from, to);
    return moveFailure.Get();
  }
  std::vector<tamsket::Container> ContainersInBackup(tamsket::Path home) override {
    MaybeThrow();
    return backups.Find(home).value_or(std::vector<tamsket::Container>());
  }
  void Idle() override {
    MaybeThrow();
    ++idleCalls;
  }

 private:
  FakeWatches fWatches;
  Locked<std::vector<tamsket::Account>> fAccounts;
};

class FakeCollaboration final : public tamsket::ICollaboration {
 public:
  void SetHighlights(std::vector<tamsket::Highlight> highlights) {
    fHighlights.Set(std::move(highlights));
    fWatches.Notify();
  }

  FakeTable<tamsket::Attributes> originators;  // by path; removing what is not there fails

  std::vector<tamsket::Highlight> Highlights() override {
    MaybeThrow();
    return fHighlights.Get();
  }
  std::vector<tamsket::Invitation> Invitations() override { return {}; }
  tamsket::Token Watch(tamsket::Notice notice) override {
    MaybeThrow();
    return fWatches.Add(std::move(notice));
  }
  bool SupportsOriginator(std::string type) override {
    MaybeThrow();
    return type == "application/pdf";
  }
  std::optional<tamsket::Attributes> OriginatorOf(tamsket::Path path) override {
    MaybeThrow();
    return originators.Find(path);
  }
  std::optional<tamsket::Failure> RemoveOriginator(tamsket::Path path) override {
    MaybeThrow();
    if (originators.Remove(path)) return std::nullopt;
    return tamsket::Failure{.code = ENOENT};
  }

 private:
  FakeWatches fWatches;
  Locked<std::vector<tamsket::Highlight>> fHighlights;
};

class FakeApplicationRules final : public tamsket::IApplicationRules {
 public:
  FakeTable<int8_t> policies;  // by path

  int8_t PolicyOf(tamsket::Path path) override {
    MaybeThrow();
    return policies.Find(path).value_or(0);
  }
  tamsket::Token Watch(tamsket::Notice) override {
    MaybeThrow();
    return nullptr;
  }
  int MayChange(Change, tamsket::Path, tamsket::Path) override { return kAllow; }
  std::optional<tamsket::Failure> WillChange(Change, tamsket::Path, tamsket::Path) override {
    return std::nullopt;
  }
};

// Collaborations and rules for applications are there in every mode but None.
enum class SourceMode {
  None,
  Legacy,                   // a cloud drive, and no providers
  LegacyAndProviders,       // both, and the cloud drive is no provider's
  Providers,                // no cloud drive
  ProvidersWithCloudDrive,  // both, and the cloud drive is a provider's
};

struct FakeSources {
  explicit FakeSources(SourceMode mode) {
    if (mode == SourceMode::None) return;
    if (mode != SourceMode::Legacy)
      providers = std::make_shared<FakeProviders>(mode == SourceMode::ProvidersWithCloudDrive);
    if (mode != SourceMode::Providers) cloudDrive = std::make_shared<FakeCloudDrive>();
    collaboration = std::make_shared<FakeCollaboration>();
    rules = std::make_shared<FakeApplicationRules>();
  }

  bool Register() const {
    return VKSetSources({providers, cloudDrive, nullptr, collaboration, rules});
  }

  std::shared_ptr<FakeProviders> providers;
  std::shared_ptr<FakeCloudDrive> cloudDrive;
  std::shared_ptr<FakeCollaboration> collaboration;
  std::shared_ptr<FakeApplicationRules> rules;
};

// Runs the steps in a new process that has these sources. The test and its fixture must not have
// made a record before, since that asks for the sources. The process ends without destroying the
// fixture, so make temporary folders inside the steps.
inline void WithSources(SourceMode mode, const std::function<void(FakeSources&)>& steps) {
  InNewProcess([&] {
    FakeSources sources(mode);
    ASSERT_TRUE(sources.Register()) << "the library has already asked for its sources";
    steps(sources);
  });
}
