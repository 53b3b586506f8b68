/*
 * Sends requests to a helper as a client would, and compares the status, the reply and the
 * messages with what is on the disk afterwards. The cases cover taken names, missing rights,
 * locks, pause and cancel, and copies that are resumed. Most of them prepare files below a common
 * root, perform one operation and then list names, so that a lost item shows as well as one left
 * over.
 */
#include <chrono>
#include <future>
#include <thread>

#include "fsaccess/items/SpecialDates.h"
#include "helper/HelperTest.h"
#include "platform/files/FolderChanges.h"

using namespace HelperProtocol;

namespace {

class CopyingTest : public HelperTest {
 protected:
  using HelperTest::Request;

  int32_t Place(const std::string& source, const std::string& folder, const std::string& name) {
    return Send(
        Request(kChildCreateLock.request, source).set(kParentPath, At(folder)).set(kNewName, name));
  }
  VrelMessage Request(const Late& kind, OperationType type, const std::string& source,
                      const std::string& folder) const {
    return Request(kind.request, source)
        .set(kRequestedOperation, type)
        .set(kDestinationPath, At(folder));
  }
  // Copies or moves the item.
  int32_t Perform(OperationType type, const std::string& source, const std::string& folder,
                  int64_t options = 0) {
    return Send(Request(kRunCopyMove, type, source, folder).set(kMoveCopyOptions, options));
  }
  int64_t Completed() const { return reply.get(kCompletedOperation); }

  // For a folder the text is both name and content of the file inside: "old" in "to/item" makes
  // "to/item/old". For a link it is the target, which need not exist. Other kinds, such as
  // "placeholder" or an empty one, make nothing.
  void Make(const std::string& kind, const std::string& name, const std::string& text) const {
    if (kind == "file") File(name, text);
    if (kind == "folder") File(name + "/" + text, text);
    if (kind != "link") return;
    // create_symlink makes no folders, so the one around the link has to be there.
    Folder(std::filesystem::path(name).parent_path());
    std::filesystem::create_symlink(text, At(name));
  }
};

// Runs 14 cases with each of the 3 operations. A refusal has to leave all names as they were.
TEST_F(CopyingTest, AnItemGoesOnlyWhereNothingIsLost) {
  constexpr int64_t kNone = 0;
  constexpr struct {
    const char* source;
    const char* there;  // beforehand; "placeholder" is the helper's
    int64_t options;
    int32_t status;
  } kCases[] = {
      {"file", "", kNone, kStatusOK},
      {"folder", "", kNone, kStatusOK},
      {"link", "", kNone, kStatusOK},
      {"file", "placeholder", kNone, kStatusOK},
      {"folder", "placeholder", kNone, kStatusOK},
      {"link", "placeholder", kNone, kStatusOK},
      {"file", "file", kNone, kStatusExists},
      {"file", "folder", kNone, kStatusExists},
      {"folder", "folder", kNone, kStatusExists},
      {"link", "link", kNone, kStatusExists},
      {"folder", "folder", kCopyMerges, kStatusOK},
      {"folder", "file", kCopyMerges, kStatusNoValue},
      {"folder", "link", kCopyMerges, kStatusNoValue},
      {"file", "folder", kCopyMerges, kStatusNoValue},
  };
  for (const auto& [source, there, options, status] : kCases) {
    for (const OperationType type : {kOperationCopy, kOperationForcedMove, kOperationPutBack}) {
      const std::string what = std::string(source) + " to " + there + " " + std::to_string(type);
      Folder("to");
      Make(source, "from/item", "new");
      if (there == std::string("placeholder")) {
        // Made by the helper itself, for only then does it know the item as its placeholder.
        ASSERT_EQ(Place("from/item", "to", "item"), kStatusOK) << what;
      }
      Make(there, "to/item", "old");
      // Taken after everything is prepared, so that any difference comes from the operation.
      const std::string before = Names("");
      EXPECT_EQ(Perform(type, "from/item", "to", options), status) << what;
      EXPECT_EQ(Completed(), status == kStatusOK ? type : kOperationNone) << what;
      if (status == kStatusOK) {
        EXPECT_EQ(Has("from/item"), type == kOperationCopy) << what;
        // Each of these reads as "if the case is this one, then": for a file the left side is
        // false, and its content is compared.
        EXPECT_TRUE(source != std::string("file") || Read("to/item") == "new") << what;
        EXPECT_TRUE(source != std::string("folder") || Has("to/item/new")) << what;
        // In this table only merges have options and succeed, and a merge must keep what was
        // there.
        EXPECT_TRUE(!options || Has("to/item/old")) << what;
        EXPECT_FALSE(Item("to/item")->IsLockFile()) << what;
      } else {
        EXPECT_EQ(Names(""), before) << what;
      }
      // The next round builds its own items, and leftovers would take their names.
      std::filesystem::remove_all(At("from"));
      std::filesystem::remove_all(At("to"));
    }
  }
}

// The closed files make the helper ask, and while it waits, the test changes a source that has
// been copied already. The move must then leave that file, the unread ones and the socket, and say
// so.
TEST_F(CopyingTest, AMoveLeavesWhatWasNotCopiedOrHasChanged) {
  constexpr int kFiles = 8;
  for (int i = 0; i < kFiles; ++i) {
    File("from/closed" + std::to_string(i), "text");
    SetMode("from/closed" + std::to_string(i), 0);
    File("from/open" + std::to_string(i), "text");
  }
  ASSERT_EQ(Files::MakeSocket(At("from/socket"), 0600), kNoError);
  Folder("to");
  // Nobody knows in which order they come, but at some question a file is there already.
  std::string changed;
  client.answer = [&](const VrelMessage&) {
    // Gives the copy time to finish some of the open files before the test looks.
    std::this_thread::sleep_for(std::chrono::milliseconds(20));
    for (int i = 0; i < kFiles && changed.empty(); ++i) {
      const std::string name = "open" + std::to_string(i);
      // A copy that is missing or not yet whole is passed over: changing its source now could
      // still end up in the copy.
      if (!Has("to/from/" + name) || Read("to/from/" + name) != "text") continue;
      File("from/" + name, "new text");
      // Ends the search for good, so that just one file is changed.
      changed = name;
    }
    return kResolutionSkip;
  };
  EXPECT_EQ(Perform(kOperationForcedMove, "from", "to"), kStatusNotDeleted);
  EXPECT_EQ(Completed(), kOperationForcedMove);
  ASSERT_FALSE(changed.empty());
  // The other seven open files have been moved, so their names are gone.
  EXPECT_EQ(Names("from"), "closed0 closed1 closed2 closed3 closed4 closed5 closed6 closed7 " +
                               changed + " socket");
  EXPECT_EQ(Read("from/" + changed), "new text");
  // The copy was made before the change, so the new text exists only in the source that stayed.
  EXPECT_EQ(Read("to/from/" + changed), "text");
}

TEST_F(CopyingTest, APlaceholderGoesOnlyWhileItIsEmpty) {
  File("file");
  Folder("folder");
  Folder("to");
  for (const char* const name : {"a", "b", "saved", "saved too"}) {
    EXPECT_EQ(Place("file", "to", name), kStatusOK);
    EXPECT_EQ(reply.get(kResultPath), At("to/" + std::string(name)));
    // A second request for the name fails, as its own placeholder is in the way.
    EXPECT_EQ(Place("file", "to", name), kStatusExists);
  }
  EXPECT_EQ(Place("folder", "to", "c"), kStatusOK);
  EXPECT_EQ(Place("folder", "to", "filled"), kStatusOK);
  // Writing into three of them turns them into items of the user, which neither a removal nor the
  // end of the client may take.
  File("to/saved", "text");
  File("to/saved too", "text");
  File("to/filled/inside", "text");
  const auto remove = [&](const char* name) {
    return client.DeletePath(Text(At(name)), /*deleteLocked=*/true, /*deleteBusy=*/true);
  };
  EXPECT_EQ(remove("to/a"), kStatusOK);
  EXPECT_NE(remove("to/saved"), kStatusOK);
  EXPECT_NE(remove("to/filled"), kStatusOK);
  EXPECT_EQ(Names("to"), "b c filled filled/inside saved saved too");
  client.Quit();
  // "b" and "c" were still empty, so they went with the client.
  EXPECT_EQ(Names("to"), "filled filled/inside saved saved too");
}

// Every case has one obstacle and must be refused before anything is copied. Root passes
// CheckIsAllowed without a check of rights, so the test holds for an ordinary user only.
TEST_F(CopyingTest, NothingBeginsThatTheUserMayNotDo) {
  constexpr struct {
    const char* closed;
    mode_t mode;
    OperationType type;
    int64_t options;
    bool mayAuthenticate;
  } kCases[] = {
      {"from", 0, kOperationCopy, 0, false},
      {"from/item", 0, kOperationCopy, 0, false},
      {"to", 0555, kOperationCopy, 0, false},
      {"from", 0555, kOperationForcedMove, 0, false},
      {"from/item", 0555, kOperationForcedMove, 0, false},
      {"from/item/inside", 0, kOperationCopy, 0, true},
      {"", 0755, kOperationCopy, kCopyKeepsOwners, false},
  };
  for (const auto& [closed, mode, type, options, mayAuthenticate] : kCases) {
    File("from/item/inside", "text");
    Folder("to");
    // Placed before the mode is set, since a closed "to" would refuse the placeholder too.
    ASSERT_EQ(Place("from/item", "to", "item"), kStatusOK);
    SetMode(closed, mode);
    EXPECT_EQ(Send(Request(kRunCopyMove, type, "from/item", "to")
                       .set(kMoveCopyOptions, options)
                       .set(kNeedsAuthentication, mayAuthenticate)),
              kStatusAccessDenied)
        << closed;
    EXPECT_EQ(Completed(), kOperationNone);
    // Opened again before the checks, which could not look into a closed folder.
    SetMode(closed, 0755);
    // In a closed folder the placeholder has to stay.
    EXPECT_EQ(Has("to/item"), closed == std::string("to")) << closed;
    EXPECT_EQ(Read("from/item/inside"), "text");
    std::filesystem::remove_all(At("to"));
  }
}

TEST_F(CopyingTest, WhatIsLockedIsNotCopiedForAMove) {
  for (const char* const name : {"locked", "folder/file"}) File(name, "text");
  Folder("to");
  Lock("locked");
  Lock("folder");
  EXPECT_EQ(Perform(kOperationForcedMove, "locked", "to"), kStatusItemLocked);
  // The option passes over a lock of the file, but here the folder that it has to leave is locked.
  EXPECT_EQ(Perform(kOperationForcedMove, "folder/file", "to", kCopyDeletesLocked),
            kStatusItemLocked);
  EXPECT_EQ(Names("to"), "");
  EXPECT_EQ(Perform(kOperationForcedMove, "locked", "to", kCopyDeletesLocked), kStatusOK);
  EXPECT_FALSE(Has("locked"));
}

TEST_F(CopyingTest, ACancelEndsACopyThatIsPaused) {
  // Large enough that the copy consists of more than a moment's work.
  File("file", std::string(10'000'000, 'x'));
  Folder("to");
  ASSERT_EQ(Place("file", "to", "file"), kStatusOK);
  // Paused before the request is sent, so the copy cannot finish first.
  client.PauseHelper();
  // Perform blocks until the helper replies, so it needs a thread of its own while this one
  // cancels.
  auto status =
      std::async(std::launch::async, [&] { return Perform(kOperationForcedMove, "file", "to"); });
  // Still no reply after 50 ms: the pause holds.
  EXPECT_EQ(status.wait_for(std::chrono::milliseconds(50)), std::future_status::timeout);
  client.CancelHelper();
  EXPECT_EQ(status.get(), kStatusCancelled);
  // The source stays, and the placeholder is gone along with whatever was written.
  EXPECT_EQ(Names(""), "file to");
}

TEST_F(CopyingTest, CountsGoOnOverTheItemsOfAnOperation) {
  File("a", "text");
  File("b", "longer text");
  Folder("to");
  for (const char* const name : {"a", "b"}) EXPECT_EQ(Perform(kOperationCopy, name, "to"), 0);
  const VrelMessage& status = client.last[kNotifyStatus];
  EXPECT_EQ(status.get(kItemsCompleted), 2);
  EXPECT_EQ(status.get(kUserVisibleItemsCompleted), 2);
  // 4 bytes of "text" and 11 of "longer text": the second request counts on from the first.
  EXPECT_EQ(status.get(kBytesCompleted), 15);
  EXPECT_EQ(status.get(kCurrentName), "b");
}

// The test plays the part of whoever made the clone; the request only brings over mode, attribute
// and date.
TEST_F(CopyingTest, ACloneGetsTheMetadataOfItsSource) {
  File("from", "text");
  SetMode("from", 0640);
  SetAttribute("from", "user.note", "kept");
  // A date unlike the present, so that one left over from making the clone would show.
  std::filesystem::last_write_time(At("from"), std::filesystem::file_time_type());
  File("to/clone", "text");
  EXPECT_EQ(Send(Request(kSetRootMetadata, kOperationCopy, "from", "to").set(kTargetName, "clone")),
            kStatusOK);
  EXPECT_EQ(Completed(), kOperationCopy);
  EXPECT_EQ(ModeOf("to/clone"), 0640);
  EXPECT_EQ(Attribute("to/clone", "user.note"), "kept");
  EXPECT_EQ(StatusOf("to/clone").modified, StatusOf("from").modified);
  // Without an item of that name there is nothing to complete.
  EXPECT_EQ(Send(Request(kSetRootMetadata, kOperationCopy, "from", "to").set(kTargetName, "none")),
            kStatusNotFound);
  EXPECT_EQ(Completed(), kOperationNone);
}

class ResumableCopyingTest : public CopyingTest {
 protected:
  // The constructor runs before SetUp and the body of the test, so the setting is there in time.
  ResumableCopyingTest() { resumes = true; }
};

TEST_F(ResumableCopyingTest, AnInterruptedCopyOfAFolderGoesOn) {
  File("from/a", "text");
  File("from/folder/closed", "text");
  Folder("to");
  ASSERT_EQ(Place("from", "to", "from"), kStatusOK);
  // Nobody can read this file, so the copy stops at a question, and the answer interrupts it.
  SetMode("from/folder/closed", 0);
  client.answer = [&](const VrelMessage&) {
    while (!Has("to/from/folder")) std::this_thread::yield();  // before, there is nothing to keep
    return kResolutionCancel;
  };
  EXPECT_EQ(Perform(kOperationCopy, "from", "to"), kStatusCancelled);
  EXPECT_EQ(Completed(), kOperationNone);
  // The partial root is kept and still marked as unfinished.
  EXPECT_TRUE(Item("to/from")->IsLockFile());
  EXPECT_EQ(client.last[kFlushRootLock].get(kTargetPath), At("to/from"));
  EXPECT_TRUE(client.last[kFlushRootLock].get(kOperationCancelled));

  SetMode("from/folder/closed", 0644);
  // The second request merges into that root and resumes it, now that the file can be read.
  EXPECT_EQ(Send(Request(kRunCopyMove, kOperationCopy, "from", "to")
                     .set(kMoveCopyOptions, kCopyMerges)
                     .set(kMergeResolution, kResolutionResume)),
            kStatusOK);
  EXPECT_EQ(Names("to/from"), "a folder folder/closed");
  // The mark goes once the copy is whole.
  EXPECT_FALSE(Item("to/from")->IsLockFile());
}

}  // namespace
