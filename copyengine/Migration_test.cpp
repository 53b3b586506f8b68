/*
 * Runs migrations from a script instead of a real backup service. Tell puts a factory for StandIn
 * into gNewMigrationSource, and Migrate runs a copy operation whose callbacks record errors and
 * answer them. The factory is global, so TearDown clears it, or it would reach the next test.
 */
#include "copyengine/CopyTest.h"
#include "copyengine/MigrationSource.h"

namespace {

using testing::ElementsAre;
using testing::IsEmpty;
using testing::Pair;

struct Told {
  int32_t status;
  std::string path;  // none for the end of a folder
};

// Tells what the test has written down, and then either the end or the last again for ever.
class StandIn final : public IMigrationSource {
 public:
  StandIn(std::vector<Told> items, bool repeats) : fItems(std::move(items)), fRepeats(repeats) {}

  int32_t Next(const TQkURLInfo::Ptr& item, bool& isTold) override {
    if (fNext == fItems.size()) return kStatusEndOfWalk;
    const Told& told = fItems[fNext];
    // When repeating, the index stops at the last entry. With one entry, 0 + 1 is not below 1, so
    // it stays 0 and Next tells the same for ever.
    if (!fRepeats || fNext + 1 < fItems.size()) ++fNext;
    if (!told.path.empty()) item->Initialize(told.path.c_str());
    isTold = true;
    return told.status;
  }
  // It stops at the folder's end without using it up, so Next still tells of it. The script must
  // have such an entry ahead, and the first one counts.
  void SkipDescendants() override {
    while (fItems[fNext].status != kStatusFolderFinished) ++fNext;
  }
  TQkURLInfo::Ptr Package() const override { return nullptr; }

 private:
  const std::vector<Told> fItems;
  const bool fRepeats;
  size_t fNext = 0;
};

class MigrationTest : public CopyTest {
 protected:
  void SetUp() override {
    File("from/a");
    File("from/folder/inner");
    File("from/z");
    Folder("to");
  }
  void TearDown() override { gNewMigrationSource = nullptr; }

  void Tell(const std::vector<Told>& items, bool repeats = false) {
    // The items are captured by value, because callers pass temporaries that are gone when the
    // factory runs.
    gNewMigrationSource = [=](const TQkURLInfo&) {
      return std::make_unique<StandIn>(items, repeats);
    };
  }
  // The client goes on after every error, but not for ever.
  int32_t Migrate(const std::string& source) {
    _NodeKXKMigrateCallbacks callbacks = {};
    callbacks.error = [](const void* self, QkURLRef, QkURLRef, QkURLRef, QkStringRef name,
                         VKStatus error, bool, void*) {
      auto& test = *static_cast<MigrationTest*>(const_cast<void*>(self));
      // Errors are kept by name, so a later one for the same name takes the place of the first.
      test.errors[std::string(name->utf8())] = error;
      // The first 99 questions are answered with "go on", and the hundredth gives the error back.
      return ++test.questions < 100 ? kStatusOK : error;
    };
    callbacks.preprocess = [](const void*, QkURLRef item, bool, QkURLRef, QkURLRef*, void*) {
      return item->path()->utf8().ends_with("/skipped");
    };
    TFSCopyOperation operation(this, Item(source), Item("to"), nullptr, kFSNoOptions, callbacks,
                               /*statusInterval=*/0, /*context=*/nullptr);
    return operation.Run();
  }

  int questions = 0;
};

TEST_F(MigrationTest, CopiesWhatTheServiceTellsOf) {
  File("from/skipped/inner");
  // "from/a" is on the disk but is not told of, so it must not be copied.
  Tell({{kStatusOK, At("from/folder")},
        {kStatusOK, At("from/folder/inner")},
        {kStatusFolderFinished, ""},
        {kStatusOK, At("from/skipped")},
        {kStatusOK, At("from/skipped/inner")},
        {kStatusFolderFinished, ""},
        {kStatusOK, At("from/z")}});
  EXPECT_EQ(Migrate("from"), kStatusOK);
  EXPECT_EQ(Names("to/from"), "folder folder/inner z");
  EXPECT_THAT(errors, IsEmpty());
}

TEST_F(MigrationTest, WithoutTheServiceOnlyFilesMigrate) {
  EXPECT_EQ(Migrate("from"), kStatusNotSupported);
  EXPECT_EQ(Names("to"), "");
  EXPECT_EQ(Migrate("from/a"), kStatusOK);
  EXPECT_EQ(Names("to"), "a");
}

TEST_F(MigrationTest, WhatIsInAFolderThatDidNotArriveStaysOut) {
  // The folder itself comes with an error, but its contents come without one.
  Tell({{kStatusNotClaimed, At("from/folder")},
        {kStatusOK, At("from/folder/inner")},
        {kStatusFolderFinished, ""},
        {kStatusOK, At("from/z")}});
  EXPECT_EQ(Migrate("from"), kStatusOK);
  EXPECT_EQ(Names("to/from"), "z");
  EXPECT_THAT(errors, ElementsAre(Pair("folder", kStatusNotClaimed)));
}

TEST_F(MigrationTest, AServiceThatAlwaysFailsEndsTheMigration) {
  for (const int32_t status : {kStatusIOError, kStatusNotClaimed}) {
    questions = 0;
    Tell({{status, ""}}, /*repeats=*/true);
    EXPECT_EQ(Migrate("from"), status);
    // The client would go on, yet the operation must end by itself after one question.
    EXPECT_EQ(questions, 1);
    std::filesystem::remove_all(At("to/from"));
  }
}

}  // namespace
