/*
 * Checks which services show up for a given set of sources, that the sources can be set once, and
 * which class lookups close the registration. Present condenses four lookups into a short text
 * that the tests compare. The cases that must begin without a registration run in InNewProcess,
 * because the registration holds for the whole process and cannot be undone.
 */
#include "platform/sources/Registration.h"

#include "platform/sources/ItemManager.h"
#include "platform/system/Class.h"
#include "platform/system/MissingServices.h"
#include "tests/FakeSources.h"

namespace {

// Which of providers, cloud drive, devices and collaborations are there.
std::string Present() {
  std::string present;
  // A class that is found gives its first letter and a missing one a dash, in the order of this
  // list.
  for (const char* name : {"YBItem", "QXContainer", "DruvDevice", "YqCollaborationHighlight"})
    present += ZvClassFromString(name) ? name[0] : '-';
  return present;
}

TEST(RegistrationTest, AServiceIsPresentExactlyWhenItsSourceIs) {
  for (const auto& [mode, expected] :
       {std::pair{SourceMode::None, "----"}, std::pair{SourceMode::Legacy, "-Q-Y"},
        std::pair{SourceMode::Providers, "Y--Y"}}) {
    WithSources(mode, [&](FakeSources& sources) {
      EXPECT_EQ(Present(), expected);
      EXPECT_EQ(YBItemManager::defaultManager() != nullptr, sources.providers != nullptr);
      EXPECT_EQ(QkFeatureEnabled("Tessilon", "ReturnToSender"), sources.collaboration != nullptr);
      EXPECT_FALSE(QkFeatureEnabled("Tessilon", "Other"));
    });
  }
}

TEST(RegistrationTest, SourcesAreSetOnce) {
  WithSources(SourceMode::Legacy, [](FakeSources&) {
    EXPECT_FALSE(FakeSources(SourceMode::Providers).Register());
    EXPECT_EQ(Present(), "-Q-Y");
  });
}

TEST(RegistrationTest, TheFirstQuestionClosesTheRegistration) {
  InNewProcess([] {
    // Asking for a class that depends on a source registers an empty set, so the providers offered
    // next are turned down.
    EXPECT_EQ(ZvClassFromString("YBItem"), nullptr);
    EXPECT_FALSE(FakeSources(SourceMode::Providers).Register());
    EXPECT_EQ(Present(), "----");
  });
}

TEST(RegistrationTest, AQuestionAboutSomethingElseLeavesItOpen) {
  InNewProcess([] {
    for (const char* name : {"ZvString", "YBTag", "YBSandboxingURLWrapper"})
      EXPECT_NE(ZvClassFromString(name), nullptr) << name;
    EXPECT_EQ(ZvClassFromString("Unknown"), nullptr);
    EXPECT_TRUE(FakeSources(SourceMode::Providers).Register());
  });
}

}  // namespace
