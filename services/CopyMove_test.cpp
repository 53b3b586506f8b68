// Copies and moves as a client starts them, with the real helper program.
#include "operations/OperationTest.h"
#include "services/CopyMoveOperation.h"

namespace {

using testing::ElementsAre;
using testing::IsEmpty;

class CopyMoveTest : public OperationTest {
 protected:
  // The answers to the conflicts, one for each record; the last one holds for the rest.
  std::vector<OperationResolution> fAnswers = {kResolutionCancel};
  std::vector<uint32_t> fConflicts;  // of each record, when the client was asked

  void SetUp() override {
    OperationTest::SetUp();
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
    Run();
  }
  void Run() {
    const TRef<TOperation*> operation = MakeCopyMoveOperation(
        fRecords.front().requestedOperation, Selector(), TString(), fOperationOptions);
    ListenTo(*operation);
    OperationTest::Run(operation);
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
    fReports.clear();
    for (const char* name : {"a", "to"}) std::filesystem::remove_all(At(name));
    Sync(Node());
  }
}

}  // namespace
