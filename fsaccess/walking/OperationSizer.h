// TOperationSizer walks an item and adds up its bytes and items. It can run to the end in one call,
// or in slices of limited time. One thread at a time.
// With TCopyChecks it also finds out what a copy or a move will run into.
#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <optional>

#include "fsaccess/walking/CopyChecks.h"
#include "fsaccess/walking/DeepURLIterator.h"

// Follows the walk from folder to folder.
class TQkURLIteratorCompanion {
 public:
  virtual ~TQkURLIteratorCompanion() = default;

  // The walk enters a folder, which is not counted yet. True says that the companion has counted it
  // with all that it holds; the walk then leaves it at once. For the source the answer is ignored.
  virtual bool NewIteration(TQkURLInfo& folder) = 0;
  // The walk leaves the innermost folder. A cancelled walk leaves none.
  virtual void FinishIteration() = 0;
  // The innermost folder's contents are elsewhere.
  virtual void SetContainsDatalessFolders() = 0;
};

class TOperationSizer {
 public:
  // True leaves the item out, with all that it holds.
  using SkipFilter = std::function<bool(QkURLRef item, QkURLRef folder)>;
  using CancelHandler = std::function<bool()>;  // asked after each item; true stops the walk

  struct Totals;
  // Hears how far the sizing is: at first, after each item, and at the end of each slice, which is
  // the final report. `item` is the last one that the user sees. What an interrupted copy has done
  // already is not among the totals.
  using ProgressHandler =
      std::function<void(const TQkURLInfo& item, const Totals& totals, bool isFinal)>;

  struct TOperationSizerParams {
    TQkURLInfo::Ptr fSource;
    uint64_t fBlockSize = 0;           // physical sizes are rounded up to it
    bool fRecordHardLinks = false;     // count the bytes of a hard-linked file once
    bool fContinueOnErrors = true;     // pass over what may not be read
    SkipFilter fSkipFilter = nullptr;  // with one, trashes are left out too
    CancelHandler fCancelHandler = nullptr;
    ProgressHandler fProgressHandler = nullptr;
  };

  // The source is among the items.
  struct Totals {
    int64_t fLogicalBytes = 0;
    int64_t fPhysicalBytes = 0;
    int64_t fEstimatedBytes = 0;  // a compressed file takes about half of its size
    int64_t fFSItems = 0;
    int64_t fUserVisibleItems = 0;  // not those in packages and in invisible folders
    // A companion that counts a folder leaves these alone.
    int64_t fFolders = 0;
    int64_t fSkippedItems = 0;

    // A few sparse files can hold more bytes than a total has room for; it then stays at its limit.
    void Add(const Totals& more);
  };

  // What the item takes in a folder that it may be copied into, or where it is when that is null.
  // After a failure the totals are unchanged.
  static int32_t SizeItem(QkURLRef item, QkURLRef destination, SkipFilter skip,
                          CancelHandler cancel, Totals& totals);

  explicit TOperationSizer(TOperationSizerParams params) : fParams(std::move(params)) {}

  // Before the walk begins. The companion outlives the walk, and may add to the totals.
  void SetCompanion(TQkURLIteratorCompanion* companion) { fCompanion = companion; }
  // The same for checks, whose walk is not sliced.
  void SetCopyChecks(TCopyChecks* checks) { fChecks = checks; }

  // Call the first once, then the second while the answer is true: more remains. The limit is in
  // microseconds, and 0 is none.
  bool ComputeSizeWithTimeout(uint64_t limit);
  bool ResumeSizing(uint64_t limit);

  int32_t Status() const { return fStatus; }  // at the end
  Totals& RunningTotals() { return fTotals; }
  bool ContainsDatalessFolders() const { return fContainsDatalessFolders; }

 private:
  bool SizeItems(uint64_t limit);  // true when more remains
  bool SizeNextItem();             // false at the end
  void ReportProgress(bool isFinal) const;
  bool ShouldSkip() const;
  // Gives what the item takes, which is nothing more when it was seen before.
  int64_t AccumulateSize(TQkURLInfo& item, bool isSeen);
  void Count(const TQkURLInfo::Ptr& item, const TDeepQkURLIterator::Step& step);
  int64_t Rounded(int64_t size) const;

  const TOperationSizerParams fParams;
  TQkURLIteratorCompanion* fCompanion = nullptr;
  TCopyChecks* fChecks = nullptr;
  TDeepQkURLIterator::HardLinkSet fHardLinks;
  std::optional<TDeepQkURLIterator> fIterator;
  TQkURLInfo::Ptr fShownItem;                                    // of the progress reports
  const TQkURLInfo::Ptr fItem = std::make_shared<TQkURLInfo>();  // bound to each item in turn
  Totals fTotals;
  int32_t fStatus = 0;
  bool fContainsDatalessFolders = false;
};
