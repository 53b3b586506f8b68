// The library's view of one record of a client's operation.
//
// The client's record is the truth: this reads and writes it in place. An operation has one view of
// each record and keeps it to its end, so the nodes that were written into the record live as long.
// Any thread may use a view.
#pragma once

#include <atomic>
#include <memory>
#include <optional>

#include "foundation/OptionSets.h"
#include "foundation/PropertyList.h"
#include "nodes/Node.h"
#include "platform/files/FileStatus.h"
#include "platform/objects/UnfairLock.h"
#include "tamsket/Operations.h"

class TOperationRecord {
 public:
  using Ptr = std::shared_ptr<TOperationRecord>;

  // Clears the nodes that an earlier operation may have written.
  explicit TOperationRecord(OperationRecord& record);

  const OperationRecord* ClientRecord() const { return &fRecord; }

  // -- What the client asks for

  // What FindSource has found, and until then the client's.
  TNodePtr GetSource() const;
  TNodePtr GetDestination() const { return Node(&OperationRecord::destination); }
  std::shared_ptr<PropertyMap> GetPropertyList() const;  // null without one
  OperationType GetRequestedOperation() const { return Get(&OperationRecord::requestedOperation); }
  void SetRequestedOperation(OperationType type) {
    Set(&OperationRecord::requestedOperation, type);
  }
  OperationOptions GetOperationOptions() const { return Get(&OperationRecord::options); }
  void SetOperationOption(OperationOptions options) { Add(&OperationRecord::options, options); }
  TString TargetName() const { return TString(Get(&OperationRecord::targetName)); }
  void SetTargetName(const TString& name);  // cut to 255 units

  // -- What the operation has found out and done

  TNodePtr GetOriginalSourceParent() const { return Node(&OperationRecord::originalSourceParent); }
  TNodePtr GetResolvedDestination() const { return Node(&OperationRecord::resolvedDestination); }
  TNodePtr GetTargetNode() const { return Node(&OperationRecord::targetNode); }
  void SetOriginalSourceParent(const TNodePtr& node) {
    SetNode(&OperationRecord::originalSourceParent, node);
  }
  void SetResolvedDestination(const TNodePtr& node) {
    SetNode(&OperationRecord::resolvedDestination, node);
  }
  void SetTargetNode(const TNodePtr& node) { SetNode(&OperationRecord::targetNode, node); }

  OperationType CompletedOperation() const { return Get(&OperationRecord::completedOperation); }
  void SetCompletedOperation(OperationType type);  // not once the operation is cancelled

  OperationConflict GetConflict() const { return Get(&OperationRecord::conflicts); }
  void SetConflict(OperationConflict bits) { Add(&OperationRecord::conflicts, bits); }
  void SetNoConflict() { Set(&OperationRecord::conflicts, kConflictNone); }
  OperationResolution GetResolution() const;
  void SetResolution(OperationResolution answer) { Set(&OperationRecord::resolution, answer); }
  // Another operation has the source: the record is skipped, whatever the client answers later.
  // The second takes that back.
  void SkipAsBusy();
  void ForgetThatItWasBusy();
  OperationResolution GetMergeResolution() const;  // none unless the answer is to merge

  bool NeedsAuthentication() const { return Get(&OperationRecord::needsAuthentication); }
  void SetNeedsAuthentication(bool needs) { Set(&OperationRecord::needsAuthentication, needs); }
  void SetSizes(int64_t physical, int64_t logical, int64_t items);
  void SetTranslocationChanged() { Set(&OperationRecord::translocationChanged, true); }

  std::atomic<bool> fIsCancelled = false;
  std::atomic<bool> fIsLast = false;  // of the selection

  // What had the name at the destination when the client was asked. For the operation's thread.
  std::optional<FileStatus> fInTheWay;

  // -- Before the run

  // When an alias of a shared document is copied, moved or put back, the source is the document.
  // Follows such an alias once, so that what is locked is also what is worked on.
  void FindSource();
  // Gives the copy of a shared document the name that the document shows, if the client has named
  // none.
  void SetTargetNameIfNeeded(NodeUniqueNameCallback uniqueName);
  // Asks how a copied or moved item stands in the cloud, and tells its observers when that is new.
  void SetSourceQXFlagsIfNeeded() const;

 private:
  template <class T>
  T Get(T OperationRecord::*field) const {
    const std::lock_guard guard(fLock);
    return fRecord.*field;
  }
  template <class T>
  void Set(T OperationRecord::*field, std::type_identity_t<T> value) {
    const std::lock_guard guard(fLock);
    fRecord.*field = value;
  }
  template <class T>
  void Add(T OperationRecord::*field, T bits) {
    const std::lock_guard guard(fLock);
    fRecord.*field |= bits;
  }
  TNodePtr Node(NodeRef OperationRecord::*field) const;
  void SetNode(NodeRef OperationRecord::*field, const TNodePtr& node);
  bool TransfersItem() const;

  mutable UnfairLock fLock;
  OperationRecord& fRecord;  // the fields above the resolution are the client's; else guarded
  TNodePtrs fWrittenNodes;   // guarded, as the next
  std::optional<TNodePtr> fDocument;                 // of an alias, and null if that leads nowhere
  std::optional<OperationResolution> fAnswerBefore;  // of a record that is skipped as busy
};
