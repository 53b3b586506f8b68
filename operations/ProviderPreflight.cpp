// File providers have a say in what is done with their items: they are asked before anything is.
#include <map>

#include "foundation/Log.h"
#include "foundation/Preferences.h"
#include "operations/Operation.h"
#include "platform/sources/ActionOperation.h"
#include "platform/sources/ProviderItem.h"

namespace {

using Place = std::variant<tamsket::Path, tamsket::Item>;

// In the order in which the providers are asked.
enum class Step {
  Trash,
  PutBack,
  Delete,
  MoveItems,
  CopyItems,
  MoveFilesIn,
  CopyFilesIn,
  MoveItemsOut,
  CopyItemsOut,
};

// Several items with one destination are one action.
using Actions = std::map<std::pair<Step, std::string>, tamsket::Action>;

// The providers' items of the destinations, since many records may have one.
using Folders = std::unordered_map<TNodePtr, std::optional<tamsket::Item>>;

std::optional<tamsket::Item> ProviderItemOf(const TNodePtr& node) {
  const TRef<YBItem*> item = node ? node->FetchYBItem() : nullptr;
  return item ? std::optional(item->value()) : std::nullopt;
}

void Add(Actions& actions, Step step, tamsket::Action::Kind kind, Place item,
         const std::optional<Place>& destination = std::nullopt) {
  std::string key;
  if (destination) {
    const auto* const folder = std::get_if<tamsket::Item>(&*destination);
    key = folder ? folder->domain + std::string(1, 0) + folder->identifier
                 : std::get<tamsket::Path>(*destination);
  }
  tamsket::Action& action = actions[{step, key}];
  action.kind = kind;
  action.items.push_back(std::move(item));
  action.destination = destination;
}

void AddTransfer(Actions& actions, Folders& folders, const TOperationRecord& record) {
  using enum tamsket::Action::Kind;
  const TNodePtr source = record.GetSource();
  const TNodePtr folder = record.GetDestination();
  const std::optional<tamsket::Item> item = ProviderItemOf(source);
  if (!folders.contains(folder)) folders[folder] = ProviderItemOf(folder);
  const std::optional<tamsket::Item>& to = folders[folder];
  const bool copies = record.GetRequestedOperation() == kOperationCopy;
  const tamsket::Action::Kind kind = copies ? Copy : Move;

  if (!item) {
    const TString path = source ? source->Path() : TString();
    if (to && !path.IsEmpty())
      Add(actions, copies ? Step::CopyFilesIn : Step::MoveFilesIn, kind, path.Str(), *to);
  } else if (HasAny(record.GetOperationOptions(), kOperationToTrash)) {
    Add(actions, Step::Trash, Trash, *item);
  } else if (!to) {
    const TString path = folder ? folder->Path() : TString();
    if (!path.IsEmpty())
      Add(actions, copies ? Step::CopyItemsOut : Step::MoveItemsOut, kind, *item, path.Str());
  } else if (!copies && source->IsInTrash()) {
    Add(actions, Step::PutBack, PutBack, *item, *to);
  } else {
    Add(actions, copies ? Step::CopyItems : Step::MoveItems, kind, *item, *to);
  }
}

void AddActionOf(Actions& actions, Folders& folders, const TOperationRecord& record) {
  switch (record.GetRequestedOperation()) {
    case kOperationMove:
    case kOperationCopy:
    case kOperationForcedMove:
      return AddTransfer(actions, folders, record);
    case kOperationDelete:
      if (const auto item = ProviderItemOf(record.GetSource()))
        Add(actions, Step::Delete, tamsket::Action::Kind::Delete, *item);
      return;
    case kOperationPutBack:  // the provider knows where it came from
      if (const auto item = ProviderItemOf(record.GetSource()))
        Add(actions, Step::PutBack, tamsket::Action::Kind::PutBack, *item);
      return;
    default:
      return;
  }
}

bool IsCancelled(const tamsket::Failure& failure) {
  return failure.domain == tamsket::Failure::Kind::General &&
         failure.code == tamsket::Failure::kCancelled;
}

OperationType TypeOf(const tamsket::Action& action) {
  using enum tamsket::Action::Kind;
  if (action.kind == Delete) return kOperationDelete;
  return action.kind == Copy ? kOperationCopy : kOperationMove;
}

}  // namespace

bool TOperation::YBResolveConflics() {
  if (!UseBaylineFramework()) return true;
  Actions actions;
  Folders folders;
  const int32_t status = ForEachRequestedRecord([&](const Record& record) {
    if (CancelRequested()) return kStatusCancelled;
    if (record->GetResolution() != kResolutionSkip) AddActionOf(actions, folders, *record);
    return kStatusOK;
  });
  return status == kStatusOK && std::ranges::all_of(actions, [this](const auto& entry) {
           const tamsket::Action& action = entry.second;
           return PreflightYBOperationBulk(*YBActionOperation::with(action), TypeOf(action));
         });
}

bool TOperation::PreflightYBOperationBulk(YBActionOperation& action, OperationType type) {
  if (LogWithVantlogEnabled()) {
    LogMessage(TLogCategory::YBProvider, QkLogLevel::Default, "Scheduling YBOperation: %{public}@",
               &action);
  }
  std::atomic<bool> isRefused = false;
  std::optional<tamsket::Failure> failure;
  const auto answer = [&](const tamsket::Failure& warning) {
    const TRef<TOperationErrorRecord*> question =
        TOperationErrorRecord::Make(type, kStatusOK, static_cast<const TFSInfo*>(nullptr),
                                    TOperationErrorRecord::Side::Read, ErrorFrom(warning).get());
    Ask(kEventOperationProviderConflict, *question, fProviderConflictHandler);
    const OperationErrorRecord& answered = question->Body();
    if (answered.resolution == kResolutionCancel) isRefused = true;
    return tamsket::Answer{
        .goesOn = answered.resolution != kResolutionCancel,
        .doNotAskAgain = fProviderConflictHandler && answered.error == kStatusCancelled};
  };
  const auto preflight = [&] {
    failure = action.preflight(answer);
    return !isRefused && !(failure && IsCancelled(*failure));
  };
  const bool isAllowed = RunCancellably(preflight, [held = TRef(&action)] { held->cancel(); });
  if (LogWithVantlogEnabled()) {
    if (failure) {
      LogMessage(TLogCategory::YBProvider, QkLogLevel::Error,
                 "YBOperation returned an error: %{public}@", ErrorFrom(failure));
    } else {
      LogMessage(TLogCategory::YBProvider, QkLogLevel::Default, "YBOperation completed: %{public}@",
                 &action);
    }
  }
  return isAllowed;
}

bool TOperation::MayCreateFolder(const TNodePtr& parent, const TString& name) {
  const std::optional<tamsket::Item> folder =
      UseBaylineFramework() ? ProviderItemOf(parent) : std::nullopt;
  if (!folder) return true;
  return PreflightYBOperationBulk(*YBActionOperation::creatingFolder(*folder, name.Str()),
                                  kOperationNewItem);
}

bool TOperation::MayRename(const TNodePtr& node, const TString& name) {
  const std::optional<tamsket::Item> item =
      UseBaylineFramework() ? ProviderItemOf(node) : std::nullopt;
  if (!item) return true;
  return PreflightYBOperationBulk(
      *YBActionOperation::with(
          {.kind = tamsket::Action::Kind::Rename, .items = {*item}, .name = name.Str()}),
      kOperationNewItem);
}
