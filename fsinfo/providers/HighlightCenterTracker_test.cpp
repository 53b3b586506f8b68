#include "fsinfo/providers/HighlightCenterTracker.h"

#include "tests/FakeSources.h"

namespace {

using tamsket::Highlight;

// A source whose changes the test tells the tracker of itself, so that their order is known.
class Collaboration final : public tamsket::ICollaboration {
 public:
  std::vector<Highlight> Highlights() override {
    const std::vector<Highlight> answer = highlights;
    if (const auto step = std::exchange(duringNextLookUp, nullptr)) step();
    return answer;
  }
  std::vector<tamsket::Invitation> Invitations() override { return {}; }
  tamsket::Token Watch(tamsket::Notice) override { return nullptr; }
  bool SupportsOriginator(std::string) override { return false; }
  std::optional<tamsket::Attributes> OriginatorOf(tamsket::Path) override { return {}; }
  std::optional<tamsket::Failure> RemoveOriginator(tamsket::Path) override { return {}; }

  void Change(std::vector<Highlight> changed) {
    highlights = std::move(changed);
    VKHighlightCenterTracker::shared()->highlightCenterHighlightsDidChange();
  }

  std::vector<Highlight> highlights;
  std::function<void()> duringNextLookUp;
};

// What the notifier is told.
class Notices {
 public:
  Notices() {
    VKHighlightCenterTracker::shared()->setNotifier([this](const auto& identifiers) {
      std::string text;
      for (const TString& identifier : identifiers) text += identifier.Utf8();
      fTexts.Use([&](auto& texts) { texts.push_back(text); });
      fArrived->signal();
    });
  }
  // Waits for the identifiers of the next change, and gives them one after the other.
  std::string Next() {
    fArrived->wait();
    return fTexts.Get()[fTaken++];
  }

 private:
  const TRef<DispatchSemaphore*> fArrived = DispatchSemaphore::make(0);
  Locked<std::vector<std::string>> fTexts;
  size_t fTaken = 0;
};

void WithCollaboration(const std::function<void(Collaboration&)>& steps) {
  InNewProcess([&] {
    const auto source = std::make_shared<Collaboration>();
    ASSERT_TRUE(VKSetSources({.collaboration = source}));
    steps(*source);
  });
}

TEST(HighlightCenterTrackerTest, WithoutASourceThereIsNoHighlight) {
  EXPECT_EQ(VKHighlightCenterTracker::shared(), nullptr);
  EXPECT_EQ(CopyHighlightWithID("a"), nullptr);
}

TEST(HighlightCenterTrackerTest, TheSourcesNoticeTellsOfAMissedHighlight) {
  WithSources(SourceMode::Legacy, [](FakeSources& sources) {
    Notices notices;
    EXPECT_EQ(CopyHighlightWithID("a"), nullptr);
    sources.collaboration->SetHighlights({{"a", {{"Ann"}}}, {"unasked"}});
    EXPECT_EQ(notices.Next(), "a");
    EXPECT_EQ(CopyHighlightWithID("a")->value().attributions.size(), 1u);
  });
}

TEST(HighlightCenterTrackerTest, EachArrivalAndEachLossIsToldOnce) {
  WithCollaboration([](Collaboration& source) {
    Notices notices;
    source.Change({{"a"}, {"b"}});
    for (const char* identifier : {"a", "b", "c", "d", ""}) CopyHighlightWithID(identifier);
    source.Change({{"b"}, {"c"}, {""}});
    EXPECT_EQ(notices.Next(), "ac");

    source.Change({{"b"}, {"d"}});  // "d" was forgotten, and "c" never answered
    source.Change({});
    EXPECT_EQ(notices.Next(), "b");
  });
}

TEST(HighlightCenterTrackerTest, AHighlightThatArrivesDuringItsLookUpIsNotLost) {
  WithCollaboration([](Collaboration& source) {
    source.duringNextLookUp = [&] { source.Change({{"a"}}); };
    EXPECT_NE(CopyHighlightWithID("a"), nullptr);
  });
}

}  // namespace
