#include "tamsket/Copying.h"

#include "api/Entry.h"
#include "copyengine/FSCopyOperation.h"
#include "foundation/Log.h"
#include "foundation/OptionSets.h"

static_assert(sizeof(_NodeOperationCopyCallbacksV5) == 80);
static_assert(sizeof(_NodeKXKMigrateCallbacks) == 48);

namespace {

VKStatus CheckRequest(_FSOperationKind kind, QkURLRef destination, QkStringRef name,
                      FileOperationMask options) {
  if (kind == kFSMoveToTrash) return destination || name ? kStatusNoValue : kStatusOK;
  if (!destination) return kStatusNoValue;
  const bool keepsOwners =
      kind == kFSBackUp || HasAny(options, kFSExactPermissions | kFSExactPermissionsToo);
  const bool mayKeepThem = TQkURLInfo::GetUserID() == 0 || HasAny(options, kFSMayKeepOwners);
  return keepsOwners && !mayKeepThem ? kStatusNoValue : kStatusOK;
}

// False when the URL names no item.
bool Bind(QkURLRef url, TFSCopyOperation::Ptr& item) {
  item = std::make_shared<TQkURLInfo>();
  // The client's URL may remember the item as it once was.
  const TRef<QkURLRef> fresh = TQkURLInfo::CopyPathURLIfPossible(url);
  return item->Initialize(fresh.get(), /*fetch=*/true, /*full=*/true) == kStatusOK;
}

VKStatus Run(TFSCopyOperation& operation, QkURLRef* result) {
  const VKStatus status = operation.Run();
  if (status == kStatusOK && result && operation.Target())
    *result = HandOver(operation.Target()->CreateQkURLRef());
  return status;
}

// Clients of these functions know only the errors of the system.
VKStatus WithoutOwnErrors(VKStatus status, const char* function) {
  if (status < -8099 || status > -8050) return status;
  if (LogWithVantlogEnabled()) {
    LogMessage(TLogCategory::CopyEngine, QkLogLevel::Error,
               "%{public}s error #%d turned into ioErr", function, status);
  }
  return kStatusIOError;
}

}  // namespace

VKStatus _NodeOperationV5(const void* client, _FSOperationKind kind, QkURLRef sourceURL,
                          QkURLRef destinationURL, QkURLRef* result, QkStringRef newName,
                          FileOperationMask options, const _NodeOperationCopyCallbacksV5* callbacks,
                          uint32_t statusInterval, const NodeClientContext* context) {
  return Entry([&] {
    const auto from = qk_cast<QkURLRef>(sourceURL);
    const auto to = qk_cast<QkURLRef>(destinationURL);
    const auto name = qk_cast<QkStringRef>(newName);
    if (!client || !from || !callbacks) return kStatusNoValue;
    VKStatus status = CheckRequest(kind, to, name, options);
    if (status == kStatusOK) {
      TFSCopyOperation::Ptr source;
      TFSCopyOperation::Ptr destination;
      if (!Bind(from, source) || (to && !Bind(to, destination))) return kStatusNotFound;
      TFSCopyOperation operation(client, kind, source, destination, name, options, *callbacks,
                                 statusInterval, context);
      status = Run(operation, result);
    }
    return WithoutOwnErrors(status, "_NodeOperationV5");
  });
}

VKStatus _NodeKXKMigrate(const void* client, QkURLRef sourceURL, QkURLRef destinationURL,
                         QkURLRef* result, QkStringRef newName, FileOperationMask options,
                         _NodeKXKMigrateCallbacks callbacks, uint32_t statusInterval,
                         const NodeClientContext* context) {
  return Entry([&] {
    const auto from = qk_cast<QkURLRef>(sourceURL);
    const auto to = qk_cast<QkURLRef>(destinationURL);
    if (!client || !from) return kStatusNoValue;
    VKStatus status = kStatusNoValue;
    if (to) {
      TFSCopyOperation::Ptr source;
      TFSCopyOperation::Ptr destination;
      if (!Bind(from, source) || !Bind(to, destination)) return kStatusNotFound;
      TFSCopyOperation operation(client, source, destination, qk_cast<QkStringRef>(newName),
                                 options, callbacks, statusInterval, context);
      status = Run(operation, result);
    }
    return WithoutOwnErrors(status, "_NodeKXKMigrate");
  });
}
