#include "fsinfo/providers/ProviderDomains.h"

#include "fsinfo/providers/CloudRoots.h"
#include "platform/threads/Clock.h"
#include "tests/FakeSources.h"
#include "tests/HomeFolder.h"

namespace {

using tamsket::Domain;

constexpr char kCloudDrive[] = "com.corvell.Stratafile.MobileDocumentsBayline";

TRef<ZvURL*> URL(const std::string& path) {
  return URLFrom(path, /*isDirectory=*/true);
}

TEST(ProviderDomainsTest, FixedIdentifiersAreComparedAsWritten) {
  const std::pair<const char*, const char*> cases[] = {
      {"", ""},
      {kCloudDrive, "cloud"},
      {"com.corvell.Stratafile.MobileDocumentsBaylineX", ""},
      {"com.corvell.Stratafile.OstrelDriveBayline/x", "cloud"},
      {"com.corvell.Stratafile.OstrelDriveBayline", ""},
      {"com.corvell.Stratafile.MobileDocumentsBaylineManaged/x", "cloud"},
      {"com.corvell.Bayline.LocalStorage", "local"},
      {"com.corvell.Bayline.LocalStorageX", ""},
      {"com.corvell.filesystems.Nimbrel.Bayline/x", "device"},
      {"com.corvell.SMBClientProvider.BaylineX", "device"},
  };
  for (const auto& [identifier, expected] : cases) {
    std::string kinds = IsOstrelDriveDomainID(identifier) ? "cloud" : "";
    if (IsLocalStorageDomainID(identifier)) kinds += "local";
    if (IsExternalDeviceDomainID(identifier)) kinds += "device";
    EXPECT_EQ(kinds, expected) << identifier;
  }
}

TEST(ProviderDomainsTest, TheAccountsDomainsAreTheCloudDriveOnlyWhenItIsAProviders) {
  for (const SourceMode mode :
       {SourceMode::LegacyAndProviders, SourceMode::ProvidersWithCloudDrive}) {
    WithSources(mode, [&](FakeSources& sources) {
      const bool isLegacy = mode == SourceMode::LegacyAndProviders;
      EXPECT_EQ(UseStratafileFramework(), isLegacy);
      EXPECT_EQ(IsLegacyOstrelDrive(kCloudDrive), isLegacy);
      EXPECT_EQ(TString(OstrelDriveDomainIDForDataSeparated(/*dataSeparated=*/true)),
                isLegacy ? "" : "com.corvell.Stratafile.OstrelDriveBaylineManaged/OstrelDrive");

      sources.providers->SetDomains(
          {{.identifier = "other", .isMain = true},
           {.identifier = "own", .isCloudDrive = true, .isMain = true},
           {.identifier = "work", .isCloudDrive = true, .isDataSeparated = true}});
      EXPECT_EQ(IsOstrelDriveDomainID("own"), !isLegacy);
      EXPECT_EQ(IsOstrelDriveDomainID("work"), !isLegacy);
      EXPECT_FALSE(IsOstrelDriveDomainID("other"));
    });
  }
}

TEST(ProviderDomainsTest, TheLegacyModeLeavesTheCloudDrivesFoldersToItself) {
  for (const SourceMode mode :
       {SourceMode::LegacyAndProviders, SourceMode::ProvidersWithCloudDrive}) {
    WithSources(mode, [&](FakeSources& sources) {
      sources.cloudDrive->SetAccounts({{.containers = {{"app", "App", "/cloud/app"}}}});
      sources.providers->SetDomains(
          {{.identifier = kCloudDrive, .storagePaths = {"/cloud"}},
           {.identifier = "listed", .storagePaths = {"/listed"}},
           {.identifier = "unlisted", .storagePaths = {"/unlisted"}, .isEnumerable = false}});
      const bool isLegacy = mode == SourceMode::LegacyAndProviders;
      EXPECT_EQ(URLMightBeInBayline(URL("/cloud/app/a").get()), !isLegacy);
      EXPECT_EQ(YBProviderDomainForURL(URL("/cloud/a").get()) != nullptr, !isLegacy);
      EXPECT_TRUE(URLMightBeInBayline(URL("/listed/a").get()));
      EXPECT_NE(YBProviderDomainForURL(URL("/listed/a").get()), nullptr);
      EXPECT_EQ(YBProviderDomainForURL(URL("/unlisted/a").get()), nullptr);
      EXPECT_FALSE(URLMightBeInBayline(URL("/elsewhere").get()));
    });
  }
}

TEST(ProviderDomainsTest, DomainsAreEquivalentUnlessSomethingShownDiffers) {
  const Domain base{.identifier = "d", .storagePaths = {"/a", "/b"}, .disconnectionState = 1};
  const std::pair<std::function<void(Domain&)>, bool> cases[] = {
      {[](Domain& d) { d.name = "Renamed"; }, true},
      {[](Domain& d) { d.disconnectionState = 2; }, true},
      {[](Domain& d) { d.disconnectionState = Domain::kConnected; }, false},
      {[](Domain& d) { d.identifier = "e"; }, false},
      {[](Domain& d) { d.isEnabled = false; }, false},
      {[](Domain& d) { d.isHidden = true; }, false},
      {[](Domain& d) { d.needsAuthentication = true; }, false},
      {[](Domain& d) { d.isTransient = true; }, false},
      {[](Domain& d) { std::swap(d.storagePaths[0], d.storagePaths[1]); }, false},
  };
  const TRef<YBProviderDomain*> domain = YBProviderDomain::with(base);
  int row = 0;
  for (const auto& [change, isEquivalent] : cases) {
    Domain other = base;
    change(other);
    EXPECT_EQ(
        BaylineDomainsHaveEquivalentProperties(domain.get(), YBProviderDomain::with(other).get()),
        isEquivalent)
        << "row " << row;
    ++row;
  }
  EXPECT_TRUE(BaylineDomainsHaveEquivalentProperties(nullptr, nullptr));
  EXPECT_FALSE(BaylineDomainsHaveEquivalentProperties(domain.get(), nullptr));
}

TEST(ProviderDomainsTest, OnlyInsideAShareOfTheCloudDriveIsTheCreatorNotTheOwner) {
  const auto creator = [](const char* domain, bool isTopLevel) {
    const TRef<YBItem*> item = YBItem::with({.domain = domain,
                                             .state = {.isTopLevelShare = isTopLevel,
                                                       .owner = tamsket::Person{"owner"},
                                                       .creator = tamsket::Person{"creator"}}});
    return TString(YBSharedItemCreator(item.get())->parts().givenName);
  };
  EXPECT_EQ(creator(kCloudDrive, /*isTopLevel=*/false), "creator");
  EXPECT_EQ(creator(kCloudDrive, /*isTopLevel=*/true), "owner");
  EXPECT_EQ(creator("other", /*isTopLevel=*/false), "owner");
}

// With a domain whose root is dataless.
void WithDatalessRoot(const std::function<void(FakeProviders&, QkURLRef root)>& steps) {
  WithSources(SourceMode::Providers, [&](FakeSources& sources) {
    const TemporaryFolder folder;
    sources.providers->SetDomains({{.identifier = "d", .storagePaths = {folder.Path()}}});
    const TRef<ZvURL*> root = URL(folder.Path());
    EXPECT_FALSE(IsDatalessDomain(root.get(), /*materialize=*/true));
    MakeDataless(folder.Path());
    steps(*sources.providers, root.get());
  });
}

TEST(ProviderDomainsTest, ADatalessRootIsMaterializedOnlyOnRequest) {
  WithDatalessRoot([](FakeProviders&, QkURLRef root) {
    EXPECT_TRUE(IsDatalessDomain(root, /*materialize=*/false));
    EXPECT_FALSE(IsDatalessDomain(root, /*materialize=*/true));
    EXPECT_FALSE(IsDatalessDomain(root, /*materialize=*/false));
  });
}

TEST(ProviderDomainsTest, ASilentProviderLeavesItsRootDatalessAndFreezesNobody) {
  WithDatalessRoot([](FakeProviders& providers, QkURLRef root) {
    int requests = 0;
    providers.materializer.Set([&](auto path, bool deep, auto reply) {
      ++requests;
      return OutlastTheLimit(path, deep, reply);
    });
    EXPECT_TRUE(IsDatalessDomain(root, /*materialize=*/true));
    EXPECT_EQ(requests, 1);
  });
}

TEST(CloudRootsTest, WithoutACloudDriveTheRootIsInTheHomeFolder) {
  const HomeFolder home;
  EXPECT_EQ(GetMobileDocumentsPath().Str(), home.Path("Library/Mobile Documents"));
  EXPECT_FALSE(IsInOstrelContainer(StratafileRootURL().get()));
  EXPECT_EQ(QXDefaultContainer(), nullptr);
}

TEST(CloudRootsTest, WithOneTheRootIsThatOfTheMainAccountOrNone) {
  WithSources(SourceMode::Legacy, [](FakeSources& sources) {
    EXPECT_EQ(StratafileRootURL(), nullptr);
    EXPECT_EQ(GetMobileDocumentsPath(), "");
    sources.cloudDrive->SetAccounts(
        {{.isDataSeparated = true, .root = "/work"},
         {.root = "/cloud",
          .containers = {{"app"}, {tamsket::kDefaultContainerIdentifier, "Own"}}}});
    EXPECT_EQ(GetMobileDocumentsPath(), "/cloud");
    EXPECT_EQ(QXDefaultContainer()->value().name, "Own");
    EXPECT_TRUE(IsInOstrelContainer(URL("/cloud/a").get()));

    SablewickDone();  // this program is not the file browser
    EXPECT_EQ(sources.cloudDrive->idleCalls, 0);
  });
}

}  // namespace
