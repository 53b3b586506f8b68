// Copies, replaces, merges and moves a small tree again and again. Each time another disk call
// fails, or the client cancels at it, until a run ends before it comes to that call.
#include <malloc.h>
#include <sys/statvfs.h>
#include <sys/xattr.h>

#include <algorithm>
#include <map>
#include <set>
#include <vector>

#include "copyengine/FSCopyOperation.h"
#include "fsaccess/items/ItemTest.h"
#include "tamsket/Status.h"
#include "tests/FailingCalls.h"
#include "tests/FileSizeLimit.h"
#include "tests/MountedVolume.h"

namespace {

// Two entries are equal when kind and text are; modes, times and attributes do not count. The text
// stays empty for folders and pipes.
struct Entry {
  ItemKind kind;
  std::string text;  // or where a link leads
  friend bool operator==(const Entry&, const Entry&) = default;
};
using Tree = std::map<std::string, Entry>;  // by the path below a folder

bool IsIn(const std::string& path, const std::string& top) {
  // The slash keeps siblings apart: "folder2" is not in "folder".
  return path == top || path.starts_with(top + "/");
}

// What users take for one thing: a file, a link, or a package with all that it holds.
std::string UnitOf(const std::string& path) {
  const size_t package = path.find(".app");
  // Keeps the four characters of ".app", so "tree/package.app/Contents/one" becomes
  // "tree/package.app".
  return package == std::string::npos ? path : path.substr(0, package + 4);
}

std::set<std::string> UnitsOf(const Tree& tree) {
  std::set<std::string> units;
  for (const auto& [path, entry] : tree) {
    // A plain folder is no unit, and the top of a package does not add itself: it is added by the
    // items in it, so an empty package has no unit.
    const bool isPartOfOne = entry.kind != ItemKind::Folder || UnitOf(path) != path;
    if (isPartOfOne) units.insert(UnitOf(path));
  }
  return units;
}

// True when both trees have the same entries at and below `top`. An item that `expected` lacks is
// never held, even if both lack it.
bool Holds(const Tree& tree, const Tree& expected, const std::string& top) {
  const auto part = [&](const Tree& all) {
    std::vector<const Tree::value_type*> found;
    // The prefix alone also lets siblings through: "a.x" sorts between "a" and "a/b", since the
    // dot comes before the slash. They must be passed over without ending the loop, hence the
    // second test with IsIn.
    for (auto item = all.lower_bound(top); item != all.end() && item->first.starts_with(top);
         ++item)
      if (IsIn(item->first, top)) found.push_back(&*item);
    return found;
  };
  const auto wanted = part(expected);
  return !wanted.empty() &&
         std::ranges::equal(part(tree), wanted,
                            [](const auto* a, const auto* b) { return *a == *b; });
}

struct Job {
  friend void PrintTo(const Job& job, std::ostream* out) { *out << job.name; }

  const char* name;
  _FSOperationKind kind;
  FileOperationMask options;
  const char* item = "tree";
  bool staysOnVolume = false;

  bool IsMove() const { return kind == kFSMove; }
  // Options are compared as a whole, not bit by bit, so a job that joined kFSReplace with another
  // flag would count as having nothing old.
  bool HasOld() const { return Replaces() || options == kFSMerge; }
  bool Replaces() const { return options == kFSReplace; }
};
// With checksums, data between volumes goes from thread to thread.
constexpr Job kJobs[] = {
    {"Copy", kFSCopy, kFSChecksums},
    {"CopyWithinVolume", kFSCopy, kFSNoOptions, "tree", /*staysOnVolume=*/true},
    {"Replace", kFSCopy, kFSReplace},
    {"Merge", kFSCopy, kFSMerge},
    {"ReplaceFile", kFSCopy, kFSReplace, "file"},
    {"MoveFile", kFSMove, kFSChecksums, "file"},
    {"Move", kFSMove, kFSChecksums},
    {"MoveReplacing", kFSMove, kFSReplace},
    {"MoveMerging", kFSMove, kFSMerge},
};

// NameOf uses these values as indexes, so its names must keep this order.
enum class Way { Stop, Skip, Cancel };

// The constructor makes the trees and keeps what they hold in fSource and fOld. Each Run then
// restores the starting state and runs one operation, and Check compares both volumes with the two
// kept trees.
class FailureSweepAsRoot : public ItemTest,
                           public testing::WithParamInterface<std::tuple<Job, Way>> {
 protected:
  FailureSweepAsRoot() {
    mallopt(M_MMAP_THRESHOLD, 1 << 30);  // fresh memory costs more than all the rest
    mallopt(M_TRIM_THRESHOLD, 1 << 30);
    // Without the mounts nothing is made, so each test asks IsReady before it does anything else.
    if (!IsReady()) return;
    std::filesystem::create_directory(fTo);
    MakeSource();
    fSource = Read(fFrom.Path());
    MakeOld();
    fOld = Read(fTo);
    Run();  // the process opens what it keeps
    // Check sees the descriptor count of this second run, when those that the process keeps are
    // already open.
    Run();
    EXPECT_EQ(fStatus, kStatusOK);
    Check("without a failure");
  }

  bool IsReady() const { return fFrom.IsMounted() && fOther.IsMounted(); }

  // -- The trees

  static void Write(const std::string& path, const std::string& text, mode_t mode = 0644) {
    std::filesystem::create_directories(std::filesystem::path(path).parent_path());
    std::ofstream(path, std::ios::binary) << text;
    chmod(path.c_str(), mode);
  }
  void MakeSource() const {
    static const std::string kSpans = [] {
      // 2,102,152 bytes. The fixed starting state gives the same bytes in every process, so trees
      // made anew still equal the one kept in fSource.
      std::string text(2 * 1024 * 1024 + 5000, 0);
      uint32_t state = 1;
      for (char& c : text) c = static_cast<char>((state = state * 1664525 + 1013904223) >> 24);
      return text;
    }();
    const std::string at = fFrom.Path(fJob.item);
    if (!IsTree()) return Write(at, kSpans, 0600);
    Write(at + "/attributes", "text", 0600);
    setxattr((at + "/attributes").c_str(), "user.color", "red", 3, 0);
    Write(at + "/empty", "");
    Write(at + "/first", "linked", 0755);
    Write(at + "/folder/inner", "text");
    std::filesystem::create_hard_link(at + "/first", at + "/folder/second");
    std::filesystem::create_symlink("first", at + "/link");
    Write(at + "/package.app/Contents/one", "1");
    Write(at + "/package.app/two", "22");
    // Check leaves pipes out when it looks at the target, and asks only that the source still has
    // them.
    if (!fJob.IsMove()) mkfifo((at + "/pipe").c_str(), 0644);
    Write(at + "/readonly/inner", "inner");
    chmod((at + "/readonly").c_str(), 0555);
    // Several spans where they are used, and elsewhere a file that is not small.
    const size_t size = fJob.options == kFSChecksums && !fJob.IsMove() ? kSpans.size() : 70'000;
    // Only the job Copy gets all 2,102,152 bytes here; the other jobs with a tree get 70,000.
    Write(at + "/spans", kSpans.substr(0, size), 0600);
    Write(at + "/sparse", "begin");
    // Five bytes and then a hole. Read sees zeros there, so a copy is equal whether or not it
    // keeps the hole.
    std::filesystem::resize_file(at + "/sparse", 100'000);
  }
  void MakeOld() const {
    const std::string at = fTo + "/" + fJob.item;
    if (!fJob.HasOld()) return;
    if (!IsTree()) return Write(at, "old");
    Write(at + "/first", "old first");
    Write(at + "/folder/inner", "old inner");
    Write(at + "/link", "a file in the way");
    Write(at + "/own", "own");
    // The source has no such file. Since a package is one unit, a merge that left it beside the
    // new items would be neither old nor new.
    Write(at + "/package.app/Contents/old", "old");
    Write(at + "/package.app/Contents/one", "old one");
  }
  bool IsTree() const { return fJob.item == std::string("tree"); }

  Tree Read(const std::string& folder) const {
    Tree tree;
    for (const auto& entry : std::filesystem::recursive_directory_iterator(folder)) {
      const std::string path = entry.path();
      // When the copy stays on its volume, `to` lies inside the source volume and must not count
      // as part of the source.
      if (IsIn(path, fTo) && folder != fTo) continue;
      Entry& read = tree[path.substr(folder.size() + 1)];
      read.kind = StatusOf(path).kind;
      if (read.kind == ItemKind::Link) read.text = std::filesystem::read_symlink(path);
      // Opening a pipe to read would wait for a writer that never comes.
      if (read.kind != ItemKind::File) continue;
      read.text.resize(entry.file_size());
      std::ifstream(path, std::ios::binary)
          .read(read.text.data(), static_cast<std::streamsize>(read.text.size()));
    }
    return tree;
  }
  // Keeps the folder itself, which may be the root of a mounted volume.
  static void Empty(const std::string& folder) {
    for (const auto& entry : std::filesystem::directory_iterator(folder))
      std::filesystem::remove_all(entry.path());
  }

  // -- One run

  // The plan is asked before each disk call of the copy.
  void Run(const FailingCalls::Plan& plan = {}) {
    if (fJob.IsMove()) {
      // A move takes its source away, so it is made anew. This would also remove a `to` on the
      // same volume, but the one job that stays on its volume is a copy.
      Empty(fFrom.Path());
      MakeSource();
    }
    Empty(fTo);
    MakeOld();
    fReported.clear();

    _NodeOperationCopyCallbacksV5 callbacks = {};
    callbacks.error = [](const void* self, QkURLRef source, QkURLRef, QkURLRef, QkStringRef,
                         VKStatus error, bool, void*) -> VKStatus {
      auto& test = *static_cast<FailureSweepAsRoot*>(const_cast<void*>(self));
      usleep(1000);  // a user thinks, and the other half of the copy goes on
      // Cuts off the volume's path and the slash, which leaves a key such as "tree/first" that can
      // be compared with those of a Tree.
      test.fReported.insert(
          std::string(source->path()->utf8()).substr(test.fFrom.Path().size() + 1));
      // OK tells the operation to go on without the item; giving the error back ends it with that
      // status.
      return test.fWay == Way::Skip ? kStatusOK : error;
    };
    callbacks.cancel = [](const void* self, void*) -> bool {
      return static_cast<const FailureSweepAsRoot*>(self)->fIsCancelled;
    };
    fIsCancelled = false;
    // Taken before the operation exists, so whatever it opens and does not close shows up in the
    // difference.
    const size_t descriptors = CountDescriptors();
    const FailingCalls::StPlan failing(plan);
    TFSCopyOperation operation(this, fJob.kind, Item(fFrom.Path(fJob.item)), Item(fTo), nullptr,
                               fJob.options | fMoreOptions, callbacks, 0, nullptr);
    alarm(60);  // a copy that hangs ends the test
    fStatus = operation.Run();
    alarm(0);
    fLeaked = 0;
    // Other threads have files open for a moment, such as the stores of folders.
    for (int tries = 0; tries < 200 && (fLeaked = CountDescriptors() - descriptors) > 0; ++tries)
      usleep(1000);
  }
  static size_t CountDescriptors() {
    // The iterator's own descriptor is in both counts and so drops out of the difference.
    const std::filesystem::directory_iterator open("/proc/self/fd");
    return static_cast<size_t>(std::distance(begin(open), end(open)));
  }

  // Fails the call, or cancels at it. The threads are counted apart, since each makes its own calls
  // in one order. False when there are no more.
  enum class Thread { Callers, Others };
  bool FailAt(int index, Thread thread) {
    // Each thread has its own copy, which starts as false. Only the thread that calls FailAt sets
    // it, and the operation runs on that same thread, so the plan can tell the caller's calls from
    // the others.
    static thread_local bool isCallers = false;
    isCallers = true;
    std::atomic<int> calls = 0;
    std::atomic<const char*> failed = nullptr;
    Run([&](const char* call, int error) {
      // Only calls of the chosen kind of thread are counted. With index 3, calls 0 to 2 pass, the
      // fourth fails, and later ones pass again because the count has gone by.
      if (isCallers != (thread == Thread::Callers) || calls++ != index) return 0;
      failed = call;
      fIsCancelled = fWay == Way::Cancel;
      // A cancel lets the call itself succeed; the operation learns of it when it next asks the
      // callback.
      return fWay == Way::Cancel ? 0 : error;
    });
    // The run made too few calls to reach the index, which ends the sweep.
    if (!failed) return false;
    Check(std::string(failed) + ", call " + std::to_string(index) +
          (thread == Thread::Callers ? " of the caller" : " of the others"));
    return true;
  }

  // -- What must hold after each

  void Check(const std::string& when) {
    const Tree source = Read(fFrom.Path()), target = Read(fTo);
    const auto fail = [&](const std::string& what, const std::string& item) {
      // The part before the comma names the call, so "write, call 7" and "write, call 8" with the
      // same fault are told once.
      if (!fFaults.insert(what + when.substr(0, when.find(','))).second) return;
      std::string text = item + " " + what + ": " + when + ", status " + std::to_string(fStatus);
      for (const std::string& path : fReported) text += ", reported " + path;
      ADD_FAILURE() << text;
    };
    // Works in both directions: a reported folder excuses the units in it, and a reported file
    // inside a package excuses the whole package.
    const auto isSkipped = [&](const std::string& item) {
      return fWay == Way::Skip && std::ranges::any_of(fReported, [&](const std::string& path) {
               return IsIn(item, path) || IsIn(path, item);
             });
    };
    const auto isMarked = [&](const std::string& path) {
      return Item(fTo + "/" + path)->IsLockFile();
    };
    const bool isDone = fStatus == kStatusOK;
    const bool isRootMarked = target.contains(fJob.item) && isMarked(fJob.item);

    bool isNew = true;
    for (const std::string& unit : UnitsOf(fSource)) {
      const bool isThere = Holds(target, fSource, unit), isHere = Holds(source, fSource, unit);
      // Comes before the exceptions below, so it holds for skipped items and pipes too. A copy
      // must leave every unit whole in the source; a move may have it whole in either place.
      if (!isHere && !(isThere && fJob.IsMove())) fail("is whole nowhere", unit);
      if (fSource.at(unit).kind == ItemKind::Pipe || isSkipped(unit)) continue;
      // Stays true only while every unit that counts is in the target.
      isNew = isNew && isThere;
      if (isDone && !isThere) fail("is missing", unit);
      if (isDone && isThere && isMarked(unit)) fail("is still marked as unfinished", unit);
      if (isDone && isHere && fJob.IsMove()) fail("has stayed", unit);
    }

    const bool mayLeaveOld = fStatus == kStatusNotDeleted;  // under another name
    // What is whole, old or new, is fine. Of the rest, unknown names are leftovers, and known ones
    // need a mark on themselves or on the root.
    for (const std::string& unit : UnitsOf(target)) {
      if (Holds(target, fSource, unit) || Holds(target, fOld, unit) || isSkipped(unit)) continue;
      const bool isKnown = fSource.contains(unit) || fOld.contains(unit);
      if (!isKnown && !mayLeaveOld) fail("is left over", unit);
      if (isKnown && !isRootMarked && !isMarked(unit)) fail("is half done without a mark", unit);
    }
    if (target.contains(fJob.item) && !fJob.HasOld() && !isNew && !isRootMarked)
      fail("is unfinished without a mark", fJob.item);
    // Who skips an item that is to replace another keeps the old one.
    const auto isGone = [&](const std::string& item) {
      const auto next = target.upper_bound(item);
      const bool holdsAnything = next != target.end() && IsIn(next->first, item);
      // An empty folder counts as gone just like a missing one, since only items below it are
      // looked for.
      return fReported.contains(item) && !holdsAnything;
    };
    const auto isOldOrNew = [&](const std::string& item) {
      return Holds(target, fOld, item) || Holds(target, fSource, item);
    };
    if (fJob.Replaces()) {
      // The whole item must be old or new. If some units were skipped it equals neither, and then
      // all the others must be new and the item itself not lost.
      if (!isOldOrNew(fJob.item) && (!isNew || isGone(fJob.item)))
        fail("is neither old nor new", fJob.item);
    } else {
      // A merge is judged unit by unit, so "own" may stay old beside a new "first". Without an old
      // tree there is nothing to go through.
      for (const std::string& unit : UnitsOf(fOld))
        if (!isOldOrNew(unit) && (!isSkipped(unit) || isGone(unit)))
          fail("is neither old nor new", unit);
    }
    // The difference is unsigned: if fewer descriptors are open than before, it wraps to a huge
    // number, which is no leak.
    if (fLeaked > 0 && fLeaked < 1000) fail("descriptors leaked", std::to_string(fLeaked));
  }

  const Job fJob = std::get<Job>(GetParam());
  const Way fWay = std::get<Way>(GetParam());
  const MountedVolume fFrom{"size=50m"}, fOther{"size=50m"};
  // Must be declared after both volumes, since it is made from their paths.
  const std::string fTo = (fJob.staysOnVolume ? fFrom : fOther).Path("to");
  // Kept apart from the job's options, whose exact value Replaces and HasOld compare.
  FileOperationMask fMoreOptions = kFSNoOptions;
  Tree fSource, fOld;
  // The plan sets it on whichever thread makes the call, while the cancel callback may read it on
  // another.
  std::atomic<bool> fIsCancelled = false;

  int32_t fStatus = 0;
  std::set<std::string> fReported;  // paths of sources
  size_t fLeaked = 0;
  std::set<std::string> fFaults;  // each is told once
};

// The sanitizers make each run some ten times as long.
#if defined(__SANITIZE_ADDRESS__) || defined(__SANITIZE_THREAD__)
constexpr int kCallsBetweenFailures = 5;
#else
constexpr int kCallsBetweenFailures = 1;
#endif

TEST_P(FailureSweepAsRoot, NothingIsLostWhereverACopyFails) {
  if (!IsReady()) GTEST_SKIP() << "needs root";
  for (const Thread thread : {Thread::Callers, Thread::Others}) {
    int index = 0;
    while (FailAt(index, thread)) index += fWay == Way::Cancel ? 5 : kCallsBetweenFailures;
    // Guards against a sweep that met hardly any disk calls and so proved nothing.
    EXPECT_GT(index, 5);
  }
}

TEST_P(FailureSweepAsRoot, NothingIsLostOnAFullVolume) {
  // The filler goes to the other volume, so a copy within the first would not notice it.
  if (!IsReady() || fJob.staysOnVolume || fWay == Way::Cancel) GTEST_SKIP();
  fMoreOptions = kFSSkipSizing;  // or it would not even begin
  const std::string filler = fOther.Path("filler");
  constexpr uint64_t kPage = 4096;
  // Leaves 0 to 24 pages free one by one, then 120, 216 and so on up to 504, which makes 30 runs.
  for (uint64_t pages = 0; pages < 600; pages += pages < 24 ? 1 : 96) {
    const auto fill = [&, isFull = std::make_shared<std::atomic<bool>>(false)](const char*, int) {
      // Fills the volume at the first disk call only, when Run has already put the old tree in
      // place. The flag is shared so that copies of the lambda agree on it.
      if (isFull->exchange(true)) return 0;
      struct statvfs space;
      statvfs(fTo.c_str(), &space);
      std::ofstream(filler) << std::string((space.f_bfree - pages) * kPage, 'x');
      return 0;
    };
    Run(fill);
    // The space must be free again before the next Run writes the old tree.
    std::filesystem::remove(filler);
    Check("full volume, pages " + std::to_string(pages));
  }
}

TEST_P(FailureSweepAsRoot, NothingIsLostWhenAFileMayGrowNoMore) {
  if (!IsReady() || fWay == Way::Cancel) GTEST_SKIP();
  // The last limit is 2,152 bytes below the largest file, so writing that one fails close to its
  // end.
  for (const rlim_t size : {0, 5, 4096, 1'000'000, 2'100'000}) {
    std::optional<FileSizeLimit> limit;
    Run([&, isSet = std::make_shared<std::atomic<bool>>(false)](const char*, int) {
      // Set at the first disk call and not earlier, since the trees that Run writes itself must
      // not be cut short.
      if (!isSet->exchange(true)) limit.emplace(size);
      return 0;
    });
    // Lifted here, or the next Run could not write its trees.
    limit.reset();
    Check("size limit, " + std::to_string(size));
  }
}

std::string NameOf(const testing::TestParamInfo<std::tuple<Job, Way>>& info) {
  constexpr const char* kWays[] = {"Stop", "Skip", "Cancel"};
  const auto& [job, way] = info.param;
  return std::string(job.name) + "And" + kWays[static_cast<int>(way)];
}

// Nine jobs in three ways give 27 instances of each test, with names such as CopyAndStop.
INSTANTIATE_TEST_SUITE_P(Each, FailureSweepAsRoot,
                         testing::Combine(testing::ValuesIn(kJobs),
                                          testing::Values(Way::Stop, Way::Skip, Way::Cancel)),
                         NameOf);

}  // namespace
