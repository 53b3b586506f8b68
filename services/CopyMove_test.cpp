// Copies and moves as a client starts them, with the real helper program.
#include "services/ClientOperationTest.h"

namespace {

using testing::ElementsAre;
using testing::IsEmpty;

class CopyMoveTest : public ClientOperationTest {
 protected:
  // The answers to the conflicts, one for each record; the last one holds for the rest.
  std::vector<OperationResolution> fAnswers = {kResolutionCancel};
  std::vector<uint32_t> fConflicts;  // of each record, when the client was asked

  void SetUp() override {
    ClientOperationTest::SetUp();
    fAnswer = [this](OperationErrorRecord& question) {
      question.resolution = question.error ? fAnswerToError : kResolutionNone;
      if (question.error) return;
      for (size_t i = 0; i < fRecords.size(); ++i) {
        fConflicts.push_back(static_cast<uint32_t>(fRecords[i].conflicts));
        if (fRecords[i].conflicts != kConflictNone && fRecords[i].resolution == kResolutionNone)
          fRecords[i].resolution = fAnswers[std::min(i, fAnswers.size() - 1)];
      }
    };
    fOptions.uniqueName = [](const BrindaUniStr255* base, const BrindaUniStr255* suffix,
                             NodeNameSyntaxHint, BrindaUniStr255* name) {
      TString text(*base);
      const TString extension(*suffix);
      if (text.EndsWith(extension)) text = text.SubString(0, text.Length() - extension.Length());
      (text + "+"_qk + extension).CopyToBrindaUniStr255(name);
      return kStatusOK;
    };
  }

  // Does the same with each item. The names are those in the test's folder.
  void Operate(OperationType type, const Names& items, const std::string& folder) {
    const TNodePtr destination = Node(folder);
    for (const std::string& item : items) Add(Node(item), type, destination);
    Start();
  }

  // Everything in the test's folder: "folder/", "file=text".
  Names Tree() const {
    Names names;
    for (const auto& each : std::filesystem::recursive_directory_iterator(At(""))) {
      const std::string name = each.path().lexically_relative(At("")).string();
      if (name.ends_with(".VK_Store")) continue;
      names.push_back(each.is_directory() ? name + "/" : name + "=" + Read(name));
    }
    std::ranges::sort(names);
    return names;
  }

  OperationResolution fAnswerToError = kResolutionCancel;
};

TEST_F(CopyMoveTest, MovesWithinTheVolumeAtOnce) {
  File("a", "1");
  Folder("to");
  Operate(kOperationMove, {"a"}, "to");
  EXPECT_THAT(Tree(), ElementsAre("to/", "to/a=1"));
  EXPECT_EQ(fRecords[0].completedOperation, kOperationMove);
  EXPECT_THAT(fReports, ElementsAre("completed"));
}

TEST_F(CopyMoveTest, ATakenNameIsTheClientsToDecide) {
  struct Case {
    OperationResolution answer;
    Names tree;
  };
  const Case cases[] = {
      {kResolutionSkip, {"a=1", "to/", "to/a=old"}},
      {kResolutionCancel, {"a=1", "to/", "to/a=old"}},
      {kResolutionReplace, {"to/", "to/a=1"}},
      {kResolutionKeepBoth, {"to/", "to/a+=1", "to/a=old"}},
  };
  for (const Case& each : cases) {
    SCOPED_TRACE(each.answer);
    File("a", "1");
    Folder("to");
    File("to/a", "old");
    Sync(Node("to"));
    fAnswers = {each.answer};
    Operate(kOperationMove, {"a"}, "to");
    EXPECT_EQ(Tree(), each.tree);
    EXPECT_THAT(fReports, ElementsAre("conflicts", "completed"));
    fRecords.clear();
    for (const char* name : {"a", "to"}) std::filesystem::remove_all(At(name));
    Sync(Node());
  }
}

// The client has agreed to lose one item.
TEST_F(CopyMoveTest, ReplacingTwiceLosesNoItemOfTheSelection) {
  for (const char* folder : {"1", "2", "to"}) Folder(folder);
  File("1/x", "one");
  File("2/x", "two");
  File("to/x", "old");
  fAnswers = {kResolutionReplace};
  Operate(kOperationMove, {"1/x", "2/x"}, "to");
  EXPECT_THAT(Tree(), ElementsAre("1/", "2/", "2/x=two", "to/", "to/x=one"));
  EXPECT_THAT(fReports, ElementsAre("conflicts", Error(kStatusExists), "completed"));
}

TEST_F(CopyMoveTest, RenamesInPlace) {
  File("old", "1");
  File("taken", "2");
  PropertyList properties;
  const auto rename = [&](const char* name) {
    (*properties.fMap)[prName] = TPropertyValue(TString(name));
    OperationRecord& record = Add(Node("old"), kOperationRename, Node());
    record.properties = ToNodePropertyListRef(&properties);
    Start();
    fRecords.clear();
  };
  rename("taken");
  EXPECT_THAT(Tree(), ElementsAre("old=1", "taken=2"));
  EXPECT_THAT(fReports, ElementsAre(Error(kStatusExists), "completed"));
  rename("a/b");
  EXPECT_THAT(Tree(), ElementsAre("a:b=1", "taken=2"));
}

TEST_F(CopyMoveTest, AFolderDoesNotMoveIntoItself) {
  Folder("a");
  Folder("a/b");
  Operate(kOperationMove, {"a"}, "a/b");
  EXPECT_THAT(Tree(), ElementsAre("a/", "a/b/"));
  EXPECT_THAT(fReports, ElementsAre(Error(kStatusInsideItself), "completed"));
}

TEST_F(CopyMoveTest, TheTrashTakesItemsOfOneName) {
  Folder("trash");
  File("trash/a.txt", "old");
  File("a.txt", "new");
  Add(Node("a.txt"), kOperationMove, Node("trash")).options = kOperationToTrash;
  Start();
  EXPECT_THAT(Tree(), ElementsAre("trash/", "trash/a+.txt=new", "trash/a.txt=old"));
  EXPECT_THAT(fReports, ElementsAre("completed"));
}

TEST_F(CopyMoveTest, DeletesWhatIsSelected) {
  Folder("a");
  File("a/b");
  File("c");
  File("stays");
  for (const char* name : {"a", "c"}) Add(Node(name), kOperationDelete);
  Start();
  EXPECT_THAT(Tree(), ElementsAre("stays="));
  EXPECT_FALSE(Node("a"));
}

TEST_F(CopyMoveTest, ALockedItemMovesWhenTheClientUnlocksIt) {
  Folder("to");
  FileNode("a", "1")->GetFSInfo()->SetIsUserLocked(true);
  fAnswers = {kResolutionUnlock};
  Operate(kOperationMove, {"a"}, "to");
  EXPECT_THAT(Tree(), ElementsAre("to/", "to/a=1"));
  EXPECT_TRUE(Node("to/a")->GetFSInfo()->IsLocked());
}

// -- Copies

TEST_F(CopyMoveTest, CopiesATree) {
  Folder("a");
  Folder("a/b");
  File("a/b/c", "text");
  Folder("to");
  Operate(kOperationCopy, {"a"}, "to");
  EXPECT_THAT(Tree(),
              ElementsAre("a/", "a/b/", "a/b/c=text", "to/", "to/a/", "to/a/b/", "to/a/b/c=text"));
  EXPECT_EQ(fRecords[0].completedOperation, kOperationCopy);
  EXPECT_EQ(TNode::NodeFromNodeRef(fRecords[0].targetNode), Node("to/a").get());
  EXPECT_THAT(fReports, ElementsAre("completed"));
}

TEST_F(CopyMoveTest, ACopyGetsTheAnswerOfTheClient) {
  struct Case {
    const char* source;
    const char* existing;  // a folder ends in "/"
    OperationResolution answer;
    Names tree;  // of the destination
  };
  const Case cases[] = {
      {"file", "file", kResolutionSkip, {"to/", "to/x=old"}},
      {"file", "file", kResolutionReplace, {"to/", "to/x=new"}},
      {"file", "file", kResolutionKeepBoth, {"to/", "to/x+=new", "to/x=old"}},
      {"file", "folder", kResolutionReplace, {"to/", "to/x=new"}},
      {"folder", "file", kResolutionReplace, {"to/", "to/x/", "to/x/new="}},
      {"folder", "file", kResolutionMerge, {"to/", "to/x=old"}},
      {"folder", "folder", kResolutionReplace, {"to/", "to/x/", "to/x/new="}},
      {"folder", "folder", kResolutionMerge, {"to/", "to/x/", "to/x/new=", "to/x/old="}},
  };
  const auto make = [this](const std::string& path, const std::string& kind, const char* text) {
    if (kind == "folder") Folder(path);
    File(kind == "folder" ? path + "/" + text : path, kind == "folder" ? "" : text);
  };
  for (const Case& each : cases) {
    SCOPED_TRACE(std::string(each.source) + " over " + each.existing + ", answer " +
                 std::to_string(each.answer));
    Folder("to");
    make("x", each.source, "new");
    make("to/x", each.existing, "old");
    Sync(Node("to"));
    fAnswers = {each.answer};
    Operate(kOperationCopy, {"x"}, "to");
    Names tree = Tree();
    std::erase_if(tree, [](const std::string& name) { return !name.starts_with("to/"); });
    EXPECT_EQ(tree, each.tree);
    fRecords.clear();
    for (const char* name : {"x", "to"}) std::filesystem::remove_all(At(name));
    Sync(Node());
  }
}

TEST_F(CopyMoveTest, ACopyInItsOwnFolderGetsAnotherName) {
  File("a.txt", "1");
  fAnswers = {kResolutionKeepBoth};
  Operate(kOperationCopy, {"a.txt"}, "");
  EXPECT_THAT(Tree(), ElementsAre("a+.txt=1", "a.txt=1"));
}

}  // namespace
