/*
 * Changes a tree while it is being copied and checks that no data is lost, mixed up or fetched
 * through a link. CopyInSteps runs the reader and the writer in turn on the test's own thread, and
 * CopyWithChangeAt slips a change in before one chosen system call. The tests repeat this with a
 * later call each time, until the copy makes fewer calls than that, and compare the outcome
 * through the texts of What. Further tests look at the rights of unfinished items, at merging
 * moves and at copies that are cancelled midway.
 */
#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <numeric>
#include <set>
#include <utility>

#include "copyengine/CopyReader.h"
#include "copyengine/CopyTest.h"
#include "copyengine/CopyWriter.h"
#include "copyengine/MovedSources.h"
#include "platform/files/FolderChanges.h"
#include "platform/files/RawAttributes.h"
#include "tests/InterceptedCalls.h"
#include "tests/MountedVolume.h"
#include "tests/SampleAccessList.h"

namespace {

using testing::IsEmpty;

// Others change the source, or look at the copy, before each of the calls that copy it.
class HostileSourcesTest : public CopyTest {
 protected:
  // Both halves on one thread, since only that one's calls are intercepted. A move works as to
  // another volume.
  int32_t CopyInSteps(_FSOperationKind kind, CopyRules rules = {},
                      OperationResolution resolution = kResolutionNone) {
    errors.clear();
    _NodeOperationCopyCallbacksV5 callbacks = {};
    // Captures nothing and finds the test through `self`, which is the `this` given to the client
    // below. Errors are noted by name and answered with OK, so that the copy can go on with other
    // items.
    callbacks.error = [](const void* self, QkURLRef, QkURLRef, QkURLRef, QkStringRef name,
                         VKStatus error, bool, void*) {
      const auto* const test = static_cast<const HostileSourcesTest*>(self);
      const_cast<HostileSourcesTest*>(test)->errors[std::string(name->utf8())] = error;
      return kStatusOK;
    };
    const CopyClient client{this, callbacks, nullptr, THeldClientContext(NodeClientContext()),
                            0,    TString()};
    TBasicOperationReporter reporter(client, /*operationID=*/1);

    // Kept apart from the record, which is handed to the reader, because a move needs it again at
    // the end.
    const Ptr source = Item("from");
    auto record = std::make_unique<CopyRecord>();
    record->source = source;
    record->destination = Item("to");
    record->resolution = resolution;
    record->place.name = "from";
    if (resolution == kResolutionMerge) record->place.existing = NewItem::Existing::Merge;
    OpenFile volume;
    if (const int32_t status = record->destination->ReachAsFolder(record->place.folder))
      return status;
    if (const int32_t status = record->Prepare()) return status;
    record->mayShareData = false;
    EXPECT_EQ(Files::OpenFolder(At("to"), Files::Links::Follow, volume), kNoError);
    MovedSources moved(volume.descriptor());
    if (kind == kFSMove) rules.moved = &moved;

    TCopyQueue queue(reporter, rules);
    {
      TCopyReader reader(queue, /*operationID=*/1, {});
      TCopyWriter writer(queue);
      // Runs after each step of the reader, so that what was queued is written before more is
      // read, and neither half has to wait for another thread.
      const auto write = [&] {
        while ((queue.HasItems() || writer.IsCopyingData()) && writer.Step()) continue;
      };
      reader.Begin(std::move(record));
      while (reader.Step()) write();
      write();
    }
    const int32_t status = queue.Result();
    // The sources are removed only after the whole copy has succeeded. After an error, a move
    // leaves them.
    return status == 0 && kind == kFSMove ? moved.Remove(*source) : status;
  }

  // Runs `change` before one of the calls of the copy that have such numbers. False when there were
  // not so many.
  bool CopyWithChangeAt(int call, const std::function<void()>& change,
                        const std::function<void()>& copy,
                        const std::vector<uint32_t>& numbers = {SYS_statx, SYS_syncfs}) {
    // Counted from 0: with 7 such calls, `call` 6 still runs the change, while 7 runs none and
    // returns false, which ends the loops of the tests.
    int count = 0;
    InterceptCalls(
        numbers,
        [&] {
          if (count++ == call) change();
          return kLetCallPass;
        },
        copy);
    return count > call;
  }

  // What is there: "text", "-> target", "pipe", "nothing", or the names in a folder and their text.
  std::string What(const std::string& name) const {
    struct stat status;
    const std::string path = At(name);
    if (lstat(path.c_str(), &status) != 0) return "nothing";
    if (S_ISLNK(status.st_mode)) return "-> " + std::filesystem::read_symlink(path).string();
    if (S_ISFIFO(status.st_mode)) return "pipe";
    if (S_ISDIR(status.st_mode)) {
      // Sorted, so that the text does not depend on the order in which the folder is read, and two
      // equal folders give equal texts.
      std::set<std::string> items;
      for (const auto& entry : std::filesystem::directory_iterator(path))
        items.insert(" " + entry.path().filename().string() + "=" + What(entry.path()));
      return std::accumulate(items.begin(), items.end(), std::string("folder"));
    }
    std::string text(static_cast<size_t>(status.st_size), 0);
    const int file = open(path.c_str(), O_RDONLY | O_CLOEXEC);
    // A file that cannot be opened or read gives an empty text, as the -1 becomes 0.
    text.resize(static_cast<size_t>(std::max<ssize_t>(read(file, text.data(), text.size()), 0)));
    close(file);
    return text;
  }
  void Clear() const {
    for (const char* const name : {"from", "to"}) std::filesystem::remove_all(At(name));
    Folder("to");
  }
};

struct Change {
  const char* name;
  void (*make)(const std::string& item, const std::string& draft);
};
// These keep the inode, so a file that the copy has already opened changes under it.
constexpr Change kChangesOfFiles[] = {
    {"grows", [](const auto& item, const auto&) { std::ofstream(item, std::ios::app) << "more"; }},
    {"shrinks", [](const auto& item, const auto&) { std::filesystem::resize_file(item, 3); }},
    {"is written to",
     [](const auto& item, const auto&) {
       // Opened for reading as well, which keeps the rest of the file: "old text" becomes "NEW
       // text", and its size does not tell.
       std::fstream(item, std::ios::in | std::ios::out) << "NEW";
     }},
};
// Renaming a finished draft puts another item under the name in one step, so that the name is
// never missing. A folder cannot be renamed over a file, which is why the last change removes the
// item first.
constexpr Change kSwaps[] = {
    {"is replaced",
     [](const auto& item, const auto& draft) {
       std::ofstream(draft) << "another";
       std::filesystem::rename(draft, item);
     }},
    {"becomes a link",
     [](const auto& item, const auto& draft) {
       std::filesystem::create_symlink("/etc/hostname", draft);
       std::filesystem::rename(draft, item);
     }},
    {"becomes a pipe",
     [](const auto& item, const auto& draft) {
       mkfifo(draft.c_str(), 0600);
       std::filesystem::rename(draft, item);
     }},
    {"becomes a folder",
     [](const auto& item, const auto&) {
       std::filesystem::remove(item);
       std::filesystem::create_directory(item);
       std::ofstream(item + "/inner") << "inner";
     }},
};

TEST_F(HostileSourcesTest, AnItemThatChangesIsCopiedOrReportedAndNeverLost) {
  if (!CanInterceptCalls()) GTEST_SKIP() << "no seccomp filters here";
  const struct Source {
    const char* name;
    std::function<void(const std::string& path)> make;
    bool isFile = true;
    bool checksums = false;  // the data then goes through the reader
  } sources[] = {
      {"small file", [&](const std::string& path) { File(path, "old text"); }},
      {"file", [&](const std::string& path) { File(path, std::string(70'000, 'o')); }},
      {"file in spans", [&](const std::string& path) { File(path, std::string(70'000, 'o')); },
       true, true},
      {"sparse file",
       [&](const std::string& path) {
         File(path, "begin");
         std::filesystem::resize_file(At(path), 70'000);
       }},
      {"link", [&](const std::string& path) { std::filesystem::create_symlink("a", At(path)); },
       false},
  };
  // Each opened item is asked for its attributes first.
  const std::vector<uint32_t> kCallsOfFiles = {SYS_flistxattr, SYS_pread64, SYS_pwrite64,
                                               SYS_copy_file_range, SYS_syncfs};
  const std::vector<uint32_t> kCallsOfLinks = {SYS_statx, SYS_readlinkat, SYS_syncfs};
  const auto check = [&](const Source& source, const Change& change, _FSOperationKind kind) {
    bool isOver = false;
    for (int call = 0; !isOver; ++call) {
      SCOPED_TRACE(std::string(kind == kFSMove ? "moved " : "copied ") + source.name + " " +
                   change.name + " before call " + std::to_string(call));
      Clear();
      File("from/a", "a");
      source.make("from/item");
      const std::string old = What("from/item");
      std::string latest;
      int32_t status = 0;
      isOver = !CopyWithChangeAt(
          call,
          [&] {
            if (What("from/item") != old) return;  // the move has removed it
            change.make(At("from/item"), At("draft"));
            // Stays empty when no change was made, and the round then has nothing to check.
            latest = What("from/item");
          },
          [&] { status = CopyInSteps(kind, {.checksums = source.checksums}); },
          source.isFile ? kCallsOfFiles : kCallsOfLinks);
      if (isOver || latest.empty()) continue;
      const std::string copy = What("to/from/item");
      const bool isWhole = copy == old || copy == latest;
      // What must not come out is a mixture: where "old text" shrinks to "old", a copy with "old
      // t" fails here. No copy at all will do if an error was reported, and a pipe may be left out
      // without one.
      ASSERT_TRUE(isWhole || (copy == "nothing" && (!errors.empty() || latest == "pipe")))
          << copy.substr(0, 50);
      if (kind == kFSCopy) {
        ASSERT_EQ(status, kStatusOK);
        ASSERT_EQ(What("from/item"), latest);
      } else {
        // A move may have taken the older version, but then the latest one must still be at the
        // source.
        ASSERT_TRUE(What("from/item") == latest || copy == latest);
      }
    }
  };
  for (const _FSOperationKind kind : {kFSCopy, kFSMove}) {
    for (const Source& source : sources) {
      // A swap is met when the item is opened, whatever its size.
      if (&source == &sources[0] || !source.isFile) {
        for (const Change& change : kSwaps) check(source, change, kind);
      }
      if (source.isFile) {
        for (const Change& change : kChangesOfFiles) check(source, change, kind);
      }
    }
  }
}

TEST_F(HostileSourcesTest, AFolderThatBecomesALinkIsNotFollowed) {
  if (!CanInterceptCalls()) GTEST_SKIP() << "no seccomp filters here";
  File("elsewhere/secret", "secret");
  for (const _FSOperationKind kind : {kFSCopy, kFSMove}) {
    bool isOver = false;
    for (int call = 0; !isOver; ++call) {
      Clear();
      std::filesystem::remove_all(At("aside"));
      File("from/folder/file", "text");
      isOver = !CopyWithChangeAt(
          call,
          [&] {
            // A move may have removed the folder by now, and there is nothing left to swap.
            if (!Has("from/folder")) return;
            std::filesystem::rename(At("from/folder"), At("aside"));
            std::filesystem::create_symlink(At("elsewhere"), At("from/folder"));
          },
          [&] { CopyInSteps(kind); });
      // A copied link would lead to "secret" as well, so this counts only when the target has a
      // real folder. In that case the copy has read through the link.
      ASSERT_FALSE(Has("to/from/folder/secret") &&
                   StatusOf("to/from/folder").kind == ItemKind::Folder)
          << call;
      // A move that followed the link when removing its sources would have taken this file.
      ASSERT_TRUE(Has("elsewhere/secret")) << call;
      ASSERT_TRUE(What("aside") == "folder file=text" || What("to/from/folder/file") == "text")
          << call;
    }
  }
}

TEST_F(HostileSourcesTest, AFileThatIsWrittenToBetweenItsLinksIsCopiedAgain) {
  if (!CanInterceptCalls()) GTEST_SKIP() << "no seccomp filters here";
  // Which folder is read first is up to the file system, so each name once takes the part of the
  // one that stays.
  for (const auto& [kept, removed] :
       {std::pair("from/a/file", "from/b/file"), std::pair("from/b/file", "from/a/file")}) {
    bool isOver = false;
    for (int call = 0; !isOver; ++call) {
      Clear();
      File("from/a/file", "old text");
      Folder("from/b");
      std::filesystem::create_hard_link(At("from/a/file"), At("from/b/file"));
      bool isWritten = false;
      isOver = !CopyWithChangeAt(
          call,
          [&] {
            // Matters only while the move has removed neither name. After the change, `kept` alone
            // has the new text, so a move that relied on an earlier copy made through the other
            // name would lose it.
            isWritten = Has(kept) && Has(removed);
            if (!isWritten) return;
            File(kept, "new text");
            std::filesystem::remove(At(removed));
          },
          [&] { CopyInSteps(kFSMove); });
      ASSERT_TRUE(!isWritten || What(kept) == "new text" ||
                  What("to/" + std::string(kept)) == "new text")
          << kept << " at " << call;
    }
  }
}

TEST_F(HostileSourcesTest, NoUnfinishedItemIsOpenToOthers) {
  if (!CanInterceptCalls()) GTEST_SKIP() << "no seccomp filters here";
  File("from/file", "text");
  File("from/large", std::string(70'000, 'x'));
  File("from/folder/inner", "inner");
  SetAttribute("from/file", "note", "a note");
  // The sources are open to everybody, so a copy that gave an item its mode before its contents
  // would be noticed.
  for (const char* const name : {"from/file", "from/large", "from/folder", "from"})
    SetMode(name, 0777);
  std::set<std::string> open;
  const auto look = [&] {
    std::error_code ignored;
    for (const auto& entry : std::filesystem::recursive_directory_iterator(At("to"), ignored)) {
      struct stat status;
      const std::string name = entry.path().lexically_relative(At("to"));
      // 077 are the rights of the group and of others. An item that has some of them must already
      // have the text of its source, which `name` leads to as well: "from/file" is found both in
      // "to" and beside it.
      if (lstat(entry.path().c_str(), &status) == 0 && status.st_mode & 077 &&
          What(entry.path()) != What(name))
        open.insert(name);
    }
    return kLetCallPass;
  };
  // A default list on the target passes rights on to new items, which is a second way for them to
  // be open too early.
  for (const bool givesList : {false, true}) {
    const auto makeTarget = [&] {
      std::filesystem::remove_all(At("to"));
      Folder("to");
      if (givesList)
        Files::WriteRawAttribute(At("to"), Files::kDefaultAccessListName, ListWithGroupRights(7));
    };
    makeTarget();
    InterceptCalls({SYS_pwrite64, SYS_copy_file_range, SYS_fsetxattr, SYS_fchmod, SYS_utimensat,
                    SYS_mkdirat, SYS_flistxattr},
                   look, [&] { EXPECT_EQ(CopyInSteps(kFSCopy), kStatusOK); });
    EXPECT_EQ(What("to/from"), What("from"));
    // The placeholder of the root, too.
    makeTarget();
    // Never cancels, since `look` always returns kLetCallPass. The question only serves to look at
    // the target in the course of a whole Copy, without intercepted calls.
    cancel = [&] { return look() != kLetCallPass; };
    EXPECT_EQ(Copy("from", "to"), kStatusOK);
  }
  EXPECT_THAT(open, IsEmpty());
}

TEST_F(HostileSourcesTest, ALinkThatAppearsInAMergesTargetIsNotFollowed) {
  if (!CanInterceptCalls()) GTEST_SKIP() << "no seccomp filters here";
  File("elsewhere/file", "safe");
  bool isOver = false;
  for (int call = 0; !isOver; ++call) {
    Clear();
    std::filesystem::remove_all(At("aside"));
    File("from/folder/file", "text");
    File("from/folder/new", "text");
    File("to/from/folder/file", "old");
    isOver = !CopyWithChangeAt(
        call,
        [&] {
          // Puts "elsewhere" where the merged folder was. A copy that went on by path would
          // replace "file" there or add "new".
          std::filesystem::rename(At("to/from/folder"), At("aside"));
          std::filesystem::create_symlink(At("elsewhere"), At("to/from/folder"));
        },
        [&] { CopyInSteps(kFSCopy, {}, kResolutionMerge); });
    ASSERT_EQ(What("elsewhere"), "folder file=safe") << call;
  }
}

// -- What a copy may remove

TEST_F(HostileSourcesTest, AMergingMoveKeepsAFileThatOnlySeemsToBeThere) {
  // "new text" and "old text" are equally long and get the same date below, so only their contents
  // tell them apart. A move that took them for equal and removed its source would lose the new
  // text.
  File("from/same", "same text");
  File("to/from/same", "same text");
  File("from/other", "new text");
  File("to/from/other", "old text");
  for (const char* const name : {"from/same", "to/from/same", "from/other", "to/from/other"})
    EXPECT_EQ(Files::SetTimes(Files::Place(At(name)), {1'780'000'000, 0}, {1'780'000'000, 0}),
              kNoError);
  CopyInSteps(kFSMove, {}, kResolutionMerge);
  EXPECT_FALSE(Has("from/same"));
  EXPECT_TRUE(What("from/other") == "new text" || What("to/from/other") == "new text");
}

TEST_F(HostileSourcesTest, ACancelledCopyGivesTheClientsItemsBack) {
  File("from/a/item");
  File("from/b");
  File("given", "precious");
  Folder("to");
  // The client gives "given" in place of "item" and wants it moved, although the operation is a
  // copy. When that is cancelled, the file must be either back or at the target.
  resolve = [&](const std::string& path, QkURLRef* url, QkURLRef*) {
    if (!path.ends_with("/item")) return kPreProcCopy;
    const Ptr given = Item("given");
    // `given` drops its own reference on return, so the caller is handed another one.
    QkRetain(*url = given->URL());
    return kPreProcMove;
  };
  int32_t status = kStatusCancelled;
  // Cancels at the first question, then one question later each time, until a copy gets through.
  // The count is atomic, as the questions may come from more than one thread.
  for (int limit = 0; status == kStatusCancelled; ++limit) {
    std::atomic<int> count = 0;
    cancel = [&] { return count++ >= limit; };
    status = Copy("from", "to");
    ASSERT_TRUE(What("given") == "precious" || What("to/from/a/item") == "precious") << limit;
  }
}

using HostileSourcesAsRoot = HostileSourcesTest;

TEST_F(HostileSourcesAsRoot, AMergingMoveKeepsWhatItMeetsThroughAnotherMount) {
  const MountedVolume other;
  if (!other.IsMounted()) GTEST_SKIP() << "needs root";
  File("from/folder/file", "text");
  Folder(other.Path("from/folder"));
  // Both ends now lead to the same folder, so the file seems to be in the target already, though
  // it is the source itself. Removing the source as a duplicate would remove the only one.
  ASSERT_TRUE(
      MountedVolume::Run("mount --bind " + At("from/folder") + " " + other.Path("from/folder")));
  Move("from", other.Path(), kFSMerge);
  MountedVolume::Run("umount " + other.Path("from/folder"));
  EXPECT_EQ(What("from/folder/file"), "text");
}

}  // namespace
