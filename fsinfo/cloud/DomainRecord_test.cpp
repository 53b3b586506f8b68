#include "fsinfo/cloud/CloudTest.h"
#include "platform/icons/ItemIcons.h"

namespace {

class DomainRecord : public CloudTest {
 protected:
  static TFSInfo::Ptr Of(const tamsket::Domain& domain, YBItem* item = nullptr) {
    return Make(YBProviderDomain::with(domain).get(), item);
  }
};

TEST_F(DomainRecord, IsAContainerWithItsRootItem) {
  In(SourceMode::Providers, [&] {
    fProviders->Add(RootItem());
    const TFSInfo::Ptr record = Of(Box());
    EXPECT_EQ(record->Name(), "My Box");
    EXPECT_TRUE(record->IsContainer() && record->Has(RecordFlag::kVisible));
    EXPECT_EQ(record->GetYBItem()->value(), RootItem());
    EXPECT_EQ(record->QkURL()->path()->description(), Path());
    EXPECT_EQ(ValueOf<int64_t>(record, prLogicalSize), 0);

    tamsket::Domain hidden = Box();
    hidden.isHidden = true;
    const TFSInfo::Ptr given = Of(hidden, record->GetYBItem().get());
    EXPECT_FALSE(given->Has(RecordFlag::kVisible) || given->QkURL());
    EXPECT_EQ(given->GetYBItem(), record->GetYBItem());
    EXPECT_EQ(fProviders->fetches, 1);
  });
}

TEST_F(DomainRecord, FindsARootByItsPlaceWhenItsIdentifierFails) {
  In(SourceMode::Providers, [&] {
    EXPECT_FALSE(Of(Box())->GetYBItem());
    fProviders->Add({.domain = "box", .identifier = "top", .path = Path()});
    EXPECT_EQ(Of(Box())->GetYBItem()->value().identifier, "top");
  });
}

TEST_F(DomainRecord, DoesWithoutTheItemOfASilentProvider) {
  In(SourceMode::Providers, [&] {
    gSourceTimeLimit = std::chrono::nanoseconds(0);
    fProviders->Add(RootItem());
    fProviders->manner = FakeProviders::Manner::KeepsSilent;
    const TFSInfo::Ptr record = Of(Box());
    fProviders->AnswerLate();
    EXPECT_FALSE(record->GetYBItem());
    EXPECT_TRUE(record->GetYBProvider());
  });
}

TEST_F(DomainRecord, BearsTheIconOfTheBundleAroundItsExtension) {
  In(SourceMode::None, [&] {
    const auto iconFor = [&](const std::string& bundlePath) {
      tamsket::Domain domain = Box();
      domain.bundlePath = bundlePath;
      return Of(domain)->CopyIconRef();
    };
    MakeFolder("Box.app/Contents");
    const IconRef ofApplication = PlainIconOfItem(URL("Box.app").get());
    ASSERT_NE(ofApplication, SystemIcon(kGenericFolderIcon));
    EXPECT_EQ(iconFor(Path("Box.app/Contents/gone/extension")), ofApplication);
    for (const std::string& path : {Path("Gone.app"), Write("no bundle"), std::string()})
      EXPECT_EQ(iconFor(path), SystemIcon(kGenericFolderIcon)) << path;
  });
}

}  // namespace
