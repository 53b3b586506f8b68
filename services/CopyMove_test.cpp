// Copies and moves as a client starts them, with the real helper program.
#include <csignal>
#include <fstream>

#include "services/ClientOperationTest.h"
#include "tests/FakeSources.h"
#include "tests/InterceptedCalls.h"
#include "tests/MountedVolume.h"

namespace {

using testing::ElementsAre;
using testing::IsEmpty;

// Plays the client: a test lays out files, adds records, starts the operation and compares the
// tree and the reports with what it expects. Questions are answered from fAnswers and
// fAnswerToError, and free names come from a fixed rule, so that results can be foretold.
class CopyMoveTest : public ClientOperationTest {
 protected:
  // The answers to the conflicts, one for each record; the last one holds for the rest.
  std::vector<OperationResolution> fAnswers = {kResolutionCancel};
  bool fAnswersAll = false;          // also for records without conflicts
  std::vector<uint32_t> fConflicts;  // of each record, when the client was asked

  void SetUp() override {
    ClientOperationTest::SetUp();
    // A question that carries an error is answered as a whole. One about conflicts is answered in
    // the records, so its own resolution stays kResolutionNone.
    fAnswer = [this](OperationErrorRecord& question) {
      question.resolution = question.error ? fAnswerToError : kResolutionNone;
      if (question.error) return;
      // With three records and one answer the index is 0 each time; with two answers it is 0, 1,
      // 1. fAnswers must therefore not be empty.
      for (size_t i = 0; i < fRecords.size(); ++i) {
        // Records without a conflict are noted too, as kConflictNone, so each question adds as
        // many entries as there are records.
        fConflicts.push_back(static_cast<uint32_t>(fRecords[i].conflicts));
        if (fAnswersAll ||
            (fRecords[i].conflicts != kConflictNone && fRecords[i].resolution == kResolutionNone))
          fRecords[i].resolution = fAnswers[std::min(i, fAnswers.size() - 1)];
      }
    };
    // Puts "+" before the extension: "a.txt" with ".txt" gives "a+.txt". The extension is cut off
    // first, or it would appear twice. The function does not look at the disk.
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
    // The records stand in the order of the items, which fAnswers and the tests' use of
    // fRecords[0] rely on.
    for (const std::string& item : items) Add(Node(item), type, destination);
    Start();
  }

  // It is the only process that a test starts.
  static void KillHelper() {
    // Linux lists children by the thread that started them, so every thread of the process is
    // looked at. SIGKILL leaves the helper no chance to tidy up.
    for (const auto& thread : std::filesystem::directory_iterator("/proc/self/task")) {
      std::ifstream children(thread.path() / "children");
      for (pid_t child = 0; children >> child;) kill(child, SIGKILL);
    }
  }

  // Everything in the test's folder: "folder/", "file=text".
  Names Tree() const {
    Names names;
    for (const auto& each : std::filesystem::recursive_directory_iterator(At(""))) {
      const std::string name = each.path().lexically_relative(At("")).string();
      // These files are no part of what a test has laid out and would upset the comparison.
      if (name.ends_with(".VK_Store")) continue;
      names.push_back(each.is_directory() ? name + "/" : name + "=" + Read(name));
    }
    // The iterator promises no order. Sorted by bytes, "+" comes before "/" and "/" before "=",
    // hence "a+=1" before "a/" in the expected lists.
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
  // No "conflicts" among the reports: the client was not asked anything.
  EXPECT_THAT(fReports, ElementsAre("completed"));
}

TEST_F(CopyMoveTest, ATakenNameIsTheClientsToDecide) {
  struct Case {
    OperationResolution answer;
    Names tree;
  };
  // Skipping and cancelling leave the same tree, as there is only one record. Keeping both puts
  // the moved item under the name that uniqueName makes.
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
    // Lets the folder's node learn of "to/a", which was written behind its back.
    Sync(Node("to"));
    fAnswers = {each.answer};
    Operate(kOperationMove, {"a"}, "to");
    EXPECT_EQ(Tree(), each.tree);
    EXPECT_THAT(fReports, ElementsAre("conflicts", "completed"));
    // The next case needs the same start: no records, no files, and a root node that knows they
    // are gone.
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
  // The one answer serves both records. The first replaces "old"; the second then finds "one"
  // under the name, which the client did not agree to lose, so it fails and stays in its folder.
  Operate(kOperationMove, {"1/x", "2/x"}, "to");
  EXPECT_THAT(Tree(), ElementsAre("1/", "2/", "2/x=two", "to/", "to/x=one"));
  EXPECT_THAT(fReports, ElementsAre("conflicts", Error(kStatusExists), "completed"));
}

// Here "to" is empty at first, so only the first item of the selection can be in the second one's
// way. The answer to replace does not extend to it, and the second record ends with kStatusBusy.
TEST_F(CopyMoveTest, AnItemThatHasJustMovedIsNotReplaced) {
  for (const char* folder : {"1", "2", "to"}) Folder(folder);
  File("1/x", "one");
  File("2/x", "two");
  fAnswers = {kResolutionReplace};
  Operate(kOperationMove, {"1/x", "2/x"}, "to");
  EXPECT_THAT(Tree(), ElementsAre("1/", "2/", "2/x=two", "to/", "to/x=one"));
  EXPECT_THAT(fReports, ElementsAre("conflicts", Error(kStatusBusy), "completed"));
}

TEST_F(CopyMoveTest, OneAnswerMayBeGivenForAllRecords) {
  // "free" has no conflict but gets the answer too. It must arrive as if nothing had been said
  // about it.
  fAnswersAll = true;
  for (const OperationType type : {kOperationCopy, kOperationMove}) {
    for (const OperationResolution answer : {kResolutionReplace, kResolutionMerge}) {
      SCOPED_TRACE(std::to_string(type) + ", answer " + std::to_string(answer));
      for (const char* folder : {"x", "to", "to/x"}) Folder(folder);
      File("x/new");
      File("free", "1");
      fAnswers = {answer};
      Operate(type, {"x", "free"}, "to");
      EXPECT_EQ(Read("to/free"), "1");
      // Holds for replacing and for merging alike, since both bring the source's contents.
      EXPECT_TRUE(std::filesystem::exists(At("to/x/new")));
      EXPECT_THAT(fReports, ElementsAre("conflicts", "completed"));
      fRecords.clear();
      for (const char* name : {"x", "free", "to"}) std::filesystem::remove_all(At(name));
      Sync(Node());
    }
  }
}

// Nobody was asked about what is in a drop box, since it takes no placeholders.
TEST_F(CopyMoveTest, AnAnswerForAllRecordsReplacesNothingInADropBox) {
  for (const char* folder : {"box", "to"}) {
    Folder(folder);
    File(std::string(folder) + "/x", "old");
  }
  File("x", "new");
  // Write and search without read is what makes the folder a drop box: items can be put in, but
  // not listed.
  std::filesystem::permissions(At("box"), std::filesystem::perms{0333});
  fAnswersAll = true;
  fAnswers = {kResolutionReplace};
  // The same source goes to both folders. Only the first record has a conflict to report; the
  // second carries an answer to a question that was not put.
  Add(Node("x"), kOperationCopy, Node("to"));
  Add(Node("x"), kOperationCopy, Node("box"));
  Start();
  // "box/x" can still be read by its name, because that needs only the right to search.
  EXPECT_EQ(Read("to/x") + ", " + Read("box/x"), "new, old");
  EXPECT_THAT(fReports, ElementsAre("conflicts", Error(kStatusExists), "completed"));
  // A folder that cannot be listed cannot be emptied either.
  std::filesystem::permissions(At("box"), std::filesystem::perms{0700});
}

TEST_F(CopyMoveTest, WhatTheUserSavesIntoAPlaceholderStaysWhenTheHelperDies) {
  for (const char* folder : {"to", "a"}) Folder(folder);
  // "to/x" is there only to raise a conflict, so that the client is asked while "a" and "b"
  // already have their placeholders.
  for (const char* file : {"to/x", "x", "a/inside", "b"}) File(file, "1");
  fAnswers = {kResolutionSkip};
  // The fixture's answer is captured by copy, because the assignment replaces fAnswer. Called
  // through the member, it would call itself without end.
  fAnswer = [this, answer = fAnswer](OperationErrorRecord& question) {
    if (!question.error) {
      // One entry in the folder and a few bytes in the file are enough for both to count as
      // holding something. They are saved before the kill, so a helper that is started later knows
      // nothing of them.
      File("to/a/saved", "by the user");
      File("to/b", "by the user");
      KillHelper();
    }
    answer(question);
  };
  Operate(kOperationCopy, {"x", "a", "b"}, "to");
  EXPECT_EQ(Read("to/a/saved"), "by the user");
  EXPECT_EQ(Read("to/b"), "by the user");
}

// -- Names that the client gives

TEST_F(CopyMoveTest, ReplacesTheItemThatHasTheGivenName) {
  // The conflict must be looked for under the name in the properties. "to/x" has the source's own
  // name and must survive.
  PropertyList properties;
  (*properties.fMap)[prName] = TPropertyValue("given"_qk);
  fOperationOptions = kOperationNamesByProperty;
  fAnswers = {kResolutionReplace};
  for (const OperationType type : {kOperationCopy, kOperationMove, kOperationPutBack}) {
    Folder("to");
    // Written anew for each type, since a move and a putting back take it away.
    File("x", "new");
    File("to/x", "other");
    File("to/given", "old");
    Sync(Node("to"));
    Add(Node("x"), type, Node("to")).properties = ToNodePropertyListRef(&properties);
    Start();
    EXPECT_EQ(Read("to/given") + ", " + Read("to/x"), "new, other") << type;
    fRecords.clear();
  }
}

// Nothing can be called "..", so the name is a conflict for the client and not an error. Skipping
// leaves "x" in place for the second round.
TEST_F(CopyMoveTest, ABadNameIsAConflict) {
  PropertyList properties;
  (*properties.fMap)[prName] = TPropertyValue(".."_qk);
  fOperationOptions = kOperationNamesByProperty;
  fAnswers = {kResolutionSkip};
  Folder("to");
  File("x", "1");
  for (const OperationType type : {kOperationCopy, kOperationMove}) {
    Add(Node("x"), type, Node("to")).properties = ToNodePropertyListRef(&properties);
    Start();
    EXPECT_THAT(fReports, ElementsAre("conflicts", "completed")) << type;
    fRecords.clear();
  }
  // Gathered over both rounds, one record in each.
  EXPECT_THAT(fConflicts, testing::Each(static_cast<uint32_t>(kConflictBadName)));
  EXPECT_THAT(Tree(), ElementsAre("to/", "x=1"));
}

// The destination is the folder that the item is in already, so putting it back comes down to a
// rename, with no conflict.
TEST_F(CopyMoveTest, PutsBackUnderItsNameWhatIsInItsFolder) {
  File("x", "1");
  PropertyList properties;
  (*properties.fMap)[prName] = TPropertyValue("former"_qk);
  fOperationOptions = kOperationNamesByProperty;
  Add(Node("x"), kOperationPutBack, Node()).properties = ToNodePropertyListRef(&properties);
  Start();
  EXPECT_THAT(Tree(), ElementsAre("former=1"));
}

TEST_F(CopyMoveTest, RenamesInPlace) {
  File("old", "1");
  File("taken", "2");
  PropertyList properties;
  // Each call changes the same list and starts an operation of its own. The destination of a
  // rename is the folder that holds the item.
  const auto rename = [&](const char* name) {
    (*properties.fMap)[prName] = TPropertyValue(TString(name));
    OperationRecord& record = Add(Node("old"), kOperationRename, Node());
    record.properties = ToNodePropertyListRef(&properties);
    Start();
    fRecords.clear();
  };
  // A rename to a taken name is reported as an error, not as a conflict to be resolved, and both
  // items stay.
  rename("taken");
  EXPECT_THAT(Tree(), ElementsAre("old=1", "taken=2"));
  EXPECT_THAT(fReports, ElementsAre(Error(kStatusExists), "completed"));
  // A slash separates folders in a path, so on the disk the name has a colon in its place.
  rename("a/b");
  EXPECT_THAT(Tree(), ElementsAre("a:b=1", "taken=2"));
}

// This too is an error and no conflict: no answer could make the move possible.
TEST_F(CopyMoveTest, AFolderDoesNotMoveIntoItself) {
  Folder("a");
  Folder("a/b");
  Operate(kOperationMove, {"a"}, "a/b");
  EXPECT_THAT(Tree(), ElementsAre("a/", "a/b/"));
  EXPECT_THAT(fReports, ElementsAre(Error(kStatusInsideItself), "completed"));
}

// The name "a" is taken in the destination by the very folder that holds the source. Replacing it
// would delete the source along with it, hence a conflict of its own kind; keeping both moves the
// file out as "a+".
TEST_F(CopyMoveTest, TheFolderAroundAnItemIsNotReplacedByIt) {
  Folder("a");
  File("a/a", "1");
  fAnswers = {kResolutionKeepBoth};
  Operate(kOperationMove, {"a/a"}, "");
  EXPECT_THAT(fConflicts, ElementsAre(static_cast<uint32_t>(kConflictHoldsSource)));
  EXPECT_THAT(Tree(), ElementsAre("a+=1", "a/"));
}

TEST_F(CopyMoveTest, TheTrashTakesItemsOfOneName) {
  Folder("trash");
  File("trash/a.txt", "old");
  File("a.txt", "new");
  // Nobody is asked about a taken name in the trash: the item gets a free one by itself. Had there
  // been a question, the reports would show it and the fixture's default answer would cancel.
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
  // Deletions have no destination. The folder goes together with what is in it.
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
  // The client's answer unlocks the item for the move only; at its new place it is locked again.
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
  // The record hands the client the node of the finished copy, the same one that is found under
  // its path.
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
  // Merging needs a folder on both sides: over a file it leaves the old item alone. Between
  // folders, replacing drops "old" while merging keeps it next to "new".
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
  // The text is a file's contents, or the name of an empty file within a folder: "new" gives
  // "x=new" for a file and "x/new=" for a folder.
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
    // The source is left out, as the cases list the destination alone.
    std::erase_if(tree, [](const std::string& name) { return !name.starts_with("to/"); });
    EXPECT_EQ(tree, each.tree);
    fRecords.clear();
    for (const char* name : {"x", "to"}) std::filesystem::remove_all(At(name));
    Sync(Node());
  }
}

// The source itself takes the name, so the copy is the one that must be called something else.
TEST_F(CopyMoveTest, ACopyInItsOwnFolderGetsAnotherName) {
  File("a.txt", "1");
  fAnswers = {kResolutionKeepBoth};
  Operate(kOperationCopy, {"a.txt"}, "");
  EXPECT_THAT(Tree(), ElementsAre("a+.txt=1", "a.txt=1"));
}

// A part of the volume that cannot rename the item copies it, and may fail to remove the source.
TEST_F(CopyMoveTest, HalfAMoveIsAFailureAndAsksForNoMoreRights) {
  Folder("to");
  Add(FileNode("x", "1"), kOperationMove, Node("to"));
  // Would answer any request; the test shows at the end that none has come.
  ScriptedHelper helper([](const VrelMessage&, VrelMessage&) { return kStatusExists; });
  const TRef<TOperation*> operation = CreateNewOperation(Selector(), "", kOperationNoOptions);
  int32_t status = kStatusOK;
  const auto move = [&] {
    TString path;
    bool changed = false;
    status =
        operation->Move({Node("x"), Node("to"), /*newName=*/nullptr, false, false}, path, changed);
  };
  // Until "to/x" exists both calls fail with EXDEV, as between volumes, so the item is copied.
  // After that EACCES keeps the source from being removed. Such a refusal would usually call for
  // more rights, but here the copy is made already.
  if (!InterceptCalls(
          {SYS_renameat2, SYS_unlinkat}, [&] { return Has("to/x") ? EACCES : EXDEV; }, move))
    GTEST_SKIP() << "no calls can be intercepted";
  EXPECT_EQ(status, kStatusNotDeleted);
  // One "1" from each place: both files are whole.
  EXPECT_EQ(Read("x") + Read("to/x"), "11");
  EXPECT_THAT(helper.Received(), IsEmpty());
}

// Its source may be gone.
TEST_F(CopyMoveTest, ACopyThatIsWholeStaysWhateverElseFails) {
  using namespace HelperProtocol;
  const std::string copy = At("to/x");
  Folder("to");
  File("x", "1");
  ScriptedHelper helper([&](const VrelMessage& request, VrelMessage& reply) {
    const std::string name = request.get(kRequest);
    if (name == kChildCreateLock.request) {
      TFSInfo::Ptr made;
      reply.set(kResultPath, copy);
      // The script does the helper's work and makes a real placeholder, so that there is something
      // that could be deleted.
      return RecordTest::Record("to")->CreateFile("x", nullptr, {.type = TQkURLInfo::kLockFileType},
                                                  made);
    }
    // Other requests succeed without doing anything, a deletion included, which is why the
    // requests themselves are checked below.
    if (name != kRunCopyMove.request) return kStatusOK;
    // The item is still an empty placeholder, so only this part of the reply tells that the copy
    // is complete, although the status is an error.
    reply.set(kCompletedOperation, kOperationCopy);
    return kStatusIOError;
  });
  Operate(kOperationCopy, {"x"}, "to");
  EXPECT_THAT(fReports, ElementsAre(Error(kStatusIOError), "completed"));
  EXPECT_TRUE(Has("to/x"));
  EXPECT_THAT(helper.Received(), testing::Not(testing::Contains(kDeleteItem.request)));
}

// -- Items whose contents a provider has

class CopyFromProvider : public CopyMoveTest {
 protected:
  // The provider is registered and its domain set before the base class sets up, and "box" must
  // exist before the domain names it.
  void SetUp() override {
    const FakeSources sources(SourceMode::Providers);
    ASSERT_TRUE(sources.Register());
    fProviders = sources.providers;
    Folder("box");
    fProviders->SetDomains({{.identifier = "box", .name = "Box", .storagePaths = {At("box")}}});
    CopyMoveTest::SetUp();
    Folder("box/a");
    File("box/a/b", "text");
    // Marks the file as one whose contents are not on the disk, so that copying it has to ask the
    // provider.
    MakeDataless(At("box/a/b"));
    Folder("to");
    fAnswers = {kResolutionNone};
  }

  std::shared_ptr<FakeProviders> fProviders;
};

TEST_F(CopyFromProvider, BringsTheContentsFirst) {
  fProviders->materializer.Set([&](tamsket::Path, bool isDeep, const auto& reply) {
    // The record is the folder, and the missing contents are further down, so everything below it
    // must be asked for.
    EXPECT_TRUE(isDeep);
    // Stands for the arrival of the contents: without the attribute the file is an ordinary one
    // again.
    removexattr(At("box/a/b").c_str(), tamsket::kDatalessAttribute);
    reply(tamsket::Done());
    return nullptr;
  });
  Operate(kOperationCopy, {"box/a"}, "to");
  EXPECT_EQ(Read("to/a/b"), "text");
}

TEST_F(CopyFromProvider, CopiesNothingWhenTheyDoNotCome) {
  fProviders->materializer.Set([](tamsket::Path, bool, const auto& reply) {
    reply(tamsket::Failure{.code = EIO});
    return nullptr;
  });
  Operate(kOperationCopy, {"box/a"}, "to");
  EXPECT_THAT(fReports, testing::Contains(Error(kStatusIOError)));
  // The failure leaves no placeholder behind either.
  EXPECT_FALSE(Has("to/a"));
}

// -- Volumes

class CopyMoveAsRoot : public CopyMoveTest {
 protected:
  void SetUp() override {
    // Returns before anything is mounted and before the base class sets up; the body of the test
    // is then not run.
    if (!gMountsArePrivate) GTEST_SKIP() << "only root may mount";
    Folder("volume");
    ASSERT_EQ(mount("memory", At("volume").c_str(), "tmpfs", 0, "size=4m"), 0);
    CopyMoveTest::SetUp();
  }
  void TearDown() override {
    CopyMoveTest::TearDown();
    // Comes after the base class is done with the volume. MNT_DETACH takes it away even if
    // something in it is still open, and where nothing is mounted the call just fails.
    umount2(At("volume").c_str(), MNT_DETACH);
  }
};

TEST_F(CopyMoveAsRoot, MovesToAnotherVolumeWhenForced) {
  for (const OperationType type : {kOperationForcedMove, kOperationPutBack}) {
    Folder("a");
    File("a/b", "1");
    Children(Node());
    // Held across the operation, because the path no longer leads to the node afterwards, and the
    // node itself has to know that its item is gone.
    const TNodePtr source = Node("a");
    Operate(type, {"a"}, "volume");
    EXPECT_THAT(Tree(), ElementsAre("volume/", "volume/a/", "volume/a/b=1"));
    EXPECT_THAT(fReports, ElementsAre("completed"));
    EXPECT_TRUE(source->IsRemoved());
    fRecords.clear();
    // Only the contents go; the volume stays mounted for the second type.
    std::filesystem::remove_all(At("volume/a"));
    Sync(Node("volume"));
  }
}

TEST_F(CopyMoveAsRoot, ReplacingAnItemByItselfDeletesNothing) {
  Folder("a");
  File("a/x", "1");
  Folder("second");
  // Both folders now show the same file under two paths. Deleting "second/x" to make room would
  // delete the source.
  ASSERT_EQ(mount(At("a").c_str(), At("second").c_str(), nullptr, MS_BIND, nullptr), 0);
  fOperationOptions = kOperationNamesByProperty;  // else it is known to be there already
  fAnswers = {kResolutionReplace};
  for (const OperationType type : {kOperationCopy, kOperationMove, kOperationForcedMove}) {
    Operate(type, {"a/x"}, "second");
    EXPECT_EQ(Read("a/x"), "1") << type;
    // The answer to replace has been turned into skipping.
    EXPECT_EQ(fRecords[0].resolution, kResolutionSkip) << type;
    fRecords.clear();
  }
  umount2(At("second").c_str(), MNT_DETACH);
}

TEST_F(CopyMoveAsRoot, AFailedReplacementIsReportedOnce) {
  for (const char* folder : {"x", "to", "to/x", "to/x/mounted"}) Folder(folder);
  const std::string inside = At("to/x/mounted");
  // A folder in which something is mounted cannot be removed, so replacing "to/x" is bound to
  // fail.
  ASSERT_EQ(mount(At("volume").c_str(), inside.c_str(), nullptr, MS_BIND, nullptr), 0);
  fAnswers = {kResolutionReplace};
  Operate(kOperationCopy, {"x"}, "to");
  // The one failure leads to one error, not to another when the copy is given up.
  EXPECT_THAT(fReports, ElementsAre("conflicts", Error(kStatusBusy), "completed"));
  umount2(inside.c_str(), MNT_DETACH);
}

}  // namespace
