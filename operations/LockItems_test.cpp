/*
 * Runs placeholders through a scripted operation on a real folder: making one, deleting it again,
 * and leaving alone a user's file that looks the same. Two tests call the lock item methods
 * directly on the first record, and the last one lets the operation run into a conflict that is
 * skipped.
 */
#include "nodes/children/ChildCreator.h"
#include "operations/OperationTest.h"

namespace {

class LockItems : public OperationTest {
 protected:
  // A new file of the user's is empty and of the type of a placeholder.
  TNodePtr UsersFile(const std::string& name) const {
    TNodePtr file;
    // ASSERT_EQ cannot stand in a function that returns a value, so a failure is noted here and
    // the test goes on.
    EXPECT_EQ(fFolder->CreateNewChild(
                  {.kind = TChildCreator::Kind::EmptyFile, .name = TString(name)}, file),
              kStatusOK);
    return file;
  }
  static int32_t Nothing(const std::string&, const Record&) { return kStatusOK; }

  void SetUp() override {
    OperationTest::SetUp();
    fFolder = FolderNode("to");
  }

  TNodePtr fFolder;
};

TEST_F(LockItems, StandForWhatIsToComeUntilTheyAreDeleted) {
  const TNodePtr source = FileNode("a");
  // The comment is copied to the placeholder's store records, and the end of the test checks that
  // it has gone with them.
  Put(source, prWayfenComment, TString("mine"));
  Add(source, kOperationCopy, fFolder);
  const TRef<ScriptedOperation*> operation = Make(Nothing);
  const Record record = operation->FirstRecord();
  TNodePtr placeholder;
  ASSERT_EQ(operation->CreateNewChildLockItem(fFolder, *record, "a", source, placeholder),
            kStatusOK);
  EXPECT_EQ(Node("to/a"), placeholder);
  EXPECT_TRUE(placeholder->LowLevelIsLockFile());

  const TNodePtr users = UsersFile("users");
  // It is refused although busy folders are included, because the operation has not entered this
  // node among its placeholders.
  EXPECT_EQ(operation->DeleteChildLockItem(fFolder, *record, users, /*alsoBusyFolders=*/true),
            kStatusNoItem);
  EXPECT_TRUE(Has("to/users"));
  EXPECT_EQ(operation->DeleteChildLockItem(fFolder, *record, placeholder, /*alsoBusyFolders=*/true),
            kStatusOK);
  EXPECT_FALSE(Has("to/a"));
  EXPECT_TRUE(placeholder->IsRemoved());
  // A new file of the same name must not inherit "mine" from records that the placeholder left in
  // the store.
  EXPECT_EQ(Get<TString>(FileNode("to/a"), prWayfenComment).first, "");
  // Nothing else here ends the operation, so the test completes it and waits for the end before
  // the fixture goes away.
  operation->Completed();
  fEnd.acquire();
}

TEST_F(LockItems, TakeThePlaceOfAFormerItemAndGoWithTheirContents) {
  File("to/a");
  Children(fFolder);
  const TNodePtr former = Node("to/a");
  // The file goes behind the graph's back, so its node is still there when the placeholder of the
  // same name is made and has to be taken out then.
  std::filesystem::remove(At("to/a"));
  Add(FileNode("a"), kOperationCopy, fFolder);
  const TRef<ScriptedOperation*> operation = Make(Nothing);
  const Record record = operation->FirstRecord();
  TNodePtr placeholder;
  ASSERT_EQ(operation->CreateNewChildLockItem(fFolder, *record, "a", Node("a"), placeholder),
            kStatusOK);
  EXPECT_TRUE(former->IsRemoved());
  EXPECT_EQ(Node("to/a"), placeholder);
  EXPECT_EQ(operation->DeleteChildLockItem(fFolder, *record, placeholder, /*alsoBusyFolders=*/true),
            kStatusOK);
  operation->Completed();
  fEnd.acquire();
}

TEST_F(LockItems, SkippingDeletesNoFileOfTheUsers) {
  const TNodePtr users = UsersFile("users");
  Add(FileNode("a"), kOperationCopy, fFolder);
  fConflict = kConflictNameTaken;
  fAnswer = [&](OperationErrorRecord&) { fRecords[0].resolution = kResolutionSkip; };
  Run([&](const std::string& hook, const Record& record) {
    // The record now names the user's file as its target, and skipping must still leave both the
    // file and its node.
    if (hook == "resolve") record->SetTargetNode(users);  // as a move that is done already
    return kStatusOK;
  });
  EXPECT_TRUE(Has("to/users"));
  EXPECT_FALSE(users->IsRemoved());
}

}  // namespace
