#include "foundation/Preferences.h"

#include "platform/objects/Values.h"
#include "platform/system/Bundle.h"
#include "tests/TestPreferences.h"

namespace {

TEST(Preferences, SwitchesReadTheTypesThatUsersStore) {
  struct Case {
    TRef<ZvObject*> value;
    bool prefsBool, prefsBoolByDefault, userDefaultsKey;
  };
  const Case cases[] = {
      {"YES"_qk, true, true, true},
      {"yes"_qk, true, true, true},
      {"True"_qk, true, true, true},
      {"1"_qk, true, true, true},
      {"on"_qk, false, false, false},
      {kQkBooleanTrue, true, true, false},
      {kQkBooleanFalse, false, false, false},
      {ZvNumber::with(int64_t{2}), true, true, false},
      {ZvNumber::with(0.0), false, false, false},
      {ZvDate::with(0), false, true, false},
  };
  TestPreferences preferences;
  for (const auto& [value, prefsBool, prefsBoolByDefault, userDefaultsKey] : cases) {
    preferences.set("com.corvell.tamsket"_qk, "Switch"_qk, value);
    EXPECT_EQ(PrefsBool("Switch"_qk, false, false), prefsBool) << value->description();
    EXPECT_EQ(PrefsBool("Switch"_qk, true, false), prefsBoolByDefault) << value->description();
    EXPECT_EQ(UserDefaultsKey_("Switch"_qk), userDefaultsKey) << value->description();
  }
}

TEST(Preferences, TheFileBrowserHasItsOwn) {
  TestPreferences preferences;
  preferences.set("com.corvell.wayfen"_qk, "Switch"_qk, kQkBooleanTrue);
  EXPECT_TRUE(PrefsBool("Switch"_qk, false, true));
  EXPECT_FALSE(PrefsBool("Switch"_qk, false, false));
}

// Each in a process of its own, as the answer is found once.
int ExitCodeAsIn(const char* host) {
  QkBundle::setMainIdentifier(host);
  return IsRunningInWayfen() ? 1 : 0;
}

TEST(PreferencesDeathTest, TheHostMayBeTheFileBrowser) {
  EXPECT_EXIT(exit(ExitCodeAsIn("com.corvell.wayfen")), testing::ExitedWithCode(1), "");
  EXPECT_EXIT(exit(ExitCodeAsIn("com.corvell.tamsket")), testing::ExitedWithCode(0), "");
  EXPECT_EXIT(exit(ExitCodeAsIn(nullptr)), testing::ExitedWithCode(0), "");
}

}  // namespace
