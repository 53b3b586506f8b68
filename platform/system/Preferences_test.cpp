/*
 * Writes preference files through TestPreferences and reads them back with the public functions,
 * to check that the cached values follow the file. The cases are a changed value, a changed type,
 * reads on several threads during rewrites, and files without a usable dictionary.
 */
#include "platform/system/Preferences.h"

#include <atomic>
#include <thread>

#include "platform/objects/Values.h"
#include "tests/TestPreferences.h"

namespace {

const QkStringRef kDomain = "com.example.app"_qk;

TEST(Preferences, AChangeShowsAtTheNextRead) {
  TestPreferences preferences;
  EXPECT_EQ(QkPreferencesCopyValue("size"_qk, kDomain), nullptr);
  EXPECT_EQ(QkPreferencesGetInteger("size"_qk, kDomain), 0);

  preferences.set(kDomain, "size"_qk, ZvNumber::with(int64_t{64}));
  EXPECT_EQ(QkPreferencesGetInteger("size"_qk, kDomain), 64);
  EXPECT_EQ(QkPreferencesGetInteger("size"_qk, "com.example.other"_qk), 0);

  // The key now holds text: read as an integer it gives 0, while the plain read returns the text.
  preferences.set(kDomain, "size"_qk, "large"_qk);
  EXPECT_EQ(QkPreferencesGetInteger("size"_qk, kDomain), 0);
  EXPECT_TRUE(QkEqual(QkPreferencesCopyValue("size"_qk, kDomain).get(), "large"_qk));
}

TEST(Preferences, MayBeReadWhileTheyChange) {
  TestPreferences preferences;
  // Has to be there before the readers start: a missing value reads as 0, which they count as
  // wrong.
  preferences.set(kDomain, "size"_qk, ZvNumber::with(int64_t{1}));
  std::atomic<bool> done = false;
  std::atomic<int> wrong = 0;
  std::vector<std::thread> readers;
  for (int i = 0; i < 4; ++i) {
    readers.emplace_back([&] {
      while (!done) wrong += QkPreferencesGetInteger("size"_qk, kDomain) < 1;
    });
  }
  for (int64_t size = 2; size <= 50; ++size) {
    preferences.set(kDomain, "size"_qk, ZvNumber::with(size));
  }
  done = true;
  for (std::thread& reader : readers) reader.join();
  EXPECT_EQ(wrong, 0);
  EXPECT_EQ(QkPreferencesGetInteger("size"_qk, kDomain), 50);
}

TEST(Preferences, ADamagedFileHoldsNone) {
  TestPreferences preferences;
  // The closing tags of the dictionary and the list are missing.
  preferences.setFile(kDomain, "<plist><dict><key>size</key><integer>1</integer>");
  EXPECT_EQ(QkPreferencesCopyValue("size"_qk, kDomain), nullptr);
  // Complete XML, but its root is a string instead of a dictionary.
  preferences.setFile(kDomain, "<plist><string>size</string></plist>");
  EXPECT_EQ(QkPreferencesCopyValue("size"_qk, kDomain), nullptr);
}

}  // namespace
