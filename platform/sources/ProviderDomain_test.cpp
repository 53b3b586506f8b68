/*
 * Checks the domain look-ups and the change monitor against fake sources that are in place while
 * the callback of WithSources runs. SetDomains swaps the source's list. A look-up made after it
 * must show the new list at once, while the monitor hears of it on a queue and has to be waited
 * for.
 */
#include "platform/sources/ProviderDomain.h"

#include "platform/sources/ProviderItem.h"
#include "platform/threads/Dispatch.h"
#include "tests/FakeSources.h"

namespace {

// Looks the path up in both ways and checks that they agree, and that an error comes exactly when
// no domain does.
std::string DomainAt(const std::string& path) {
  const TRef<ZvURL*> url = URLFrom(path, /*isDirectory=*/false);
  TRef<QkErrorRef> error;
  const TRef<YBProviderDomain*> domain = YBProviderDomain::providerDomainForURL(url.get(), &error);
  EXPECT_EQ(!domain, error != nullptr) << path;
  EXPECT_EQ(YBURLMightBeInBayline(url.get()), domain != nullptr) << path;
  return domain ? domain->value().identifier : "none";
}

TEST(ProviderDomainTest, APathBelongsToTheDeepestStorageAroundItByWholeComponents) {
  WithSources(SourceMode::Providers, [](FakeSources& sources) {
    // "/a/b/in/x" lies below "/a/b" and "/a/b/in", and the longer one wins, 7 characters against
    // 4. The empty path never exceeds the starting length of 0.
    sources.providers->SetDomains({{.identifier = "outer", .storagePaths = {"/a/b", "/desk/"}},
                                   {.identifier = "inner", .storagePaths = {"/a/b/in"}},
                                   {.identifier = "broken", .storagePaths = {"", "a"}}});
    for (const auto& [path, domain] : std::map<std::string, std::string>{{"/a/b", "outer"},
                                                                         {"/a/b/inch", "outer"},
                                                                         {"/desk", "outer"},
                                                                         {"/a/b/in/x", "inner"},
                                                                         {"/a/bc", "none"},
                                                                         {"/a", "none"}})
      EXPECT_EQ(DomainAt(path), domain) << path;
  });
}

TEST(ProviderDomainTest, LookUpsFollowTheSourcesNotices) {
  WithSources(SourceMode::Providers, [](FakeSources& sources) {
    const TRef<YBItem*> item = YBItem::with({.domain = "d", .identifier = "i"});
    EXPECT_EQ(YBProviderDomain::providerDomainForItem(item.get()), nullptr);
    sources.providers->SetDomains({{.identifier = "d"}});
    const TRef<YBProviderDomain*> domain = YBProviderDomain::providerDomainForItem(item.get());
    ASSERT_NE(domain, nullptr);
    // Both look-ups read the list that was loaded once after the notice; another load would make
    // new objects.
    EXPECT_EQ(YBProviderDomain::providerDomainWithID("d"_qk), domain);
    sources.providers->SetDomains({});
    EXPECT_EQ(YBProviderDomain::providerDomainWithID("d"_qk), nullptr);
  });
}

TEST(ProviderDomainTest, AMonitorGetsTheFirstListEvenWhenItIsEmpty) {
  for (const SourceMode mode : {SourceMode::None, SourceMode::Providers}) {
    WithSources(mode, [](FakeSources& sources) {
      const TRef<DispatchSemaphore*> heard = DispatchSemaphore::make(0);
      // No list here has this size, so the 0 below must come from the handler.
      size_t count = 99;
      // The handler writes to count by reference, so the token is declared after count and is
      // dropped before it.
      const tamsket::Token token = YBProviderDomain::beginMonitoringProviderDomainChanges(
          [&, heard](const YBProviderDomain::List& domains) {
            count = domains.size();
            heard->signal();
          });
      heard->wait();
      EXPECT_EQ(count, 0u);
      if (!sources.providers) return;
      sources.providers->SetDomains({{.identifier = "d"}});
      heard->wait();
      EXPECT_EQ(count, 1u);
    });
  }
}

}  // namespace
