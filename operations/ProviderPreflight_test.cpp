#include <gmock/gmock.h>

#include "operations/OperationTest.h"
#include "platform/sources/ActionOperation.h"
#include "tests/FakeSources.h"

namespace {

using testing::ElementsAre;

class ProviderPreflight : public OperationTest {
 protected:
  void SetUp() override {
    const FakeSources sources(SourceMode::Providers);
    ASSERT_TRUE(sources.Register());
    fProviders = sources.providers;
    Folder("box");
    const std::string box = Text(At("box")).Str();
    fProviders->SetDomains({{.identifier = "box", .name = "Box", .storagePaths = {box}}});
    AddToProvider(tamsket::kRootItemIdentifier, "box");
    Open();
    fProviders->preflight.Set([this](const tamsket::Action& action, const auto& ask,
                                     const auto& reply) -> tamsket::Token {
      fAsked.push_back(Describe(action));
      if (fAsked.back().starts_with(fRefused) && !ask(tamsket::Failure{.code = EBUSY}).goesOn) {
        reply(tamsket::Failure{tamsket::Failure::Kind::General, tamsket::Failure::kCancelled});
      } else {
        reply(tamsket::Done());
      }
      return nullptr;
    });
  }

  void AddToProvider(const std::string& identifier, const std::string& name) const {
    fProviders->Add({.domain = "box", .identifier = identifier, .path = Text(At(name)).Str()});
  }
  // The provider's item may still be on its way to the node.
  TNodePtr Item(const std::string& name) const {
    File("box/" + name);
    AddToProvider(name, "box/" + name);
    return Node("box/" + name);
  }
  TNodePtr ItemFolder(const std::string& name) const {
    Folder("box/" + name);
    AddToProvider(name, "box/" + name);
    return Node("box/" + name);
  }

  static std::string Describe(const tamsket::Action& action) {
    const auto describe = [](const std::variant<tamsket::Path, tamsket::Item>& place) {
      if (const auto* const item = std::get_if<tamsket::Item>(&place)) return item->identifier;
      const auto& path = std::get<tamsket::Path>(place);
      return "file " + path.substr(path.rfind('/') + 1);
    };
    static constexpr const char* kKinds[] = {"trash", "put back", "delete", "move", "copy"};
    std::string text = kKinds[static_cast<int>(action.kind)];
    for (const auto& item : action.items) text += " " + describe(item);
    return action.destination ? text + " to " + describe(*action.destination) : text;
  }

  std::shared_ptr<FakeProviders> fProviders;
  std::vector<std::string> fAsked;
  std::string fRefused = "nothing";
};

TEST_F(ProviderPreflight, ItemsWithOneDestinationAreOneAction) {
  const TNodePtr in = ItemFolder("in"), out = FolderNode("out");
  Add(Item("a"), kOperationMove, out);
  Add(FileNode("f"), kOperationCopy, in);
  Add(Item("b"), kOperationMove, in);
  Add(Item("c"), kOperationForcedMove, in);
  Add(Item("d"), kOperationCopy, in);
  Add(Item("e"), kOperationDelete);
  Add(Item("g"), kOperationPutBack);
  Add(Item("h"), kOperationMove, in).options = kOperationToTrash;
  Add(FileNode("i"), kOperationMove, out);
  Run([](const std::string&, const Record&) { return kStatusOK; });
  EXPECT_THAT(fAsked, ElementsAre("trash h", "put back g", "delete e", "move b c to in",
                                  "copy d to in", "copy file f to in", "move a to file out"));
}

TEST_F(ProviderPreflight, ARefusalStopsAllBeforeAnythingIsDone) {
  fRefused = "trash";
  for (int round = 0; round < 10; ++round) {
    fRecords.clear();
    fAsked.clear();
    fReports.clear();
    fOptions.cancelled = 0;
    const std::string number = std::to_string(round);
    Add(Item("a" + number), kOperationMove).options = kOperationToTrash;
    Add(Item("b" + number), kOperationDelete);
    int performed = 0;
    Run([&](const std::string& hook, const Record&) {
      if (hook == "resolve" || hook == "perform") ++performed;
      return kStatusOK;
    });
    EXPECT_EQ(performed, 0);
    EXPECT_THAT(fAsked, ElementsAre("trash a" + number));
    EXPECT_THAT(fReports, ElementsAre("error 0", "completed"));
  }
}

}  // namespace
