/*
 * Tests what must hold among several processes and after damage: no update is lost, no lock
 * outlives its change, and an unreadable file gives an error instead of an empty list. Append does
 * a full locked change, and Count reads the file afresh.
 */
#include "platform/lists/ListFile.h"

#include <gtest/gtest.h>

#include <csignal>
#include <filesystem>

#include "tests/Processes.h"
#include "tests/TemporaryFolder.h"

namespace {

class ListFileTest : public testing::Test {
 protected:
  ErrorNumber Append(uint32_t id) {
    return fFile.change([&](ListContents& contents) {
      contents.entries.push_back({.id = id, .name = "name"_qk});
      contents.entries.back().properties.set("flag"_qk, kQkBooleanTrue);
      return kNoError;
    });
  }
  // -1 when the file gives no list.
  int Count() {
    ListContents contents;
    return fFile.read(contents) == kNoError ? static_cast<int>(contents.entries.size()) : -1;
  }
  int CountIn(const std::string& dictionary) {
    fFolder.Write("list", "<plist><dict>" + dictionary + "</dict></plist>");
    return Count();
  }

  TemporaryFolder fFolder;
  ListFile fFile{fFolder.Path("list")};
};

TEST_F(ListFileTest, ProcessesThatWriteAtOnceLoseNothing) {
  std::vector<pid_t> writers;
  for (uint32_t writer = 0; writer < 4; ++writer) {
    writers.push_back(StartProcess([&] {
      // The writers use 1 to 10, 11 to 20, 21 to 30 and 31 to 40, as a repeated identifier would
      // spoil the file.
      for (uint32_t i = 1; i <= 10; ++i) Append(writer * 10 + i);
    }));
  }
  for (const pid_t writer : writers) EXPECT_EQ(WaitForProcess(writer), 0);
  EXPECT_EQ(Count(), 40);
}

TEST_F(ListFileTest, AProcessForkedDuringAChangeDoesNotKeepTheLock) {
  pid_t child = 0;
  fFile.change([&](ListContents&) {
    // The child inherits the open lock file and stays; without the explicit unlock the next Append
    // would wait out its limit and fail.
    child = StartProcess(pause);
    return kNoError;
  });
  EXPECT_EQ(Append(1), kNoError);
  kill(child, SIGKILL);
  WaitForProcess(child);
}

TEST_F(ListFileTest, RefusesWhatBreaksTheFormat) {
  const std::string seed = "<key>Seed</key><integer>1</integer>";
  const std::string id = "<key>ID</key><integer>7</integer>";
  const auto items = [](const std::string& text) {
    return "<key>Items</key><array>" + text + "</array>";
  };
  // Shows that the parts are sound, so each refusal below comes from what its text breaks.
  EXPECT_EQ(CountIn(seed + items("<dict>" + id + "</dict>")), 1);
  for (const std::string& text : {
           seed,
           items(""),
           seed + items("<true/>"),
           seed + items("<dict/>"),
           seed + items("<dict>" + id + "</dict><dict>" + id + "</dict>"),
           seed + items("<dict>" + id + "<key>Name</key><true/></dict>"),
           seed + items("<dict><key>ID</key><integer>4294967296</integer></dict>"),
       })
    EXPECT_EQ(CountIn(text), -1) << text;
}

TEST_F(ListFileTest, ADamagedFileIsNeverAnEmptyList) {
  Append(1);
  const std::string sound = fFolder.Read("list");
  for (size_t size = 0; size < sound.size(); ++size) {
    fFolder.Write("list", sound.substr(0, size));
    // Size 0 counts too: an empty file is damaged, while a missing one is an empty list.
    EXPECT_EQ(Count(), -1) << size;
    std::string flipped = sound;
    flipped[size] = static_cast<char>(~flipped[size]);
    fFolder.Write("list", flipped);
    // A flipped byte may land in the name and still leave a sound list, so 1 is allowed.
    EXPECT_NE(Count(), 0) << size;
  }
}

TEST_F(ListFileTest, AFileThatMayNotBeReadIsNotReplaced) {
  Append(1);
  // Replacing needs rights to the folder alone, so only the failed read protects the file.
  std::filesystem::permissions(fFolder.Path("list"), std::filesystem::perms::none);
  EXPECT_EQ(Count(), -1);
  EXPECT_EQ(Append(2), kEACCES);
}

TEST_F(ListFileTest, ASymlinkWhoseTargetIsAwayIsNoEmptyList) {
  fFolder.MakeLink("list", fFolder.Path("unmounted/list"));
  EXPECT_EQ(Count(), -1);
  EXPECT_EQ(Append(1), kEIO);
}

TEST_F(ListFileTest, ADraftLeftByACrashIsNoObstacle) {
  // The link must be removed and not followed, or "other" would be overwritten.
  fFolder.MakeLink("list.new", fFolder.Write("other", "kept"));
  EXPECT_EQ(Append(1), kNoError);
  EXPECT_EQ(Count(), 1);
  EXPECT_EQ(fFolder.Read("other"), "kept");
}

}  // namespace
