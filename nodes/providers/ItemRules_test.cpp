#include "fsaccess/items/SpecialDates.h"
#include "nodes/providers/ProviderTest.h"

namespace {

using ItemRules = ProviderTest;

TEST_F(ItemRules, RestrictionsSpareTheReadingOfAnItemThatACopyIsWriting) {
  OpenWith();
  tamsket::Item item = ItemAt("a");
  item.eligibleActions = tamsket::Item::kRename;
  Provide(item);
  const TNodePtr node = InBox("a");
  constexpr uint32_t kAsked = kPermissionRead | kPermissionRename | kPermissionTrash;
  EXPECT_EQ(node->ApplyYBItemRestrictions(kAsked), kPermissionRename);

  using namespace std::chrono;
  item.created = sys_days(2001y / January / 1) + seconds(static_cast<int64_t>(kBusyFolderDate));
  Attach(node, item);
  EXPECT_EQ(node->ApplyYBItemRestrictions(kAsked), kPermissionRead | kPermissionRename);
  EXPECT_EQ(node->ApplyYBItemRestrictions(kPermissionTrash), 0u);
}

TEST_F(ItemRules, LabelsAreAskedWithTheAncestorsUpToTheRootOrAGap) {
  OpenWith();
  for (const char* name : {"a", "a/b", "gap/c"}) Provide(ItemAt(name));
  const auto labels = [&](const std::string& name, bool needsAncestors) {
    const auto decoration =
        YBItemDecoration::with({.identifier = "d", .needsAncestors = needsAncestors});
    const TRef<ZvArray*> texts = InBox(name)->CopyDecorationLabels(decoration.get());
    Names names;
    if (!texts) return names;
    for (const auto& text : *texts)
      names.push_back(TString(qk_cast<QkStringRef>(text.get())).Str());
    return names;
  };

  EXPECT_EQ(labels("a/b", /*needsAncestors=*/false), Names{"d of a/b"});
  EXPECT_EQ(labels("a/b", /*needsAncestors=*/true),
            (Names{"d of a/b", "d of a", std::string("d of ") + kRoot}));
  EXPECT_EQ(labels("gap/c", /*needsAncestors=*/true), Names{"d of gap/c"});
  EXPECT_EQ(labels("gap", /*needsAncestors=*/true), Names());
}

}  // namespace
